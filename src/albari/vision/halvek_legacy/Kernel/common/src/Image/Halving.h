#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_HALVING_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_HALVING_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/RGBByte.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/UVByte.h"

FACE_NAMESPACE_BEGIN

// Two rows become one of half the size: widthA pixels, each the rounded mean of
// 2 x 2. They may take the place of those that they come from.
//
// For bytes, RGB and UV.
template <typename Pixel>
void eim_halveRows(const Pixel* upperA, const Pixel* lowerA, int32 widthA,
                   Pixel* halvedA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_HALVING_H_
