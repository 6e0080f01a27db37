#include "albari/vision/halvek_legacy/VisualSensing/Detection/FaceMap.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/Fit.h"

FACE_NAMESPACE_BEGIN

namespace {

// Adds points around the centre of a face, and where a turn takes them.
void addAround(float reachA, const ets_Float3DAlt& turnA, ege_Cluster3D& faceA,
               ege_Cluster3D& landmarksA) {
  const ets_Float3DVec center = faceA.center();
  for (const ets_Float3DVec& way :
       {ets_Float3DVec(reachA, 0, 0), {0, reachA, 0}, {0, 0, reachA}}) {
    for (const ets_Float3DVec& point : {center - way, center + way}) {
      faceA.add(point);
      landmarksA.add(turnA.mapVec(point));
    }
  }
}

// Takes a face in this pose closest to its landmarks in the image.
ets_Float3DAlt posedAlt(const ege_Cluster3D& faceA,
                        const ege_Cluster3D& landmarksA,
                        const ets_Float3DMat& poseA) {
  const float det = poseA.det();
  const ets_Float3DAlt pose({}, det > 0 ? poseA * (1 / std::cbrt(det))
                                        : ets_Float3DMat().setIdentity());
  ege_Cluster3D posed = faceA;
  posed.map(pose);
  ets_Float3DAlt alt(
      ege_Cluster2D(posed).alt(ege_Cluster2D(landmarksA), ets_RIGID));
  alt.mat.m[2][2] = std::sqrt(std::max(alt.mat.det(), 0.0f));
  return alt * pose;
}

// The turn of a face in space to where its landmarks are in the image. Two eyes
// and a nose do not tell how it looks up or to the side, and the corners of
// eyes and mouth hardly do. So the pose counts, too, as a landmark near the
// centre would.
ets_Float3DAlt turnOf(ege_Cluster3D faceA, ege_Cluster3D landmarksA,
                      const ets_Float3DMat& poseA, float sizeA) {
  addAround(0.16f * sizeA, posedAlt(faceA, landmarksA, poseA), faceA,
            landmarksA);
  return ege_rigidAlt(faceA, ege_Cluster2D(landmarksA));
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
    const ets_Float3DAlt turn = turnOf(faceA, landmarksA, poseA, size);
    if (turn.mat.det() > 0) {  // Else all are at one place.
      for (int32 i = 0; i < to.size(); ++i) to[i].z = turn.mapVec(from[i]).z;
      // Points far away hold what the landmarks leave open.
      addAround(30 * size, turn, from, to);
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
