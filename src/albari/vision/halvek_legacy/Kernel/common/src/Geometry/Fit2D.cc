#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Fit.h"

FACE_NAMESPACE_BEGIN

namespace {

// How much less than along the line points may spread across it, in squares:
// floats tell no smaller spread from rounding.
constexpr double kFlat = 1e-6;

// By how much of the points' size a mirror image has to fit better than a turn.
// Both fit the corners of eyes, which lie nearly on a line, and no face has
// them quite where others do. Ears rise above the eyes when the head is bowed.
constexpr float kClearLead = 0.1f;

// Sums over the points of two clusters, p and q, about their centres.
struct Sums {
  Sums(ege_Cluster2D srcA, ege_Cluster2D dstA) {
    srcA.translate(-srcA.center());
    dstA.translate(-dstA.center());
    for (int32 i = 0; i < srcA.size(); ++i) {
      const ets_Float2DVec p = srcA[i];
      const ets_Float2DVec q = dstA[i];
      pp += p.dotPrd(p);
      qq += q.dotPrd(q);
      pxpx += p.x * p.x;
      pxpy += p.x * p.y;
      pypy += p.y * p.y;
      pxqx += p.x * q.x;
      pxqy += p.x * q.y;
      pyqx += p.y * q.x;
      pyqy += p.y * q.y;
    }
  }

  // Their directions are those of the turn, and of the turn after exchanging
  // left and right, that bring p closest to q; the longer fits better.
  ets_Float2DVec turned() const { return {pxqx + pyqy, pxqy - pyqx}; }
  ets_Float2DVec mirrored() const { return {pyqy - pxqx, pxqy + pyqx}; }

  float pp = 0, qq = 0;
  float pxpx = 0, pxpy = 0, pypy = 0;
  float pxqx = 0, pxqy = 0, pyqx = 0, pyqy = 0;
};

ets_Float2DMat identity() { return {1, 0, 0, 1}; }

// Take the x axis to the vector, and to its mirror image.
ets_Float2DMat turn(const ets_Float2DVec& vecA) {
  return {vecA.x, -vecA.y, vecA.y, vecA.x};
}
ets_Float2DMat mirroredTurn(const ets_Float2DVec& vecA) {
  return {-vecA.x, vecA.y, vecA.y, vecA.x};
}

float length(const ets_Float2DVec& vecA) { return std::hypot(vecA.x, vecA.y); }

// Without a direction it is that of the y axis.
ets_Float2DVec direction(const ets_Float2DVec& vecA) {
  const float norm = length(vecA);
  if (norm < ege_tiny) return {0, 1};
  return {vecA.x / norm, vecA.y / norm};
}

ets_Float2DMat linearMat(const Sums& sumsA) {
  if (ege_isFlat({sumsA.pxpx, sumsA.pxpy, sumsA.pxpy, sumsA.pypy})) {
    return identity();
  }
  const float det = sumsA.pxpx * sumsA.pypy - sumsA.pxpy * sumsA.pxpy;
  ets_Float2DMat mat =
      ets_Float2DMat(sumsA.pxqx, sumsA.pyqx, sumsA.pxqy, sumsA.pyqy) *
      ets_Float2DMat(sumsA.pypy, -sumsA.pxpy, -sumsA.pxpy, sumsA.pxpx);
  for (auto& row : mat.m) {
    for (float& element : row) element /= det;
  }
  return mat;
}

ets_Float2DMat fittedMat(const Sums& sumsA, ets_AltType altTypeA) {
  const ets_Float2DVec turned = sumsA.turned();
  const ets_Float2DVec mirrored = sumsA.mirrored();
  const float scale = ege_fitScale(sumsA.pp, sumsA.qq);
  const float lead =
      (length(mirrored) - length(turned)) / std::sqrt(sumsA.pp * sumsA.qq);
  switch (altTypeA) {
    case ets_TRANS:
      return identity();
    case ets_TRANS_SCALE:
      return identity() * scale;
    case ets_LINEAR:
      return linearMat(sumsA);
    case ets_RIGID:
      return turn(direction(turned)) * scale;
    case ets_RIGID_MIRROR:
      return lead > kClearLead ? mirroredTurn(direction(mirrored)) * scale
                               : turn(direction(turned)) * scale;
    case ets_RIGID_L2:
      if (sumsA.pp < ege_tiny) return identity();
      return turn(turned * (1 / sumsA.pp));
    case ets_RIGID_MIRROR_L2:
      if (sumsA.pp < ege_tiny) return identity();
      // Points on a line fit equally well, but for rounding.
      return lead < -1e-5f ? turn(turned * (1 / sumsA.pp))
                           : mirroredTurn(mirrored * (1 / sumsA.pp));
    default:
      throw ert_Error(
          "ets_Float2DAlt ege_Cluster2D::alt( const ege_Cluster2D& clusterA, "
          "ets_AltType altTypeA ) const: altType '%s' is not handled",
          ets_string(altTypeA).c_str());
  }
}

// What so many points are enough for.
ets_AltType possibleType(ets_AltType altTypeA, int32 countA) {
  if (countA < 3 && (altTypeA == ets_LINEAR || altTypeA == ets_RIGID_MIRROR)) {
    altTypeA = ets_RIGID;
  }
  if (countA < 2 && (altTypeA == ets_RIGID || altTypeA == ets_TRANS_SCALE)) {
    altTypeA = ets_TRANS;
  }
  return altTypeA;
}

}  // namespace

bool ege_isFlat(const ets_Float2DMat& productsA) {
  const auto& m = productsA.m;
  const double det = double{m[0][0]} * m[1][1] - double{m[0][1]} * m[0][1];
  const double trace = double{m[0][0]} + m[1][1];
  return !(det > kFlat * trace * trace);
}

float ege_fitScale(float srcSumA, float dstSumA) {
  if (srcSumA >= ege_tiny) return std::sqrt(dstSumA / srcSumA);
  return static_cast<float>(std::sqrt(dstSumA / 1e-20));
}

ets_Float2DAlt ege_Cluster2D::alt(const ege_Cluster2D& clusterA,
                                  ets_AltType altTypeA) const {
  if (clusterA.size() != size()) {
    throw ert_Error(
        "ets_Float2DAlt ege_Cluster2D::alt( const ege_Cluster2D& clusterA, "
        "ets_AltType altTypeA ) const: clusterA.size() = '%i' differs from "
        "size() = '%i' ",
        clusterA.size(), size());
  }
  if (size() == 0 || altTypeA == ets_IDENTITY) return {{}, identity()};
  const ets_Float2DMat mat =
      fittedMat(Sums(*this, clusterA), possibleType(altTypeA, size()));
  return {clusterA.center() - mat.mapVec(center()), mat};
}

FACE_NAMESPACE_END
