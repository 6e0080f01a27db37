#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_PPM_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_PPM_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Bitmap.h"

FACE_NAMESPACE_BEGIN

// Binary PPM files: bitmaps of type egr_LONG_RGB, three bytes for each pixel.
class egr_Ppm {
 public:
  static const ebs_ClassId& classId() {
    return ebs_cataloguedClassId("egr_Ppm");
  }

  // Whether such a file begins here.
  static bool isPpm(esm_InStream& inA);
  static esm_InStream& read(esm_InStream& inA, egr_Bitmap& bitmapA);
  static esm_OutStream& write(esm_OutStream& outA, const egr_Bitmap& bitmapA);
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_PPM_H_
