#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_SHORTARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_SHORTARR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplArrObj.h"

FACE_NAMESPACE_BEGIN

// Text "ebs_ShortArr size = 2 ( 1, -2 )".
class ebs_ShortArr : public ebs_TmplArrObj<ebs_ShortArr, int16> {
 public:
  FACE_CLASS_ID(ebs_ShortArr)
  using ebs_TmplArrObj::operator=;

  // By the elements. As an ebs_Object it equals every other array of its class.
  bool operator==(const ebs_ShortArr& arrA) const;
  using ebs_Object::operator==;

  int32 sum() const;  // Warns and gives 0 if there is nothing.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_SHORTARR_H_
