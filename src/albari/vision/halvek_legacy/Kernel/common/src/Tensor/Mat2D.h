#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_MAT2D_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_MAT2D_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMap.h"

FACE_NAMESPACE_BEGIN

// Linear maps of the plane: m[row][column], zero when new.
//
// The inverse of a singular matrix is the zero matrix. == compares the elements
// exactly; compared as ebs_Objects, all 2x2 matrices are equal.
class ets_Float2DMat : public ets_VectorMap2D {
 public:
  FACE_CLASS_ID(ets_Float2DMat)

  ets_Float2DMat() = default;
  // Row by row.
  ets_Float2DMat(float m00A, float m01A, float m10A, float m11A)
      : m{{m00A, m01A}, {m10A, m11A}} {}
  ets_Float2DMat(const ets_Float2DMat&) = default;

  ets_Float2DMat& operator=(const ets_Float2DMat&) = default;
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  esm_InStream& read(esm_InStream& inA) override;

  using ets_VectorMap2D::map;
  ets_Float2DVec mapVec(const ets_Float2DVec& vecA) const override {
    return {m[0][0] * vecA.x + m[0][1] * vecA.y,
            m[1][0] * vecA.x + m[1][1] * vecA.y};
  }
  const ets_VectorMap2D& map(const ets_Float2DVec& inA,
                             ets_Float2DVec& outA) const override;

  // By an angle in radians, from x towards y.
  ets_Float2DMat& setRotation(float angleA);
  float det() const { return m[0][0] * m[1][1] - m[0][1] * m[1][0]; }
  ets_Float2DMat& invert();
  ets_Float2DMat inverted() const { return ets_Float2DMat(*this).invert(); }
  ets_Float2DMat transposed() const {
    return {m[0][0], m[1][0], m[0][1], m[1][1]};
  }

  ets_Float2DMat operator*(const ets_Float2DMat& matA) const;
  ets_Float2DMat& operator*=(float factorA);
  ets_Float2DMat operator*(float factorA) const {
    return ets_Float2DMat(*this) *= factorA;
  }

  using ets_VectorMap2D::operator==;
  bool operator==(const ets_Float2DMat& matA) const;
  bool operator!=(const ets_Float2DMat& matA) const { return !(*this == matA); }

  float m[2][2] = {};
};

// A plain value without a header in streams.
class ets_Double2DMat {
 public:
  ets_Double2DMat() = default;
  ets_Double2DMat(double m00A, double m01A, double m10A, double m11A)
      : m{{m00A, m01A}, {m10A, m11A}} {}
  virtual ~ets_Double2DMat() = default;
  ets_Double2DMat(const ets_Double2DMat&) = default;
  ets_Double2DMat& operator=(const ets_Double2DMat&) = default;

  virtual const ebs_ClassId& classId() const;
  virtual esm_OutStream& write(esm_OutStream& outA) const;
  virtual esm_InStream& read(esm_InStream& inA);

  ets_Double2DVec operator*(const ets_Double2DVec& vecA) const {
    return {m[0][0] * vecA.x + m[0][1] * vecA.y,
            m[1][0] * vecA.x + m[1][1] * vecA.y};
  }

  double m[2][2] = {};
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_MAT2D_H_
