/*
 * Declares the int64 member of the array family. Storage comes from ebs_TmplArrObj, to which the
 * class passes itself and its element type; assignment and comparison are overridden here for the
 * element type.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_INT64ARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_INT64ARR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplArrObj.h"

FACE_NAMESPACE_BEGIN

// Text "ebs_Int64Arr size = 2 ( 1, 2 )". Takes ebs_IntArr, too.
class ebs_Int64Arr : public ebs_TmplArrObj<ebs_Int64Arr, int64> {
 public:
  FACE_CLASS_ID(ebs_Int64Arr)

  ebs_Object& operator=(const ebs_Object& objectA) override;
  bool operator==(const ebs_Object& objectA) const override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_INT64ARR_H_
