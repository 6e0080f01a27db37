/*
 * Carries a radius along with each point of a plane cluster through assignment, storage, growth
 * and movement. The overrides leave the points to ege_Cluster2D and bring radii into line before
 * or after that call. Both lists have to keep the same length, since a point and its radius share
 * nothing but their index.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/BallCluster2D.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

ege_Cluster2D& ege_BallCluster2D::operator=(const ege_Cluster2D& clusterA) {
  // The argument may be balls behind a base reference; the defaulted assignment then takes points
  // and radii together.
  if (const auto* const balls = ebs_cast<ege_BallCluster2D>(clusterA)) {
    return *this = *balls;
  }
  // Qualified, because a plain assignment would dispatch to this override again without end.
  return ege_Cluster2D::operator=(clusterA);
}

ebs_Object& ege_BallCluster2D::operator=(const ebs_Object& objectA) {
  const auto* const cluster = ebs_cast<ege_Cluster2D>(objectA);
  if (cluster != nullptr) return *this = *cluster;
  // Clusters in space end up here and are refused, though a plain ege_Cluster2D takes them.
  return *this = ebs_convert<ege_BallCluster2D>(objectA);
}

esm_OutStream& ege_BallCluster2D::write(esm_OutStream& outA) const {
  ege_Cluster2D::write(outA);
  ebs_writeVersionLine(outA, ege_BallCluster2D::staticClassId(), 100);
  if (!outA.isText()) return outA << radii;
  return outA << "radius arr = " << radii << "\n";
}

esm_InStream& ege_BallCluster2D::read(esm_InStream& inA) {
  ege_Cluster2D::read(inA);
  ebs_readVersionLine(inA, ege_BallCluster2D::staticClassId(), 100);
  ebs_readField(inA, "radius arr =", radii);
  if (radii.size() != size()) {
    // Both counts are needed for the message and have to be read before free() drops the lists.
    // Freeing first means that whoever catches the error is not left with points and radii that do
    // not match.
    const int32 radiusCount = radii.size();
    const int32 pointCount = size();
    free();
    inA.raiseParseError(
        "esm_InStream& ege_BallCluster2D::read( esm_InStream& inA ): '%i' "
        "radii of '%i' points",
        radiusCount, pointCount);
  }
  return inA;
}

void ege_BallCluster2D::free() {
  ege_Cluster2D::free();
  radii.free();
}

void ege_BallCluster2D::size(int32 sizeA) {
  ege_Cluster2D::size(sizeA);
  // Only a request beyond the allocated size sets radii to 0, and then all of them, earlier ones
  // included. Within the allocated size this method sets none.
  const bool isNew = radii.allocatedSize() < sizeA;
  radii.size(sizeA, false);
  if (isNew) radii.fill(0);
}

void ege_BallCluster2D::add(const ets_Float2DVec& pointA) {
  ege_Cluster2D::add(pointA);
  radii.append(0);
}

void ege_BallCluster2D::add(const ege_Cluster2D& clusterA) {
  // Taken before the points grow, as clusterA may be this cluster. With 2 points added to
  // themselves, first and count both stay 2, and radii 0 and 1 go to 2 and 3.
  const int32 first = size();
  const int32 count = clusterA.size();
  const auto* const balls = ebs_cast<ege_BallCluster2D>(clusterA);
  ege_Cluster2D::add(clusterA);
  static_cast<ebs_FloatArr&>(radii).size(first + count, true);
  if (balls != nullptr) {
    std::copy_n(balls->radii.begin(), count, radii.begin() + first);
  } else {
    std::fill_n(radii.begin() + first, count, 0.0f);
  }
}

void ege_BallCluster2D::copyPoint(int32 indexA, const ege_Cluster2D& clusterA,
                                  int32 clusterIndexA) {
  ege_Cluster2D::copyPoint(indexA, clusterA, clusterIndexA);
  const auto* const balls = ebs_cast<ege_BallCluster2D>(clusterA);
  // A point from a cluster without radii leaves the radius at indexA as it was.
  if (balls != nullptr) radii[indexA] = balls->radii[clusterIndexA];
}

void ege_BallCluster2D::scale(float factorA, const ets_Float2DVec& centerA) {
  radii *= factorA;
  ege_Cluster2D::scale(factorA, centerA);
}

void ege_BallCluster2D::map(const ets_VectorMap2D& mapA) {
  const auto* const alt = ebs_cast<ets_Float2DAlt>(mapA);
  const auto* const mat =
      alt != nullptr ? &alt->mat : ebs_cast<ets_Float2DMat>(mapA);
  // A matrix that stretches y alone by 4 has the determinant 4 and doubles radii, so a circle
  // keeps the area of the ellipse it would become. The absolute value lets reflections through.
  if (mat != nullptr) radii *= std::sqrt(std::abs(mat->det()));
  ege_Cluster2D::map(mapA);
}

void ege_BallCluster2D::rescale(const ege_Object2D& objectA,
                                const ets_FloatRect& sectionA, float widthA,
                                float heightA) {
  // The base assigns objectA through the virtual operator=, so radii of balls have already arrived
  // here unscaled.
  ege_Cluster2D::rescale(objectA, sectionA, widthA, heightA);
  radii *= (widthA / sectionA.width() + heightA / sectionA.height()) * 0.5f;
}

void ege_BallCluster2D::invRescale(const ege_Object2D& objectA,
                                   const ets_FloatRect& sectionA, float widthA,
                                   float heightA) {
  ege_Cluster2D::invRescale(objectA, sectionA, widthA, heightA);
  // A circle stays a circle, so the two factors are averaged. From 20 x 40 pixels back to a
  // section of 10 x 10 they are 0.5 and 0.25, which gives 0.375.
  radii *= (sectionA.width() / widthA + sectionA.height() / heightA) * 0.5f;
}

FACE_NAMESPACE_END
