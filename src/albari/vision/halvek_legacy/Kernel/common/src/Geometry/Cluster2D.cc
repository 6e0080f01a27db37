/*
 * Fills, converts, stores, moves and measures lists of points in the plane. Copying and the
 * storage of the points themselves go through takePoints, writePoints and readPoints of the shared
 * template, so this code adds only what is special to two coordinates. Assignment, free and size
 * are virtual, and grid and the rescaling methods call them, which lets derived classes keep
 * further data per point in step.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster2D.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Cluster3D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/GridSize.h"

FACE_NAMESPACE_BEGIN

namespace {

// Gives the object as a cluster or raises with the name of the calling method, so rescaling fails
// before it has changed anything.
const ege_Cluster2D& toCluster(const ege_Object2D& objectA,
                               const char* functionA) {
  const auto* const cluster = ebs_cast<ege_Cluster2D>(objectA);
  if (cluster != nullptr) return *cluster;
  throw ert_Error("%s: object2DA '%s' is not an ege_Cluster2D ", functionA,
                  objectA.classId().name);
}

}  // namespace

ege_Cluster2D::ege_Cluster2D(const ege_Cluster3D& clusterA) {
  takePoints(clusterA);
}

ege_Cluster2D& ege_Cluster2D::operator=(const ege_Cluster2D& clusterA) {
  if (this != &clusterA) takePoints(clusterA);
  return *this;
}

ebs_Object& ege_Cluster2D::operator=(const ebs_Object& objectA) {
  // Clusters in space are no ege_Cluster2D, so they are picked out before the general conversion.
  if (const auto* const cluster = ebs_cast<ege_Cluster3D>(objectA)) {
    takePoints(*cluster);
    return *this;
  }
  return *this = ebs_convert<ege_Cluster2D>(objectA);
}

esm_OutStream& ege_Cluster2D::write(esm_OutStream& outA) const {
  // The version has no label here, unlike that of ege_Cluster3D; read expects the same bare form.
  ege_Object2D::write(outA) << ebs_version100();
  writePoints(outA);
  return outA;
}

esm_InStream& ege_Cluster2D::read(esm_InStream& inA) {
  ebs_Version version;
  ege_Object2D::read(inA) >> version;
  ebs_version100().checkNewer(version, ege_Cluster2D::staticClassId());
  readPoints(inA);
  return inA;
}

void ege_Cluster2D::grid(float xA, float yA, int32 columnsA, int32 rowsA,
                         float dxA, float dyA) {
  // The old points go first, so they are lost even when ege_gridSize raises because the number of
  // points is too large.
  free();
  size(ege_gridSize({columnsA, rowsA}));
  ets_Float2DVec* point = data;
  for (int32 row = 0; row < rowsA; ++row) {
    for (int32 column = 0; column < columnsA; ++column) {
      *point++ = {xA + column * dxA, yA + row * dyA};
    }
  }
}

void ege_Cluster2D::grid(int32 columnsA, int32 rowsA,
                         const ets_FloatRect& rectA) {
  // The outer points lie on the edges, so 4 columns over a width of 6 are 2 apart. A single column
  // or row gets the step 0 instead of a division by zero and lies at the lower edge.
  const auto step = [](float length, int32 count) {
    return count < 2 ? 0 : length / (count - 1);
  };
  grid(rectA.vecMin.x, rectA.vecMin.y, columnsA, rowsA,
       step(rectA.width(), columnsA), step(rectA.height(), rowsA));
}

void ege_Cluster2D::rotate(float angleA, const ets_Float2DVec& centerA) {
  const double cos = std::cos(angleA);
  const double sin = std::sin(angleA);
  for (ets_Float2DVec& point : *this) {
    // Both differences are taken before the point is overwritten, as each new coordinate needs
    // both old ones. Positive angles turn the x axis towards the y axis.
    const double dx = point.x - centerA.x;
    const double dy = point.y - centerA.y;
    point = {static_cast<float>(centerA.x + cos * dx - sin * dy),
             static_cast<float>(centerA.y + sin * dx + cos * dy)};
  }
}

void ege_Cluster2D::rescale(const ege_Object2D& objectA,
                            const ets_FloatRect& sectionA, float widthA,
                            float heightA) {
  *this =
      toCluster(objectA,
                "ege_Cluster2D::rescale( const ege_Object2D& object2DA, const "
                "ets_FloatRect& sectionA, int32 tgtWidthA, int32 tgtHeightA )");
  // The section must have a width and a height other than 0.
  const float scaleX = widthA / sectionA.width();
  const float scaleY = heightA / sectionA.height();
  for (ets_Float2DVec& point : *this) {
    // The section's corner becomes the origin before scaling; the other way round, the corner
    // would have to be scaled as well.
    point -= sectionA.vecMin;
    point = {scaleX * point.x, scaleY * point.y};
  }
}

void ege_Cluster2D::invRescale(const ege_Object2D& objectA,
                               const ets_FloatRect& sectionA, float widthA,
                               float heightA) {
  *this = toCluster(
      objectA,
      "ege_Cluster2D::invRescale( const ege_Object2D& object2DA, const "
      "ets_FloatRect& sectionA, int32 srcWidthA, int32 srcHeightA )");
  // Undoes rescale for the same section and size, which therefore must not be 0: scale first, then
  // move back to the section's corner.
  const float scaleX = sectionA.width() / widthA;
  const float scaleY = sectionA.height() / heightA;
  for (ets_Float2DVec& point : *this) {
    point = {sectionA.vecMin.x + scaleX * point.x,
             sectionA.vecMin.y + scaleY * point.y};
  }
}

ets_FloatRect ege_Cluster2D::boundingBox() const {
  if (size() == 0) return {};
  // Starting from a point rather than an empty rectangle keeps the origin out of boxes that do not
  // reach it.
  ets_FloatRect box(data[0], data[0]);
  for (const ets_Float2DVec& point : *this) {
    box.set(std::min(box.vecMin.x, point.x), std::min(box.vecMin.y, point.y),
            std::max(box.vecMax.x, point.x), std::max(box.vecMax.y, point.y));
  }
  return box;
}

float ege_Cluster2D::rmsRadius() const {
  if (size() < 2) return 0;
  const ets_Float2DVec mean = center();
  // Summed in double, so that many small squares are not lost beside a large sum. The points (2,
  // 1) and (2, 5) have the centre (2, 3) and squares of 4 each; the root of 8 / 2 gives 2.
  double sum = 0;
  for (const ets_Float2DVec& point : *this) sum += (point - mean).norm2();
  return static_cast<float>(std::sqrt(sum / size()));
}

FACE_NAMESPACE_END
