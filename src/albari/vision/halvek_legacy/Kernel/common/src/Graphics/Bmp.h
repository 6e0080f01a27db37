#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_BMP_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_BMP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Bitmap.h"

FACE_NAMESPACE_BEGIN

// BMP files without compression. They are written with 8 bits per pixel in gray
// or with 24 in color; those with palettes of 1, 4 and 8 bits can be read, too.
class egr_Bmp {
 public:
  static const ebs_ClassId& classId() {
    return ebs_cataloguedClassId("egr_Bmp");
  }

  // Gray for gray bitmaps, color for all others. Bit masks raise.
  static esm_OutStream& write(esm_OutStream& outA, const egr_Bitmap& bitmapA);
  static esm_OutStream& write8Bit(esm_OutStream& outA,
                                  const egr_Bitmap& bitmapA);
  static esm_OutStream& write24Bit(esm_OutStream& outA,
                                   const egr_Bitmap& bitmapA);

  // A palette of 256 grays makes a gray bitmap, all else one of type
  // egr_LONG_RGB.
  static esm_InStream& read(esm_InStream& inA, egr_Bitmap& bitmapA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_BMP_H_
