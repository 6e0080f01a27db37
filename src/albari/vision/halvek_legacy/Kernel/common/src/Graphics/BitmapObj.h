#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_BITMAPOBJ_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_BITMAPOBJ_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graphics/Bitmap.h"

FACE_NAMESPACE_BEGIN

// A bitmap that pointers can share and that object files can hold.
class egr_BitmapObj : public ebs_Object, public egr_Bitmap {
 public:
  FACE_CLASS_ID(egr_BitmapObj)

  egr_BitmapObj() = default;
  egr_BitmapObj(const egr_BitmapObj&) = default;
  egr_BitmapObj& operator=(const egr_BitmapObj& bitmapObjA) {
    egr_Bitmap::operator=(bitmapObjA);
    return *this;
  }

  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;
  // Image files have no header of an object.
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;
  void free() override { egr_Bitmap::free(); }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPHICS_BITMAPOBJ_H_
