/*
 * Fills a triangle from an indexed point array and works on its x and y: bounding rectangle,
 * containment and the affine map between two triangles. Both set overloads share one template,
 * which checks each index before reading.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Triangle3D.h"

#include <algorithm>

FACE_NAMESPACE_BEGIN

namespace {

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
  // Filled aside first, so that an index that throws leaves the caller's triangle unchanged.
  ets_Triangle3D triangle;
  triangle.p1 = point(pointsA, indicesA.x);
  triangle.p2 = point(pointsA, indicesA.y);
  triangle.p3 = point(pointsA, indicesA.z);
  triangleA = triangle;
}

// Whether a point lies to the one side of an edge.
bool isBeside(const ets_Float2DVec& pA, const ets_Float3DVec& fromA,
              const ets_Float3DVec& toA) {
  // Compares the two halves of a cross product. From (0, 0) to (4, 0), the point (1, 1) gives 4 >
  // 0, so true; a point on the line gives false.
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
  // Comparing with the first side instead of with true makes both corner orders work.
  return isBeside(pA, p2, p3) == side && isBeside(pA, p3, p1) == side;
}

ets_Float2DAlt ets_Triangle3D::alt(const ets_Triangle3D& srcA,
                                   const ets_Triangle3D& dstA) {
  // The inverse expresses an offset from the source's p1 in its edges; the target's edges turn
  // that back into a plane offset. The translation then makes p1 land on p1.
  const ets_Float2DMat mat = edges(dstA) * edges(srcA).inverted();
  const ets_Float2DVec start(srcA.p1);
  return {ets_Float2DVec(dstA.p1) - mat.mapVec(start), mat};
}

FACE_NAMESPACE_END
