#include "albari/vision/halvek_legacy/VisualSensing/Detection/FaceMap.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Fit.h"

FACE_NAMESPACE_BEGIN

namespace {

// Adds points around the centre of a face of this size, and where the image has
// them if the landmarks are seen in this pose.
void addPose(const ets_Float3DMat& poseA, float sizeA, ege_Cluster3D& faceA,
             ege_Cluster3D& landmarksA) {
  const ets_Float3DMat pose = ets_Float3DMat(poseA).normalizeDet();
  const ets_Float3DVec center = faceA.center();
  ege_Cluster3D turned = faceA;
  turned.translate(-center);
  turned.map(ets_Float3DAlt({}, pose));
  const ege_Cluster2D seen(turned);
  const ets_Float2DAlt toImage = seen.alt(ege_Cluster2D(landmarksA), ets_RIGID);
  // Landmarks tell nothing of the turn of a template that is flat itself.
  const float reach = (vde_haveDepths(faceA) ? 0.16f : 10) * sizeA;
  // Where one eye hides the other, they do not tell how large the face is.
  const float reachSeen = std::min(2 * seen.rmsRadius() / sizeA, 1.0f) * reach;
  for (const ets_Float3DVec& axis :
       {ets_Float3DVec(1, 0, 0), {0, 1, 0}, {0, 0, 1}}) {
    for (const ets_Float3DVec& way : {axis, axis * -1}) {
      faceA.add(center + way * reach);
      landmarksA.add(ets_Float3DVec(
          toImage.mapVec(ets_Float2DVec(pose.mapVec(way * reachSeen)))));
    }
  }
}

}  // namespace

bool vde_haveDepths(const ege_Cluster3D& landmarksA) {
  return std::any_of(landmarksA.begin(), landmarksA.end(),
                     [&](const ets_Float3DVec& placeA) {
                       return placeA.z != landmarksA[0].z;
                     });
}

ege_RBFMap3D vde_faceMap(const ege_Cluster3D& faceA,
                         const ege_Cluster3D& landmarksA,
                         const ets_Float3DMat& poseA) {
  ege_Cluster3D from = faceA, to = landmarksA;
  ege_Cluster3D centered = faceA;
  centered.translate(-faceA.center());
  const ets_Float3DMat products = ege_productSum(centered, centered);
  const float size =
      std::sqrt((products.m[0][0] + products.m[1][1] + products.m[2][2]) /
                static_cast<float>(std::max(faceA.size(), 1)));
  if (size > 0 && (ege_isShallow(products) || !vde_haveDepths(landmarksA))) {
    // Two eyes and a nose do not tell how a head looks up or to the side, and
    // the corners of eyes and mouth hardly do. So the pose counts, too, as a
    // landmark near the centre would.
    addPose(poseA, size, from, to);
    const ets_Float3DAlt turn = ege_rigidAlt(from, ege_Cluster2D(to));
    for (int32 i = 0; i < to.size(); ++i) to[i].z = turn.mapVec(from[i]).z;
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
