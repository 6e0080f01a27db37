/*
 * Reads the detector, places the landmarks of a face that was found and turns the settings into a
 * scan plan. createGraph() lays the graph out from the find alone, then lets the local detector,
 * if there is one, refine it in place and replace the confidence.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/AdvancedDetector.h"

#include <algorithm>
#include <string_view>

#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetector.h"

FACE_NAMESPACE_BEGIN

esm_InStream& vlf_AdvancedDetector::read(esm_InStream& inA) {
  vlf_WindowDetector::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  const ebs_FieldReader reader{inA, version};
  forFields(*this, [&](const char* labelA, auto& fieldA, int32 sinceA = 0) {
    // Before version 102 there was one sensitivity, under this shorter label. It goes to
    // externalSensitivity.
    const bool isOldName = version < 102 && std::string_view(labelA).rfind(
                                                "external sensitivity", 0) == 0;
    reader(isOldName ? "sensitivity =" : labelA, fieldA, sinceA);
  });
  return inA;
}

bool vlf_AdvancedDetector::createGraph(const vde_DetInfo& infoA,
                                       const eim_Image& imageA,
                                       egp_SpatialGraph& graphA,
                                       float* confidenceA) const {
  createGraph(infoA, graphA);
  float confidence = infoA.act;
  if (localDetector.ptr) {
    confidence = localDetector.object<vde_LocalDetector>().process(
        imageA, graphA, graphA);
  }
  if (confidenceA != nullptr) *confidenceA = confidence;
  return true;
}

vlf_ScanPlan vlf_AdvancedDetector::plan() const {
  const float distance = refDistance("void vlf_AdvancedDetector::init() const");
  vlf_ScanPlan plan;
  // If minDistance is above maxDistance, both scales come from maxDistance.
  plan.minScale = scaleOf(std::min(minDistance, maxDistance), distance);
  plan.maxScale = scaleOf(maxDistance, distance);
  plan.hitLimit = vbs_hitLimit(sensitivity());
  planChannels(preChannels, mainChannels, plan);
  // Comes after planChannels(), as it works on the channels filled in there.
  vbs_clipStages(plan.channels, sensitivity());
  return plan;
}

FACE_NAMESPACE_END
