/*
 * Does the arithmetic, streaming and comparison of 2x2 matrices. Rotation and inverse build their
 * result in a temporary and assign it whole, so no element is overwritten while it is still
 * needed. A float matrix streams the part of its base class before its elements, a double matrix
 * the elements alone.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Mat2D.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Components.h"

FACE_NAMESPACE_BEGIN

ebs_Object& ets_Float2DMat::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<ets_Float2DMat>(objectA);
}

esm_OutStream& ets_Float2DMat::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  return ets_writeComponents(outA, m);
}

esm_InStream& ets_Float2DMat::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  return ets_readComponents(inA, m);
}

const ets_VectorMap2D& ets_Float2DMat::map(const ets_Float2DVec& inA,
                                           ets_Float2DVec& outA) const {
  outA = mapVec(inA);
  return *this;
}

ets_Float2DMat& ets_Float2DMat::setRotation(float angleA) {
  const float c = std::cos(angleA);
  const float s = std::sin(angleA);
  // The columns are the images of the axes: x goes to (c, s), so a quarter turn takes (1, 0) to
  // (0, 1).
  return *this = ets_Float2DMat(c, -s, s, c);
}

ets_Float2DMat& ets_Float2DMat::invert() {
  const float d = det();
  if (d == 0) return *this = ets_Float2DMat();
  // Swaps the diagonal, negates the rest and divides by the determinant: (2, 0, 0, 4) has d = 8
  // and becomes (4, 0, 0, 2) / 8 = (0.5, 0, 0, 0.25).
  return *this = ets_Float2DMat(m[1][1], -m[0][1], -m[1][0], m[0][0]) * (1 / d);
}

ets_Float2DMat ets_Float2DMat::operator*(const ets_Float2DMat& matA) const {
  ets_Float2DMat product;
  for (int i = 0; i < 2; ++i) {
    for (int j = 0; j < 2; ++j) {
      product.m[i][j] = m[i][0] * matA.m[0][j] + m[i][1] * matA.m[1][j];
    }
  }
  return product;
}

ets_Float2DMat& ets_Float2DMat::operator*=(float factorA) {
  for (auto& row : m) {
    for (float& element : row) element *= factorA;
  }
  return *this;
}

bool ets_Float2DMat::operator==(const ets_Float2DMat& matA) const {
  for (int i = 0; i < 2; ++i) {
    for (int j = 0; j < 2; ++j) {
      // A NaN differs from itself, so a matrix that holds one is not even equal to itself.
      if (m[i][j] != matA.m[i][j]) return false;
    }
  }
  return true;
}

const ebs_ClassId& ets_Double2DMat::classId() const {
  return ebs_cataloguedClassId("ets_Double2DMat");
}

esm_OutStream& ets_Double2DMat::write(esm_OutStream& outA) const {
  return ets_writeComponents(outA, m);
}

esm_InStream& ets_Double2DMat::read(esm_InStream& inA) {
  return ets_readComponents(inA, m);
}

FACE_NAMESPACE_END
