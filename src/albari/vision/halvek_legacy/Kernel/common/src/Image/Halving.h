#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_HALVING_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_HALVING_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/RGBByte.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/UVByte.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/TmplImage.h"

FACE_NAMESPACE_BEGIN

// Two rows become one of half the size: widthA pixels, each the rounded mean of
// 2 x 2. They may take the place of those that they come from.
//
// For bytes, RGB and UV.
template <typename Pixel>
void eim_halveRows(const Pixel* upperA, const Pixel* lowerA, int32 widthA,
                   Pixel* halvedA);

// In place. Of an odd number of columns or rows, the last one is lost.
template <typename Pixel>
void eim_halve(eim_TmplImage<Pixel>& imageA) {
  const int32 width = imageA.width() / 2;
  const int32 height = imageA.height() / 2;
  for (int32 y = 0; y < height; ++y) {
    eim_halveRows(imageA.row(2 * y), imageA.row(2 * y + 1), width,
                  imageA.data + int64{y} * width);
  }
  imageA.size(width, height);  // Keeps them.
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_HALVING_H_
