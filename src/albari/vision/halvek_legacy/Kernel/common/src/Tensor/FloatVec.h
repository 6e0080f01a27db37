#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_FLOATVEC_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_FLOATVEC_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"

FACE_NAMESPACE_BEGIN

// A vector of any length: features, coefficients, rows of matrices. Stored like
// the float array that it is, under its own class name.
//
// An empty vector is a zero of any length: it adds nothing to another one. All
// sums run over the elements in order, in single precision.
class ets_FloatVec : public ebs_FloatArr {
 public:
  FACE_CLASS_ID(ets_FloatVec)

  ets_FloatVec() = default;
  ets_FloatVec(const ets_FloatVec&) = default;
  explicit ets_FloatVec(const ebs_FloatArr& floatArrA)
      : ebs_FloatArr(floatArrA) {}
  explicit ets_FloatVec(const ebs_Object& objectA) { *this = objectA; }

  ets_FloatVec& operator=(const ets_FloatVec&) = default;
  // Takes double, complex (their magnitudes) and compact vectors, too.
  ets_FloatVec& operator=(const ebs_Object& objectA) override;

  ets_FloatVec& operator+=(const ets_FloatVec& floatVecA);
  ets_FloatVec& operator-=(const ets_FloatVec& floatVecA);
  ets_FloatVec operator+(const ets_FloatVec& floatVecA) const {
    return ets_FloatVec(*this) += floatVecA;
  }
  ets_FloatVec operator-(const ets_FloatVec& floatVecA) const {
    return ets_FloatVec(*this) -= floatVecA;
  }
  ets_FloatVec operator-() const;
  ets_FloatVec operator*(float factorA) const;

  // Over the length of this vector. A shorter argument raises.
  float dotPrd(const ets_FloatVec& floatVecA) const;
  float norm() const;
  // To length 1. A zero vector stays as it is.
  ets_FloatVec& normalize();
  ets_FloatVec normalized() const { return ets_FloatVec(*this).normalize(); }

  // At most lengthA elements from startA on.
  ets_FloatVec part(int32 lengthA, int32 startA) const;
};

inline ets_FloatVec operator*(float factorA, const ets_FloatVec& floatVecA) {
  return floatVecA * factorA;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_FLOATVEC_H_
