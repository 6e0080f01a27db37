/*
 * Turns the common landmarks of a face by the known pose, fits them to the found ones in the image
 * plane, and returns both steps as one map in space.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Detection/PoseAlt.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"

FACE_NAMESPACE_BEGIN

ets_Float3DAlt vde_poseAlt(const egp_SpatialGraph& faceA,
                           const egp_SpatialGraph& landmarksA) {
  const egp_CommonNodes common(faceA, landmarksA);
  const ets_Float3DAlt turn(
      {}, ets_Float3DMat(landmarksA.principalMat).normalizeDet());
  ege_Cluster3D turned = faceA.cluster3D(common.indices1);
  turned.map(turn);
  const ege_Cluster2D seen(turned);
  const ege_Cluster2D found = landmarksA.cluster2D(common.indices2);
  // Where one eye hides the other, they do not tell how large the face is.
  const float ahead = faceA.cluster2D(common.indices1).rmsRadius();
  // Below half of the width seen from the front, the size is reduced: a quarter gives a part of
  // 0.5. This offsets the large scale that the fit gets from landmarks that nearly coincide.
  const float part = std::min(1.0f, 2 * seen.rmsRadius() / ahead);
  const ets_Float2DAlt inImage =
      ets_Float2DAlt().setScale(part, found.center()) *
      seen.alt(found, ets_RIGID);
  ets_Float3DAlt alt(inImage);
  // The root of the determinant is the scale in the image, so depths grow like widths.
  alt.mat.m[2][2] = std::sqrt(inImage.mat.det());
  return alt * turn;
}

FACE_NAMESPACE_END
