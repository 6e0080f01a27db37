/*
 * Carries the conversions, stream forms and geometry of the plane vectors that are not inline. The
 * three classes share two templates for streams, which pass the components through a small array.
 * Values on their way to integers go through ebs_toInt32, while integer sums and dot products are
 * done unsigned and wrap. Lengths are rooted in double, but for float vectors the squares are
 * summed in float first.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Vec2D.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Components.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Vec3D.h"

FACE_NAMESPACE_BEGIN

namespace {

template <typename Vec>
esm_OutStream& writeVec(esm_OutStream& outA, const Vec& vecA) {
  // decltype yields the plain member type, so one template serves int32, float and double.
  const decltype(vecA.x) components[] = {vecA.x, vecA.y};
  return ets_writeComponents(outA, components);
}

template <typename Vec>
esm_InStream& readVec(esm_InStream& inA, Vec& vecA) {
  decltype(vecA.x) components[2];
  ets_readComponents(inA, components);
  // Assigned only after both components are read, so an exception while reading leaves the vector
  // as it was.
  vecA = Vec(components[0], components[1]);
  return inA;
}

int32 convert(float valueA, ebs_FloatConvType convTypeA) {
  switch (convTypeA) {
    case ebs_ROUND:
      // 0.5 is a double, so the sum is not rounded to float, which would lift 0.49999997 to 1.
      // Halves go up: 2.5 gives 3 and -2.5 gives -2.
      return ebs_toInt32(std::floor(valueA + 0.5));
    case ebs_FLOOR:
      return ebs_toInt32(std::floor(valueA));
    case ebs_CEIL:
      return ebs_toInt32(std::ceil(valueA));
  }
  // Reached when the enum holds a number other than its three names, which a cast allows.
  throw ert_Error(
      "ets_Int2DVec& ets_Int2DVec::import( const ets_Float2DVec& float2DVecA, "
      "ebs_FloatConvType convTypeA ): unhandled conversion type");
}

}  // namespace

// The fraction is cut off towards zero: -1.7 becomes -1, where import() with ebs_FLOOR gives -2.
ets_Int2DVec::ets_Int2DVec(const ets_Float2DVec& vecA)
    : x(ebs_toInt32(vecA.x)), y(ebs_toInt32(vecA.y)) {}

ets_Int2DVec::ets_Int2DVec(const ets_Double2DVec& vecA)
    : x(ebs_toInt32(vecA.x)), y(ebs_toInt32(vecA.y)) {}

const ebs_ClassId& ets_Int2DVec::classId() const {
  return ebs_cataloguedClassId("ets_Int2DVec");
}

esm_OutStream& ets_Int2DVec::write(esm_OutStream& outA) const {
  return writeVec(outA, *this);
}

esm_InStream& ets_Int2DVec::read(esm_InStream& inA) {
  return readVec(inA, *this);
}

ets_Int2DVec& ets_Int2DVec::import(const ets_Float2DVec& float2DVecA,
                                   ebs_FloatConvType convTypeA) {
  return *this = ets_Int2DVec(convert(float2DVecA.x, convTypeA),
                              convert(float2DVecA.y, convTypeA));
}

ets_Int2DVec& ets_Int2DVec::operator+=(const ets_Int2DVec& vecA) {
  // Signed overflow is undefined in C++, unsigned is not: 2147483647 + 1 comes out as -2147483648.
  x = static_cast<int32>(static_cast<uint32>(x) + static_cast<uint32>(vecA.x));
  y = static_cast<int32>(static_cast<uint32>(y) + static_cast<uint32>(vecA.y));
  return *this;
}

ets_Int2DVec& ets_Int2DVec::operator-=(const ets_Int2DVec& vecA) {
  x = static_cast<int32>(static_cast<uint32>(x) - static_cast<uint32>(vecA.x));
  y = static_cast<int32>(static_cast<uint32>(y) - static_cast<uint32>(vecA.y));
  return *this;
}

ets_Int2DVec& ets_Int2DVec::operator*=(double factorA) {
  // Computed in double and then cut, so unlike the sums this stops at the integer limits. 3 * 0.5
  // gives 1.
  x = ebs_toInt32(x * factorA);
  y = ebs_toInt32(y * factorA);
  return *this;
}

int32 ets_Int2DVec::dotPrd(const ets_Int2DVec& vecA) const {
  // Wrapping reaches norm2() as well: for (50000, 0) it is -1794967296, not 2500000000.
  return static_cast<int32>(
      static_cast<uint32>(x) * static_cast<uint32>(vecA.x) +
      static_cast<uint32>(y) * static_cast<uint32>(vecA.y));
}

ets_Float2DVec::ets_Float2DVec(const ets_Double2DVec& vecA)
    : x(static_cast<float>(vecA.x)), y(static_cast<float>(vecA.y)) {}

// Drops z without dividing by it, so this is no perspective projection.
ets_Float2DVec::ets_Float2DVec(const ets_Float3DVec& vecA)
    : x(vecA.x), y(vecA.y) {}

const ebs_ClassId& ets_Float2DVec::classId() const {
  return ebs_cataloguedClassId("ets_Float2DVec");
}

esm_OutStream& ets_Float2DVec::write(esm_OutStream& outA) const {
  return writeVec(outA, *this);
}

esm_InStream& ets_Float2DVec::read(esm_InStream& inA) {
  return readVec(inA, *this);
}

double ets_Float2DVec::norm() const { return std::sqrt(norm2()); }

ets_Float2DVec& ets_Float2DVec::normalize() {
  const double length = norm();
  // A vector so short that its squares underflow to 0 in float also stays as it is.
  if (length != 0) *this *= static_cast<float>(1 / length);
  return *this;
}

// The cosine gives the size of the angle, the cross product its sign. From (1, 0) to (0, -2) the
// cosine is 0 / 2 and the cross product -2, so the result is minus a quarter turn.
float ets_Float2DVec::angle(const ets_Float2DVec& vecA) const {
  const float squares = dotPrd(*this) * vecA.dotPrd(vecA);
  const float lengths =
      static_cast<float>(std::sqrt(static_cast<double>(squares)));
  if (lengths == 0) return 0;
  const double angle = ets_limitedAcos(dotPrd(vecA) / lengths);
  // For opposite vectors such as (1, 0) and (-1, 0) the cross product is 0 and the angle is plus
  // pi.
  const bool clockwise = x * vecA.y - y * vecA.x < 0;
  return static_cast<float>(clockwise ? -angle : angle);
}

bool ets_Float2DVec::operator==(const ets_Float2DVec& vecA) const {
  return ebs_almostEqual(x, vecA.x) && ebs_almostEqual(y, vecA.y);
}

const ebs_ClassId& ets_Double2DVec::classId() const {
  return ebs_cataloguedClassId("ets_Double2DVec");
}

esm_OutStream& ets_Double2DVec::write(esm_OutStream& outA) const {
  return writeVec(outA, *this);
}

esm_InStream& ets_Double2DVec::read(esm_InStream& inA) {
  return readVec(inA, *this);
}

double ets_Double2DVec::norm() const { return std::sqrt(norm2()); }

ets_Double2DVec& ets_Double2DVec::normalize() {
  const double length = norm();
  if (length != 0) *this *= 1 / length;
  return *this;
}

// Without the limits a cosine of 1.0000001 would give NaN. A cosine that is NaN already passes
// both tests and stays NaN.
double ets_limitedAcos(double cosineA) {
  if (cosineA > 1) return 0;
  if (cosineA < -1) return 3.141592653589793;
  return std::acos(cosineA);
}

FACE_NAMESPACE_END
