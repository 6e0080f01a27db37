#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Triangle3D.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kVersion = 100;

template <typename PointArr>
const auto& point(const PointArr& pointsA, int32 indexA) {
  if (indexA < 0 || indexA >= pointsA.size()) {
    throw ert_RangeError(
        "%s: index '%i' out of range [0, %i]",
        "void ets_Triangle3D::set( const ets_Int3DVec& indicesA, const "
        "ets_Float3DVecArr& pointsA )",
        indexA, pointsA.size());
  }
  return pointsA[indexA];
}

template <typename PointArr>
void setPoints(ets_Triangle3D& triangleA, const ets_Int3DVec& indicesA,
               const PointArr& pointsA) {
  ets_Triangle3D triangle;
  triangle.p1 = point(pointsA, indicesA.x);
  triangle.p2 = point(pointsA, indicesA.y);
  triangle.p3 = point(pointsA, indicesA.z);
  triangleA = triangle;
}

// Whether a point lies to the one side of an edge.
bool isBeside(const ets_Float2DVec& pA, const ets_Float3DVec& fromA,
              const ets_Float3DVec& toA) {
  return (pA.y - fromA.y) * (toA.x - fromA.x) >
         (pA.x - fromA.x) * (toA.y - fromA.y);
}

// The edges from the first point as columns.
ets_Float2DMat edges(const ets_Triangle3D& triangleA) {
  const ets_Float3DVec a = triangleA.p2 - triangleA.p1;
  const ets_Float3DVec b = triangleA.p3 - triangleA.p1;
  return {a.x, b.x, a.y, b.y};
}

}  // namespace

ebs_Object& ets_Triangle3D::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<ets_Triangle3D>(objectA);
}

bool ets_Triangle3D::operator==(const ebs_Object& objectA) const {
  const auto* trianglePtr = ebs_cast<ets_Triangle3D>(objectA);
  return trianglePtr != nullptr && p1 == trianglePtr->p1 &&
         p2 == trianglePtr->p2 && p3 == trianglePtr->p3;
}

esm_OutStream& ets_Triangle3D::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  ebs_writeVersion(outA, classId(), kVersion, true);
  if (!outA.isText()) return outA << p1 << p2 << p3;
  outA << "{\n";
  outA.indent();
  outA << "p1 = " << p1 << "\np2 = " << p2 << "\np3 = " << p3 << "\n";
  outA.unindent();
  return outA << "}\n";
}

esm_InStream& ets_Triangle3D::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  ebs_version(inA, classId(), kVersion, true);
  if (!inA.isText()) return inA >> p1 >> p2 >> p3;
  inA.expect("{");
  while (!inA.accept("}")) {
    ets_Float3DVec* pointPtr = nullptr;
    if (inA.accept("p1")) {
      pointPtr = &p1;
    } else if (inA.accept("p2")) {
      pointPtr = &p2;
    } else if (inA.accept("p3")) {
      pointPtr = &p3;
    } else {
      inA.raiseParseError("'}' expected");
    }
    inA.expect("=");
    inA >> *pointPtr;
  }
  return inA;
}

void ets_Triangle3D::set(const ets_Int3DVec& indicesA,
                         const ets_Float3DVecArr& pointsA) {
  setPoints(*this, indicesA, pointsA);
}

void ets_Triangle3D::set(const ets_Int3DVec& indicesA,
                         const ets_Float2DVecArr& pointsA) {
  setPoints(*this, indicesA, pointsA);
}

ets_FloatRect ets_Triangle3D::boundingRect() const {
  const auto [left, right] = std::minmax({p1.x, p2.x, p3.x});
  const auto [top, bottom] = std::minmax({p1.y, p2.y, p3.y});
  return {left, top, right, bottom};
}

bool ets_Triangle3D::containsXY(const ets_Float2DVec& pA) const {
  const bool side = isBeside(pA, p1, p2);
  return isBeside(pA, p2, p3) == side && isBeside(pA, p3, p1) == side;
}

ets_Float2DAlt ets_Triangle3D::alt(const ets_Triangle3D& srcA,
                                   const ets_Triangle3D& dstA) {
  const ets_Float2DMat mat = edges(dstA) * edges(srcA).inverted();
  const ets_Float2DVec start(srcA.p1);
  return {ets_Float2DVec(dstA.p1) - mat.mapVec(start), mat};
}

FACE_NAMESPACE_END
