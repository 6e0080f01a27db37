#include "albari/vision/halvek_legacy/VisualSensing/Detection/FaceMap.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Fit.h"

FACE_NAMESPACE_BEGIN

namespace {

// The sums of the products of their coordinates about the centre.
ets_Float3DMat productsOf(ege_Cluster3D pointsA) {
  pointsA.translate(-pointsA.center());
  return ege_productSum(pointsA, pointsA);
}

// Gives the landmarks the depths of the turned face, and adds points far away
// that turn with it: two eyes and a nose do not tell how.
void addDepths(ege_Cluster3D& faceA, ege_Cluster3D& landmarksA) {
  ege_Cluster2D seen;
  for (const ets_Float3DVec& landmark : landmarksA) {
    seen.add(ets_Float2DVec(landmark));
  }
  const ets_Float3DAlt turn = ege_rigidAlt(faceA, seen);
  if (!(turn.mat.det() > 0)) return;  // All are at one place.
  for (int32 i = 0; i < faceA.size(); ++i) {
    landmarksA[i].z = turn.mapVec(faceA[i]).z;
  }
  const ets_Float3DMat products = productsOf(faceA);
  const float far =
      10 * std::sqrt(products.m[0][0] + products.m[1][1] + products.m[2][2]);
  const ets_Float3DVec center = faceA.center();
  for (const ets_Float3DVec& way :
       {ets_Float3DVec(far, 0, 0), {0, far, 0}, {0, 0, far}}) {
    for (const ets_Float3DVec& point : {center - way, center + way}) {
      faceA.add(point);
      landmarksA.add(turn.mapVec(point));
    }
  }
}

}  // namespace

ege_RBFMap3D vde_faceMap(const ege_Cluster3D& faceA,
                         const ege_Cluster3D& landmarksA) {
  ege_Cluster3D from = faceA, to = landmarksA;
  if (ege_isShallow(productsOf(from)) || ege_isShallow(productsOf(to))) {
    addDepths(from, to);
  }
  ege_RBFMap3D map;
  map.setType(ege_RBF_LINEAR);
  map.setAltType(ets_RIGID);
  map.setSrcCluster(from, true);
  map.setDstCluster(to, true);
  map.init();
  return map;
}

FACE_NAMESPACE_END
