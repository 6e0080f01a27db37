#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_RGBROW_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_RGBROW_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Bitmap.h"

FACE_NAMESPACE_BEGIN

// Rows of bitmaps of type egr_LONG_RGB as image files hold them: a byte each
// for red, green and blue.
std::vector<uint8> egr_rgbRow(const egr_Bitmap& bitmapA, int32 yA);
void egr_setRgbRow(egr_Bitmap& bitmapA, int32 yA, const uint8* rgbA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_RGBROW_H_
