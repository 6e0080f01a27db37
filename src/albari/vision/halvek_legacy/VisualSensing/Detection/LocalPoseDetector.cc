#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalPoseDetector.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"

FACE_NAMESPACE_BEGIN

esm_InStream& vde_LocalPoseDetector::read(esm_InStream& inA) {
  ebs_TmplRecord::read(inA);
  if (!nodeIdMap.ptr) return inA;
  if (const auto* const assoc = ebs_cast<ebs_IntAssoc>(*nodeIdMap.ptr)) {
    nodeIdMap.set(idMap(*assoc));
  }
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
  const auto* const local =
      detector.ptr ? ebs_cast<vde_LocalDetector>(*detector.ptr) : nullptr;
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
      mirrorNodeIds(mirrored);
      const float other = local->process(imageA, mirrored, mirrored);
      if (other > confidence) {
        mirrorNodeIds(mirrored);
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

ebs_IntArr vde_LocalPoseDetector::idMap(const ebs_IntAssoc& assocA) const {
  constexpr char kFunction[] =
      "ebs_IntArr vde_LocalPoseDetector::idMap( const ebs_IntAssoc& assocA ) "
      "const";
  ebs_IntArr pairs;
  const auto contains = [&pairs](int32 idA) {
    return std::find(pairs.begin(), pairs.end(), idA) != pairs.end();
  };
  for (const auto& [name, id] : assocA) {
    ebs_String partner = name;
    if (!partner.contains("Left")) continue;
    if (partner.contains("####")) {
      throw ert_Error(
          "%s:\npartial string '####' is used as indentifyer in node registry",
          kFunction);
    }
    partner.replace("Left", "####").replace("Right", "Left");
    partner.replace("####", "Right");
    int32 partnerId;
    if (!assocA.find(partner, partnerId)) continue;
    if (contains(id) != contains(partnerId)) {
      throw ert_Error("%s:\nid mismatch (%i, %i)", kFunction, id, partnerId);
    }
    if (contains(id)) continue;
    pairs.append(id);
    pairs.append(partnerId);
  }
  return pairs;
}

void vde_LocalPoseDetector::mirrorNodeIds(egp_SpatialGraph& graphA) const {
  const auto* const pairs =
      nodeIdMap.ptr ? ebs_cast<ebs_IntArr>(*nodeIdMap.ptr) : nullptr;
  if (pairs == nullptr || pairs->size() % 2 != 0) {
    throw ert_Error(
        "void vde_LocalPoseDetector::mirrorNodeIds( egp_SpatialGraph& graphA ) "
        "const:\ninvalid node id map");
  }
  for (int32 i = 0; i < graphA.nodeCount(); ++i) {
    const int32* const found =
        std::find(pairs->begin(), pairs->end(), graphA.node(i).id);
    if (found == pairs->end()) continue;
    graphA.node(i).id = (*pairs)[(found - pairs->begin()) ^ 1];
  }
  vde_mirrorPose(graphA.principalMat, vde_EULER_ZYX);
}

FACE_NAMESPACE_END
