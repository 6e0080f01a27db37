#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_SCALING_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_SCALING_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"

FACE_NAMESPACE_BEGIN

// Scale an image so that so many of its pixels become one, in each direction.
// Pixels are interpolated, from the upper left corner on, and beyond the border
// repeat. This runs on every frame, so it computes in integers. What would be
// larger than a photo of 64 megapixels that is doubled raises.

// 1 / 65536 of a pixel, as are the steps below.
constexpr int64 vlf_SCALE_ONE = 65536;

void vlf_scale(const eim_ByteImage& sourceA, int64 stepA,
               eim_ByteImage& imageA);
// The same in two steps, of which the second can be done for parts of the
// image. The first one is false if the image would be too large.
[[nodiscard]] bool vlf_sizeToScale(const eim_ByteImage& sourceA, int64 stepA,
                                   eim_ByteImage& imageA);
void vlf_scale(const eim_ByteImage& sourceA, int64 stepA,
               const ets_IntRect& partA, eim_ByteImage& imageA);

// Scales an image again and again. What becomes much smaller is halved first,
// so that no pixel is skipped.
class vlf_ImagePyramid {
 public:
  explicit vlf_ImagePyramid(eim_ByteImage imageA) : baseE(std::move(imageA)) {}

  int32 width() const { return baseE.width(); }
  int32 height() const { return baseE.height(); }
  // Above 0, and never below the one before.
  void scale(float scaleA, eim_ByteImage& imageA);

 private:
  eim_ByteImage baseE;
  int32 halvingsE = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_SCALING_H_
