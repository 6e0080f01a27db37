#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_PIXELTYPE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_PIXELTYPE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

// How a bitmap stores its pixels. Files hold these numbers.
enum egr_PixelType : int32 {
  egr_BIT_MASK = 0,  // The leftmost of eight pixels is the highest bit.
  egr_BYTE_GRAY = 1,
  egr_SHORT_555_RGB = 2,  // Red in the high bits; the highest bit is unused.
  egr_SHORT_565_RGB = 3,
  egr_LONG_RGB = 4,   // 0x00RRGGBB
  egr_LONG_ARGB = 5,  // 0xAARRGGBB
};

// All of these raise for numbers and names that are none of the above.
int32 egr_bitsPerPixel(egr_PixelType pixelTypeA);
ebs_String egr_string(egr_PixelType pixelTypeA);
egr_PixelType egr_pixelType(const ebs_String& stringA);
void egr_decompose(egr_PixelType pixelTypeA, uint32 pixelA, uint8& redA,
                   uint8& greenA, uint8& blueA, uint8& alphaA);

// A bit is set for what is brighter than half. Types without an alpha channel
// ignore alpha.
uint32 egr_compose(egr_PixelType pixelTypeA, uint8 redA, uint8 greenA,
                   uint8 blueA, uint8 alphaA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_PIXELTYPE_H_
