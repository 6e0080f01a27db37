#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_BITIMAGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_BITIMAGE_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/BitParam.h"

FACE_NAMESPACE_BEGIN

// An image of bright and dark pixels, a bit each. A word holds 32 pixels of one
// column, the upper ones in the lower bits.
class vbf_BitImage {
 public:
  // The radii have to fit the image. The border is dark.
  void create(const eim_ByteImage& imageA, const vbf_BitParam& paramA,
              int32 borderWidthA = 0, int32 borderHeightA = 0);

  int32 width() const { return widthE; }
  int32 height() const { return heightE; }
  // For the columns from the first to the last one: the pixels from this row
  // on. Those below the image are dark.
  void fetchColumns(int32 yA, int32 beginA, int32 endA, uint32* wordsA) const;

 private:
  int32 widthE = 0;
  int32 heightE = 0;
  std::vector<uint32> wordsE;  // Row by row, with one row of dark pixels more.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_BITDETECTOR_BITIMAGE_H_
