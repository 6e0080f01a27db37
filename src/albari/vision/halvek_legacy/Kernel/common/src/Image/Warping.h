#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_WARPING_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_WARPING_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelImage.h"

FACE_NAMESPACE_BEGIN

// Fill an image, which has its size already, with another one that has pixels.
// The map takes places in the image to places in the source, where the four
// neighbours are interpolated; beyond the border the nearest pixels repeat.

// For bytes, floats and RGB.
template <typename Pixel>
void eim_warp(const eim_TmplImage<Pixel>& sourceA, const ets_Float2DAlt& mapA,
              eim_TmplImage<Pixel>& imageA);

// Through any map.
void eim_warpThrough(const eim_TmplImage<uint8>& sourceA,
                     const ets_VectorMap2D& mapA, eim_TmplImage<uint8>& imageA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_WARPING_H_
