#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_RESAMPLING_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_RESAMPLING_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelImage.h"

FACE_NAMESPACE_BEGIN

// Fills an image, which has its size already, with a section cut from another
// one. What is at least twice as large is halved first, which uses the section
// up; the rest is interpolated between neighbours. Halving an odd number drops
// the last column or row. Returns what the section lost that way at the right
// and at the bottom.
//
// For bytes, shorts, integers, floats, RGB and UV.
template <typename Pixel>
ets_Int2DVec eim_resample(eim_TmplImage<Pixel>& sectionA,
                          eim_TmplImage<Pixel>& imageA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_RESAMPLING_H_
