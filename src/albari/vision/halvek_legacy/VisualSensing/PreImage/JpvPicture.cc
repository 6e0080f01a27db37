/*
 * Picks the grey and the colour plane out of a picture whose class is known only at run time, and
 * resizes colour planes. The pointers returned lead to planes of the given picture, which has to
 * outlive them; null means that there is nothing to use.
 */
#include "albari/vision/halvek_legacy/VisualSensing/PreImage/JpvPicture.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/FilterWarp.h"

FACE_NAMESPACE_BEGIN

const eim_ByteImage* vpi_grayOf(const eim_Image& imageA) {
  const auto* const segmented = ebs_cast<eim_SegmLCByteImage>(imageA);
  return segmented != nullptr ? &segmented->yImage()
                              : ebs_cast<eim_ByteImage>(imageA);
}

const eim_UVByteImage* vpi_colorOf(const eim_Image& imageA, bool wantedA,
                                   const char* functionA) {
  const auto* const image = ebs_cast<eim_SegmLCByteImage>(imageA);
  // Comes before the checks, so unfit colour raises only where it is wanted. After them, one pair
  // of coordinates fits both planes.
  if (image == nullptr || !wantedA) return nullptr;
  const eim_UVByteImage& color = image->uvImage();
  if (color.width() != image->width() || color.height() != image->height()) {
    throw ert_Error("%s:\nLuminance and crominance images differ in size.",
                    functionA);
  }
  if (image->uvOffsetX() != 0 || image->uvOffsetY() != 0) {
    throw ert_Error("%s:\nOffset between luminance and crominance image.",
                    functionA);
  }
  return &color;
}

void vpi_resize(const eim_UVByteImage& imageA, float scaleA, int32 widthA,
                int32 heightA, bool coordAdjustA, eim_UVByteImage& resizedA) {
  const ets_Float2DAlt scaling = ets_Float2DAlt().setScale(scaleA, {0, 0});
  eim_filterWarp(resizedA, imageA, scaling, widthA, heightA, 3, true,
                 coordAdjustA);
}

FACE_NAMESPACE_END
