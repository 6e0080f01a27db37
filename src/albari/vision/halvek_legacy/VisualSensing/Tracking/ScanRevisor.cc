#include "albari/vision/halvek_legacy/VisualSensing/Tracking/ScanRevisor.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/VisualSensing/Detection/Command.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"

FACE_NAMESPACE_BEGIN

float vtr_ScanRevisor::process(const eim_Image& imageA,
                               const egp_SpatialGraph& inGraphA,
                               egp_SpatialGraph& outGraphA) const {
  vde_Detector* const detector = detectorE.ptr;
  if (detector == nullptr) {
    throw ert_Error(
        "%s:\nno detector specified",
        "float vtr_ScanRevisor::process( const eim_Image& imageA, const "
        "egp_SpatialGraph& inGraphA, egp_SpatialGraph& outGraphA ) const");
  }
  const ets_IntRect around(region.box(inGraphA));
  // Of a region beside the image, detectors make the whole image, where other
  // faces are.
  if (!around.isEmpty() && imageA.rect().intersect(around).isEmpty()) return -1;
  const float distance = refDistance.distance(inGraphA);
  const ets_Float3DVec angles =
      vde_poseVec(inGraphA.principalMat, vde_EULER_ZXY);
  // If the graph lacks these nodes, the face may have any size that the tracker
  // looks for. Smaller ones would take long.
  if (distance >= 0) {
    const float ratio = std::sqrt(sizeRatio);
    detector->setScaleRange(distance / ratio, distance * ratio);
  }
  detector->setRollRange(angles.z - rollRange / 2, rollRange);
  detector->setPanRange(angles.y - panRange / 2, panRange);
  detector->setOrientation(-1);
  // What limits a detector to proposals would find nothing here.
  detector->setEnsembleMode(false);
  vde_DetInfoArr found;
  try {
    detector->process(imageA, around, found);
  } catch (const ert_Error&) {
    if (vde_isForTracking) throw;
    // It has no feature for a head that is tilted so far, which must not end
    // the frame for all others. With a detector that fails at all there would
    // be no face to look for.
    return -1;
  }
  if (found.size() == 0) return 0;
  const vde_DetInfo* const strongest = vtr_strongest(found);
  float confidence = -1;
  if (strongest != nullptr) {
    detector->createGraph(*strongest, imageA, outGraphA, &confidence);
  }
  return confidence;
}

const vde_DetInfo* vtr_strongest(const vde_DetInfoArr& infoArrA) {
  if (infoArrA.size() == 0 || infoArrA[0].act < 0) return nullptr;
  return std::max_element(infoArrA.begin(), infoArrA.end(),
                          [](const vde_DetInfo& aA, const vde_DetInfo& bA) {
                            return aA.act < bA.act;
                          });
}

FACE_NAMESPACE_END
