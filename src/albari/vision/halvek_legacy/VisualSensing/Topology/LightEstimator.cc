/*
 * Fits a copy of the stored mesh to the face's graph, then has vtp_Model work out the light from
 * the image under it.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Topology/LightEstimator.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/VisualSensing/Topology/Model.h"

FACE_NAMESPACE_BEGIN

ets_FloatVec vtp_LightEstimator::estimate(
    const eim_Image& imageA, const egp_SpatialGraph& graphA) const {
  vtp_Mesh face = mesh.object<vtp_Mesh>();
  const double distance = refDistance.distance(graphA);
  // Negated as a whole, so that a distance that is not a number is turned away, too.
  if (!(distance > 0 && distance <= 10.0 * imageA.width())) {
    return vtp_Model::noLight();
  }
  face.fitToGraph(graphA);
  // A distance of 120 with a reference value of 40 gives 3. Smaller faces stay at 1.
  const int32 downscale =
      refDistance.value > 0
          ? std::max(1, ebs_toInt32(distance / refDistance.value))
          : 1;
  return vtp_Model(face, imageA, false, downscale).light(relative);
}

FACE_NAMESPACE_END
