#include "albari/vision/halvek_legacy/VisualSensing/Detection/FaceMap.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Fit.h"

FACE_NAMESPACE_BEGIN

namespace {

// The sums of the products of their coordinates about the centre.
ets_Float3DMat productsOf(ege_Cluster3D pointsA) {
  pointsA.translate(-pointsA.center());
  return ege_productSum(pointsA, pointsA);
}

// The turn of a face in space to where its landmarks are in the image.
ets_Float3DAlt turnOf(const ege_Cluster3D& faceA, const ege_Cluster2D& seenA,
                      const ets_Float3DMat& poseA) {
  if (!ege_isShallow(productsOf(faceA))) return ege_rigidAlt(faceA, seenA);
  // Two eyes and a nose do not tell how it looks up or to the side.
  const float det = poseA.det();
  const ets_Float3DMat pose =
      det > 0 ? poseA * (1 / std::cbrt(det)) : ets_Float3DMat().setIdentity();
  ege_Cluster2D turned;
  for (const ets_Float3DVec& point : faceA) {
    turned.add(ets_Float2DVec(pose.mapVec(point)));
  }
  ets_Float3DAlt alt(turned.alt(seenA, ets_RIGID));
  alt.mat.m[2][2] = std::sqrt(std::max(alt.mat.det(), 0.0f));
  return alt * ets_Float3DAlt({}, pose);
}

// Gives the landmarks the depths of the turned face, and adds points far away
// that turn with it, too.
void addDepths(const ets_Float3DMat& poseA, ege_Cluster3D& faceA,
               ege_Cluster3D& landmarksA) {
  ege_Cluster2D seen;
  for (const ets_Float3DVec& landmark : landmarksA) {
    seen.add(ets_Float2DVec(landmark));
  }
  const ets_Float3DAlt turn = turnOf(faceA, seen, poseA);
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
                         const ege_Cluster3D& landmarksA,
                         const ets_Float3DMat& poseA) {
  ege_Cluster3D from = faceA, to = landmarksA;
  if (ege_isShallow(productsOf(from)) || ege_isShallow(productsOf(to))) {
    addDepths(poseA, from, to);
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
