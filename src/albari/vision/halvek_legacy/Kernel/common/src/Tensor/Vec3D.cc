/*
 * Supplies the stream forms of the space vectors for integers, floats and doubles through two
 * shared templates, along with length, scaling to length 1 and tolerant comparison for floats.
 * Reading and writing use the same component order, so what one writes the other can take back.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Vec3D.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Components.h"

FACE_NAMESPACE_BEGIN

namespace {

template <typename Vec>
esm_OutStream& writeVec(esm_OutStream& outA, const Vec& vecA) {
  // The order x, y, z is part of the stored form and must match readVec().
  const decltype(vecA.x) components[] = {vecA.x, vecA.y, vecA.z};
  return ets_writeComponents(outA, components);
}

template <typename Vec>
esm_InStream& readVec(esm_InStream& inA, Vec& vecA) {
  decltype(vecA.x) components[3];
  ets_readComponents(inA, components);
  // The vector changes in one step, after the three components have been read.
  vecA = Vec(components[0], components[1], components[2]);
  return inA;
}

}  // namespace

const ebs_ClassId& ets_Int3DVec::classId() const {
  return ebs_cataloguedClassId("ets_Int3DVec");
}

esm_OutStream& ets_Int3DVec::write(esm_OutStream& outA) const {
  return writeVec(outA, *this);
}

esm_InStream& ets_Int3DVec::read(esm_InStream& inA) {
  return readVec(inA, *this);
}

// Explicit in the class because digits beyond float precision are lost.
ets_Float3DVec::ets_Float3DVec(const ets_Double3DVec& vecA)
    : x(static_cast<float>(vecA.x)),
      y(static_cast<float>(vecA.y)),
      z(static_cast<float>(vecA.z)) {}

const ebs_ClassId& ets_Float3DVec::classId() const {
  return ebs_cataloguedClassId("ets_Float3DVec");
}

esm_OutStream& ets_Float3DVec::write(esm_OutStream& outA) const {
  return writeVec(outA, *this);
}

esm_InStream& ets_Float3DVec::read(esm_InStream& inA) {
  return readVec(inA, *this);
}

double ets_Float3DVec::norm() const { return std::sqrt(norm2()); }

ets_Float3DVec& ets_Float3DVec::normalize() {
  const float length = static_cast<float>(norm());
  // The length is already a float here, and so is its reciprocal. (0, 3, 4) has length 5 and
  // becomes (0, 0.6, 0.8).
  if (length != 0) *this *= 1 / length;
  return *this;
}

// With a tolerance, a == b and b == c do not make a == c, so do not use this for keys or grouping.
bool ets_Float3DVec::operator==(const ets_Float3DVec& vecA) const {
  return ebs_almostEqual(x, vecA.x) && ebs_almostEqual(y, vecA.y) &&
         ebs_almostEqual(z, vecA.z);
}

const ebs_ClassId& ets_Double3DVec::classId() const {
  return ebs_cataloguedClassId("ets_Double3DVec");
}

esm_OutStream& ets_Double3DVec::write(esm_OutStream& outA) const {
  return writeVec(outA, *this);
}

esm_InStream& ets_Double3DVec::read(esm_InStream& inA) {
  return readVec(inA, *this);
}

FACE_NAMESPACE_END
