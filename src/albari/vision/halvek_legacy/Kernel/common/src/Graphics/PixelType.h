#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_PIXELTYPE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_PIXELTYPE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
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

// These and egr_decompose() raise for numbers and names that are none of the
// above.
int32 egr_bitsPerPixel(egr_PixelType pixelTypeA);
ebs_String egr_string(egr_PixelType pixelTypeA);
egr_PixelType egr_pixelType(const ebs_String& stringA);

inline void egr_decompose(egr_PixelType pixelTypeA, uint32 pixelA, uint8& redA,
                          uint8& greenA, uint8& blueA, uint8& alphaA) {
  alphaA = 255;
  switch (pixelTypeA) {
    case egr_BIT_MASK:
      redA = greenA = blueA = pixelA != 0 ? 255 : 0;
      return;
    case egr_BYTE_GRAY:
      redA = greenA = blueA = static_cast<uint8>(pixelA);
      return;
    case egr_SHORT_555_RGB:
      redA = pixelA >> 7 & 0xF8;
      greenA = pixelA >> 2 & 0xF8;
      blueA = pixelA << 3 & 0xF8;
      return;
    case egr_SHORT_565_RGB:
      redA = pixelA >> 8 & 0xF8;
      greenA = pixelA >> 3 & 0xFC;
      blueA = pixelA << 3 & 0xF8;
      return;
    case egr_LONG_ARGB:
      alphaA = static_cast<uint8>(pixelA >> 24);
      [[fallthrough]];
    case egr_LONG_RGB:
      redA = static_cast<uint8>(pixelA >> 16);
      greenA = static_cast<uint8>(pixelA >> 8);
      blueA = static_cast<uint8>(pixelA);
      return;
  }
  throw ert_Error(
      "egr_decompose( egr_PixelType pixelTypeA, uint32 pixelA, uint8& redA, "
      "uint8& greenA, uint8& blueA, uint8& alphaA ): unknown pixel type");
}

// A bit is set for what is brighter than half. Types without an alpha channel
// ignore alpha.
inline uint32 egr_compose(egr_PixelType pixelTypeA, uint8 redA, uint8 greenA,
                          uint8 blueA, uint8 alphaA) {
  switch (pixelTypeA) {
    case egr_BIT_MASK:
      return redA * greenA * blueA > 128 * 128 * 128 ? 1 : 0;
    case egr_BYTE_GRAY:
      return (redA + greenA + blueA) / 3;
    case egr_SHORT_555_RGB:
      return (redA << 7 & 0x7C00) | (greenA << 2 & 0x3E0) | blueA >> 3;
    case egr_SHORT_565_RGB:
      return (redA << 8 & 0xF800) | (greenA << 3 & 0x7E0) | blueA >> 3;
    case egr_LONG_RGB:
      return redA << 16 | greenA << 8 | blueA;
    case egr_LONG_ARGB:
      return uint32{alphaA} << 24 | redA << 16 | greenA << 8 | blueA;
  }
  return 0;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_PIXELTYPE_H_
