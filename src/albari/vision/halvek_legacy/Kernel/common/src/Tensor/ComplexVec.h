#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_COMPLEXVEC_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_COMPLEXVEC_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ComplexArr.h"

FACE_NAMESPACE_BEGIN

// The arrays of complex numbers, by their parts and by magnitude and phase,
// under class names of their own. Float and double vectors take their
// magnitudes.

class ets_ComplexVec : public ebs_ComplexArr {
 public:
  FACE_CLASS_ID(ets_ComplexVec)
};

class ets_AbsPhaseVec : public ebs_AbsPhaseArr {
 public:
  FACE_CLASS_ID(ets_AbsPhaseVec)
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_COMPLEXVEC_H_
