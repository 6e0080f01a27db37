#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_PGM_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_PGM_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Bitmap.h"

FACE_NAMESPACE_BEGIN

// Binary PGM files: gray bitmaps, a byte for each pixel.
class egr_Pgm {
 public:
  static const ebs_ClassId& classId() {
    return ebs_cataloguedClassId("egr_Pgm");
  }

  // Whether such a file begins here.
  static bool isPgm(esm_InStream& inA);
  static esm_InStream& read(esm_InStream& inA, egr_Bitmap& bitmapA);
  static esm_OutStream& write(esm_OutStream& outA, const egr_Bitmap& bitmapA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_PGM_H_
