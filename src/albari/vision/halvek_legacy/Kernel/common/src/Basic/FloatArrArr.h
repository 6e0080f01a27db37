#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_FLOATARRARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_FLOATARRARR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"

FACE_NAMESPACE_BEGIN

// Tables whose rows may differ in length, each an object of its own.

class ebs_FloatArrArr : public ebs_TmplArrObj<ebs_FloatArrArr, ebs_FloatArr> {
 public:
  FACE_CLASS_ID(ebs_FloatArrArr)
  using ebs_TmplArrObj::operator=;

  // One row a line.
  esm_OutStream& write(esm_OutStream& outA) const override;
};

class ebs_FloatArrArrArr
    : public ebs_TmplArrObj<ebs_FloatArrArrArr, ebs_FloatArrArr> {
 public:
  FACE_CLASS_ID(ebs_FloatArrArrArr)
  using ebs_TmplArrObj::operator=;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_FLOATARRARR_H_
