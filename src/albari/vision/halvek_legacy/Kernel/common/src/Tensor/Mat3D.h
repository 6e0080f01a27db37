#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_MAT3D_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_MAT3D_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMap.h"

FACE_NAMESPACE_BEGIN

// Linear maps of space: m[row][column], zero when new. Also the rotations of
// the library, which come apart into three angles in radians:
//
//   where the z axis goes to: polarAngle() away from itself, towards
//   azimuthAngle(); how far the matrix then turns about that direction:
//   spinAngle().
//
// The inverse of a singular matrix is the zero matrix. == compares the elements
// up to one part in ten thousand; compared as ebs_Objects, all 3x3 matrices are
// equal.
class ets_Float3DMat : public ets_VectorMap3D {
 public:
  FACE_CLASS_ID(ets_Float3DMat)

  ets_Float3DMat() = default;
  // Row by row.
  ets_Float3DMat(float m00A, float m01A, float m02A, float m10A, float m11A,
                 float m12A, float m20A, float m21A, float m22A)
      : m{{m00A, m01A, m02A}, {m10A, m11A, m12A}, {m20A, m21A, m22A}} {}
  ets_Float3DMat(const ets_Float3DMat&) = default;

  ets_Float3DMat& operator=(const ets_Float3DMat&) = default;
  ebs_Object& operator=(const ebs_Object& objectA) override;
  esm_OutStream& write(esm_OutStream& outA) const override;
  // The header may be missing.
  esm_InStream& read(esm_InStream& inA) override;

  using ets_VectorMap3D::map;
  ets_Float3DVec mapVec(const ets_Float3DVec& vecA) const override {
    return {row(0).dotPrd(vecA), row(1).dotPrd(vecA), row(2).dotPrd(vecA)};
  }
  const ets_VectorMap3D& map(const ets_Float3DVec& inA,
                             ets_Float3DVec& outA) const override;

  ets_Float3DVec row(int32 indexA) const {
    return {m[indexA][0], m[indexA][1], m[indexA][2]};
  }
  ets_Float3DVec column(int32 indexA) const {
    return {m[0][indexA], m[1][indexA], m[2][indexA]};
  }

  ets_Float3DMat& setIdentity();
  ets_Float3DMat& rotationZ(float angleA);
  // About the direction of the vector by its length.
  ets_Float3DMat& rotation(const ets_Float3DVec& rotVecA);
  // Takes the z axis to the given direction the short way, without spin.
  ets_Float3DMat& rotation(float azimuthA, float polarA);
  float polarAngle() const;
  float azimuthAngle() const;
  float spinAngle() const;

  float det() const;
  ets_Float3DMat& invert();
  ets_Float3DMat inverted() const { return ets_Float3DMat(*this).invert(); }
  ets_Float3DMat transposed() const;
  // Scales the matrix to a determinant of 1 or -1, or each column to length 1.
  // What is singular or zero stays as it is.
  ets_Float3DMat& normalizeDet();
  ets_Float3DMat& normalizeColumns();

  ets_Float3DMat operator*(const ets_Float3DMat& matA) const;
  ets_Float3DMat& operator+=(const ets_Float3DMat& matA);
  ets_Float3DMat operator+(const ets_Float3DMat& matA) const {
    return ets_Float3DMat(*this) += matA;
  }
  ets_Float3DMat& operator*=(float factorA);
  ets_Float3DMat operator*(float factorA) const {
    return ets_Float3DMat(*this) *= factorA;
  }

  using ets_VectorMap3D::operator==;
  bool operator==(const ets_Float3DMat& matA) const;
  bool operator!=(const ets_Float3DMat& matA) const { return !(*this == matA); }

  float m[3][3] = {};
};

inline ets_Float3DMat operator*(float factorA, const ets_Float3DMat& matA) {
  return matA * factorA;
}

// Has no header in streams.
class ets_Double3DMat : public ert_RefCounter {
 public:
  ets_Double3DMat() = default;

  virtual const ebs_ClassId& classId() const;
  virtual esm_OutStream& write(esm_OutStream& outA) const;
  virtual esm_InStream& read(esm_InStream& inA);

  // Up to one part in ten thousand.
  bool operator==(const ets_Double3DMat& matA) const;

  double m[3][3] = {};
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_MAT3D_H_
