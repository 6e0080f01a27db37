/*
 * Works out products, inverses, rotations and their angles for 3x3 matrices. The angles rest on
 * the last column, which is where the z axis goes: tilt and azimuth are read from it, and the spin
 * is what remains once that tilt is undone. The operations that change a matrix return it, so
 * calls can be chained, as in ets_Float3DMat().rotation(...). Float and double matrices share one
 * comparison with a tolerance.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Mat3D.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Components.h"

FACE_NAMESPACE_BEGIN

namespace {

// Stops at the first pair that is too far apart. With a tolerance, a == b and b == c do not imply
// a == c, so this must not serve as a key for sorting or hashing.
template <typename T>
bool almostEqual(const T (&aA)[3][3], const T (&bA)[3][3]) {
  for (int i = 0; i < 3; ++i) {
    for (int j = 0; j < 3; ++j) {
      if (!ebs_almostEqual(aA[i][j], bA[i][j])) return false;
    }
  }
  return true;
}

}  // namespace

ebs_Object& ets_Float3DMat::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<ets_Float3DMat>(objectA);
}

esm_OutStream& ets_Float3DMat::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  return ets_writeComponents(outA, m);
}

esm_InStream& ets_Float3DMat::read(esm_InStream& inA) {
  ebs_ClassId next;
  // Looks at the class id without consuming it. The number 0 stands for a missing header, and then
  // the elements are read from the same place.
  next.peek(inA);
  if (next.number != 0) ebs_Object::read(inA);
  return ets_readComponents(inA, m);
}

const ets_VectorMap3D& ets_Float3DMat::map(const ets_Float3DVec& inA,
                                           ets_Float3DVec& outA) const {
  outA = mapVec(inA);
  return *this;
}

ets_Float3DMat& ets_Float3DMat::setIdentity() {
  return *this = ets_Float3DMat(1, 0, 0, 0, 1, 0, 0, 0, 1);
}

ets_Float3DMat& ets_Float3DMat::rotationZ(float angleA) {
  const float c = std::cos(angleA);
  const float s = std::sin(angleA);
  return *this = ets_Float3DMat(c, -s, 0, s, c, 0, 0, 0, 1);
}

// I + sin(t)/t K + (1 - cos(t))/t^2 K^2, where K v is the cross product of the
// rotation vector with v, and t its length.
ets_Float3DMat& ets_Float3DMat::rotation(const ets_Float3DVec& rotVecA) {
  setIdentity();
  const float angle = static_cast<float>(rotVecA.norm());
  // Both factors below divide by the angle, so a vector of almost no length has to end here, as
  // the identity.
  if (angle < 1e-20f) return *this;
  const ets_Float3DVec& v = rotVecA;
  const ets_Float3DMat cross(0, -v.z, v.y, v.z, 0, -v.x, -v.y, v.x, 0);
  *this += std::sin(angle) / angle * cross;
  *this += (1 - std::cos(angle)) / (angle * angle) * (cross * cross);
  return *this;
}

// Equals a turn about z by -azimuthA, a tilt from z towards x by polarA and a turn back by
// azimuthA. The first and last turns cancel when polarA is 0, which is why no spin is left. The
// last column is the direction that the z axis takes.
ets_Float3DMat& ets_Float3DMat::rotation(float azimuthA, float polarA) {
  const float s = std::sin(azimuthA);
  const float c = std::cos(azimuthA);
  const float sinPolar = std::sin(polarA);
  const float cosPolar = std::cos(polarA);
  const float mixed = s * c * (cosPolar - 1);
  return *this =
             ets_Float3DMat(s * s + c * c * cosPolar, mixed, c * sinPolar,  //
                            mixed, c * c + s * s * cosPolar, s * sinPolar,  //
                            -c * sinPolar, -s * sinPolar, cosPolar);
}

float ets_Float3DMat::polarAngle() const {
  // The length is taken out first, so a matrix scaled by a positive factor gives the same angle.
  return static_cast<float>(ets_limitedAcos(column(2).normalize().z));
}

float ets_Float3DMat::azimuthAngle() const {
  // Without a tilt its direction is noise.
  if (polarAngle() < 0.001f) return 0;
  const ets_Float2DVec direction = ets_Float2DVec(m[0][2], m[1][2]).normalize();
  const double angle = ets_limitedAcos(direction.x);
  // The arc cosine covers only 0 to pi, so the sign of y chooses the half: (0, 1) gives pi/2 and
  // (0, -1) gives -pi/2.
  return static_cast<float>(direction.y < 0 ? -angle : angle);
}

// Multiplying by the same tilt with the opposite sign brings the z axis back, which leaves a turn
// about z. That turn takes (1, 1) to the sum of the first two columns, and the angle between the
// two is the spin.
float ets_Float3DMat::spinAngle() const {
  const ets_Float3DMat upright =
      ets_Float3DMat().rotation(azimuthAngle(), -polarAngle()) * *this;
  const ets_Float3DVec diagonal = upright.column(0) + upright.column(1);
  return ets_Float2DVec(1, 1).angle(ets_Float2DVec(diagonal));
}

float ets_Float3DMat::det() const {
  return m[0][1] * m[1][2] * m[2][0] + m[0][0] * m[1][1] * m[2][2] +
         m[0][2] * m[1][0] * m[2][1] - m[0][0] * m[1][2] * m[2][1] -
         m[0][1] * m[1][0] * m[2][2] - m[1][1] * m[0][2] * m[2][0];
}

ets_Float3DMat& ets_Float3DMat::invert() {
  const float d = det();
  if (d == 0) return *this = ets_Float3DMat();
  // The minor that belongs to a place of the inverse, with its sign.
  const auto cofactor = [this](int rowA, int columnA) {
    // Row and column change places here, as the inverse needs the transposed cofactors. Counting
    // on cyclically gives the sign without a factor: place (0, 1) yields m[2][1] * m[0][2] -
    // m[2][2] * m[0][1], already negated.
    const int r1 = (columnA + 1) % 3;
    const int r2 = (columnA + 2) % 3;
    const int c1 = (rowA + 1) % 3;
    const int c2 = (rowA + 2) % 3;
    return m[r1][c1] * m[r2][c2] - m[r1][c2] * m[r2][c1];
  };
  const float factor = 1 / d;
  // Collected apart, because cofactor() still reads m until the last place is done.
  ets_Float3DMat inverse;
  for (int i = 0; i < 3; ++i) {
    for (int j = 0; j < 3; ++j) inverse.m[i][j] = factor * cofactor(i, j);
  }
  return *this = inverse;
}

ets_Float3DMat ets_Float3DMat::transposed() const {
  return {m[0][0], m[1][0], m[2][0], m[0][1], m[1][1],
          m[2][1], m[0][2], m[1][2], m[2][2]};
}

ets_Float3DMat& ets_Float3DMat::normalizeDet() {
  const float d = det();
  if (d == 0) return *this;
  // A factor f changes the determinant by f cubed, so f is |d| to the power of -1/3, taken through
  // the logarithm. For d = -8 it is 0.5, and the determinant becomes -1: the sign stays. Zero has
  // no logarithm and has returned above.
  const double logarithm = std::log(std::abs(d));
  return *this *= static_cast<float>(std::exp(logarithm * -0.333333333333333));
}

ets_Float3DMat& ets_Float3DMat::normalizeColumns() {
  for (int j = 0; j < 3; ++j) {
    const ets_Float3DVec unit = column(j).normalize();
    m[0][j] = unit.x;
    m[1][j] = unit.y;
    m[2][j] = unit.z;
  }
  return *this;
}

ets_Float3DMat ets_Float3DMat::operator*(const ets_Float3DMat& matA) const {
  // A separate result lets a matrix be multiplied by itself, as rotation() does with cross.
  ets_Float3DMat product;
  for (int i = 0; i < 3; ++i) {
    for (int j = 0; j < 3; ++j) {
      product.m[i][j] = m[i][0] * matA.m[0][j] + m[i][1] * matA.m[1][j] +
                        m[i][2] * matA.m[2][j];
    }
  }
  return product;
}

ets_Float3DMat& ets_Float3DMat::operator+=(const ets_Float3DMat& matA) {
  for (int i = 0; i < 3; ++i) {
    for (int j = 0; j < 3; ++j) m[i][j] += matA.m[i][j];
  }
  return *this;
}

ets_Float3DMat& ets_Float3DMat::operator*=(float factorA) {
  for (auto& row : m) {
    for (float& element : row) element *= factorA;
  }
  return *this;
}

bool ets_Float3DMat::operator==(const ets_Float3DMat& matA) const {
  return almostEqual(m, matA.m);
}

const ebs_ClassId& ets_Double3DMat::classId() const {
  return ebs_cataloguedClassId("ets_Double3DMat");
}

esm_OutStream& ets_Double3DMat::write(esm_OutStream& outA) const {
  return ets_writeComponents(outA, m);
}

esm_InStream& ets_Double3DMat::read(esm_InStream& inA) {
  return ets_readComponents(inA, m);
}

bool ets_Double3DMat::operator==(const ets_Double3DMat& matA) const {
  return almostEqual(m, matA.m);
}

FACE_NAMESPACE_END
