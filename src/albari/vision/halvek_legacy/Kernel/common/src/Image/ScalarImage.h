#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_SCALARIMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_SCALARIMAGE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelImage.h"

FACE_NAMESPACE_BEGIN

// What images of numbers have in common: they can be scaled and rotated. Self
// is the class derived from this one.
template <typename Self, typename Pixel>
class eim_ScalarImage : public eim_PixelImage<Pixel> {
 public:
  // Takes what the class can copy sections from. An empty section gives zeros.
  ets_IntRect rescale(const eim_Image& imageA, const ets_IntRect& sectionA,
                      int32 widthA, int32 heightA) override;
  ets_IntRect rescale(const eim_Image& imageA, int32 widthA,
                      int32 heightA) override {
    return rescale(imageA, imageA.rect(), widthA, heightA);
  }

  // Takes images of the same class. Byte and float images move a centre that
  // lies outside to the border, others refuse it.
  void rotate(const eim_Image& imageA, float angleA, int32 xA,
              int32 yA) override;
  void rotate(const eim_Image& imageA, float angleA,
              const ets_Int2DVec& centerA) override {
    rotate(imageA, angleA, centerA.x, centerA.y);
  }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_SCALARIMAGE_H_
