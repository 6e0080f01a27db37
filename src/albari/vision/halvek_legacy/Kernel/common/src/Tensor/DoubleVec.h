#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_DOUBLEVEC_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_DOUBLEVEC_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DoubleArr.h"

FACE_NAMESPACE_BEGIN

// Like ets_FloatVec in double precision.
class ets_DoubleVec : public ebs_DoubleArr {
 public:
  FACE_CLASS_ID(ets_DoubleVec)

  ets_DoubleVec() = default;
  ets_DoubleVec(const ets_DoubleVec&) = default;
  explicit ets_DoubleVec(const ebs_Object& objectA) { *this = objectA; }

  ets_DoubleVec& operator=(const ets_DoubleVec&) = default;
  // Takes float and complex vectors (their magnitudes), too.
  ets_DoubleVec& operator=(const ebs_Object& objectA) override;

  ets_DoubleVec& operator-=(const ets_DoubleVec& doubleVecA);
  ets_DoubleVec& operator*=(double factorA);
  ets_DoubleVec operator*(double factorA) const {
    return ets_DoubleVec(*this) *= factorA;
  }
  ets_DoubleVec operator-() const { return *this * -1; }

  // Over the length of this vector. A shorter argument raises.
  double dotPrd(const ets_DoubleVec& doubleVecA) const;
  double norm() const;
  // To length 1. A zero vector stays as it is.
  ets_DoubleVec& normalize();
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_DOUBLEVEC_H_
