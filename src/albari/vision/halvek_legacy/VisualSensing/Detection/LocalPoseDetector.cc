#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalPoseDetector.h"

#include <cmath>
#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/MirrorIds.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"

FACE_NAMESPACE_BEGIN

esm_InStream& vde_LocalPoseDetector::read(esm_InStream& inA) {
  ebs_TmplRecord::read(inA);
  vde_pairNames(nodeIdMap);
  return inA;
}

ets_Float2DVec vde_LocalPoseDetector::pose() const {
  ets_Float2DVec pose = detector.object<vde_LocalDetector>().pose();
  if (enforcePanSymmetry) pose.y = 0;
  return pose;
}

float vde_LocalPoseDetector::process(const eim_Image& imageA,
                                     const egp_SpatialGraph& inGraphA,
                                     egp_SpatialGraph& outGraphA) const {
  const auto* const local = ebs_cast<vde_LocalDetector>(detector.ptr);
  if (local == nullptr) {
    throw ert_Error(
        "float vde_LocalPoseDetector::process( .... ):\nMissing or incorrect "
        "detector object");
  }
  const ets_Float3DVec head = vde_poseVec(inGraphA.principalMat, vde_EULER_ZYX);
  const ets_Float2DVec expected = local->pose();
  egp_SpatialGraph result = inGraphA;
  float confidence = std::numeric_limits<float>::lowest();
  if (std::abs(head.x - expected.x) <= tiltDev) {
    if (std::abs(head.y - expected.y) <= panDev) {
      confidence = local->process(imageA, inGraphA, result);
    }
    if (enforcePanSymmetry && std::abs(head.y + expected.y) <= panDev) {
      egp_SpatialGraph mirrored = inGraphA;
      vde_mirrorFace(mirrored, nodeIdMap);
      const float other = local->process(imageA, mirrored, mirrored);
      if (other > confidence) {
        vde_mirrorFace(mirrored, nodeIdMap);
        result = mirrored;
        confidence = other;
      }
    }
  }
  if (confidence < 0) {
    outGraphA = inGraphA;
    return 0;
  }
  outGraphA = result;
  return confidence;
}

FACE_NAMESPACE_END
