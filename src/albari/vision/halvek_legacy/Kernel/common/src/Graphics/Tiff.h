#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_TIFF_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_TIFF_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Bitmap.h"

FACE_NAMESPACE_BEGIN

// Of a value in a TIFF directory. Only these can hold whole numbers.
enum egr_TiffType : uint16 {
  egr_TIFF_BYTE = 1,
  egr_TIFF_SHORT = 3,
  egr_TIFF_LONG = 4,
};

// TIFF files with one uncompressed picture of 8 bits per channel. They are
// written in gray or RGB, in one strip; those of either byte order, with
// palettes and with several strips can be read, too.
class egr_Tiff {
 public:
  static const ebs_ClassId& classId() {
    return ebs_cataloguedClassId("egr_Tiff");
  }
  // In bytes. Raises for types that the format does not have.
  static int32 getTypeLength(egr_TiffType typeA);

  // Compression raises, as do bitmaps of other types than egr_BYTE_GRAY and
  // egr_LONG_RGB.
  static esm_OutStream& write(esm_OutStream& outA, const egr_Bitmap& bitmapA,
                              bool lzwCmprA);
  static esm_InStream& read(esm_InStream& inA, egr_Bitmap& bitmapA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_TIFF_H_
