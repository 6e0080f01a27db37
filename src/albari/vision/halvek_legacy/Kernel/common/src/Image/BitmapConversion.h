#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_BITMAPCONVERSION_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_BITMAPCONVERSION_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Bitmap.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/PixelImage.h"

FACE_NAMESPACE_BEGIN

// Between bitmaps and images of bytes or RGB.

template <typename Pixel>
void eim_import(const egr_Bitmap& bitmapA, eim_PixelImage<Pixel>& imageA);

// The bitmap takes the image's size and keeps its pixel type. An RGB image
// cannot become a bit mask.
template <typename Pixel>
void eim_export(const eim_PixelImage<Pixel>& imageA, egr_Bitmap& bitmapA);

// Whether streams of that type hold image files, which bitmaps write and read.
bool eim_isImageFile(esm_IOType ioTypeA);

// By way of a bitmap of that type.
esm_OutStream& eim_writeFile(esm_OutStream& outA, const eim_Image& imageA,
                             egr_PixelType pixelTypeA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_IMAGE_BITMAPCONVERSION_H_
