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
ets_Float3DAlt turnOf(const ege_Cluster3D& faceA,
                      const ege_Cluster3D& landmarksA,
                      const ets_Float3DMat& poseA) {
  const ege_Cluster2D seen(landmarksA);
  if (!ege_isShallow(productsOf(faceA))) return ege_rigidAlt(faceA, seen);
  // Two eyes and a nose do not tell how it looks up or to the side.
  const float det = poseA.det();
  const ets_Float3DMat pose =
      det > 0 ? poseA * (1 / std::cbrt(det)) : ets_Float3DMat().setIdentity();
  ege_Cluster3D turned = faceA;
  turned.map(ets_Float3DAlt({}, pose));
  ets_Float3DAlt alt(ege_Cluster2D(turned).alt(seen, ets_RIGID));
  alt.mat.m[2][2] = std::sqrt(std::max(alt.mat.det(), 0.0f));
  return alt * ets_Float3DAlt({}, pose);
}

// Detectors that look at an image mostly find no depths: all are the same.
bool haveDepths(const ege_Cluster3D& landmarksA) {
  return std::any_of(landmarksA.begin(), landmarksA.end(),
                     [&](const ets_Float3DVec& placeA) {
                       return placeA.z != landmarksA[0].z;
                     });
}

}  // namespace

ege_RBFMap3D vde_faceMap(const ege_Cluster3D& faceA,
                         const ege_Cluster3D& landmarksA,
                         const ets_Float3DMat& poseA) {
  ege_Cluster3D from = faceA, to = landmarksA;
  const ets_Float3DAlt turn = turnOf(faceA, landmarksA, poseA);
  ege_Cluster3D turned = faceA;
  turned.map(turn);
  const ets_Float3DMat products = productsOf(faceA);
  const float size =
      std::sqrt(products.m[0][0] + products.m[1][1] + products.m[2][2]);
  // One landmark, or all at one place, shows no turn.
  if (size > 0 && turn.mat.det() > 0 &&
      (ege_isShallow(products) || !haveDepths(landmarksA))) {
    for (int32 i = 0; i < to.size(); ++i) to[i].z = turned[i].z;
    // Points far away hold what the landmarks leave open.
    const float far = 10 * size;
    for (const ets_Float3DVec& way :
         {ets_Float3DVec(far, 0, 0), {0, far, 0}, {0, 0, far}}) {
      for (const ets_Float3DVec& point :
           {faceA.center() - way, faceA.center() + way}) {
        from.add(point);
        to.add(turn.mapVec(point));
      }
    }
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
