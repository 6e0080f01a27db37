/*
 * Two array classes for complex numbers, one of ebs_Complex and one of ebs_AbsPhase elements. Each
 * hands itself to ebs_TmplArrObj as the first template argument. The using lines keep the base's
 * assignments visible, which the class's own implicit operator= would hide.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_COMPLEXARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_COMPLEXARR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Phase.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplArrObj.h"

FACE_NAMESPACE_BEGIN

// Text "ebs_ComplexArr size = 1 ( ( 3 + i4 ) )".
class ebs_ComplexArr : public ebs_TmplArrObj<ebs_ComplexArr, ebs_Complex> {
 public:
  FACE_CLASS_ID(ebs_ComplexArr)
  using ebs_TmplArrObj::operator=;
};

// Text "ebs_AbsPhaseArr size = 1 ( 2 exp( 0.5PI i )  )".
class ebs_AbsPhaseArr : public ebs_TmplArrObj<ebs_AbsPhaseArr, ebs_AbsPhase> {
 public:
  FACE_CLASS_ID(ebs_AbsPhaseArr)
  using ebs_TmplArrObj::operator=;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_COMPLEXARR_H_
