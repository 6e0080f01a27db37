#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_RGBROW_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_RGBROW_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/RGBByte.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Bitmap.h"

FACE_NAMESPACE_BEGIN

// Whole rows of bitmaps of any pixel type, as images and image files hold them.
void egr_getRgbRow(const egr_Bitmap& bitmapA, int32 yA, ebs_RGBByte* rowA);
// Pixels with an alpha channel get alphaA.
void egr_setRgbRow(egr_Bitmap& bitmapA, int32 yA, const ebs_RGBByte* rowA,
                   uint8 alphaA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_RGBROW_H_
