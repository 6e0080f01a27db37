#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/AdvancedDetector.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/LocalDetector.h"

FACE_NAMESPACE_BEGIN

int32 vlf_hitLimit(int32 sensitivityA) { return std::max(1 - sensitivityA, 1); }

void vlf_clipStages(std::vector<vlf_FeaturePtr>& channelsA, int32 countA) {
  if (countA <= 0) return;
  for (const vlf_FeaturePtr& channel : channelsA) {
    channel->activeStages(std::max(channel->activeStages() - countA, 1));
  }
}

esm_InStream& vlf_AdvancedDetector::read(esm_InStream& inA) {
  vlf_WindowDetector::read(inA);
  const int32 version = ebs_version(inA, staticClassId(), kRecord);
  const ebs_FieldReader reader{inA, version};
  forFields(*this, [&](const char* labelA, auto& fieldA, int32 sinceA = 0) {
    const bool isOldName = version < 102 && std::string_view(labelA).rfind(
                                                "external sensitivity", 0) == 0;
    reader(isOldName ? "sensitivity =" : labelA, fieldA, sinceA);
  });
  return inA;
}

void vlf_AdvancedDetector::setRange(float minDistA, float maxDistA) {
  if (std::abs(minDistA - minDistance) <= 0.1f &&
      std::abs(maxDistA - maxDistance) <= 0.1f) {
    return;
  }
  minDistance = minDistA;
  maxDistance = maxDistA;
}

bool vlf_AdvancedDetector::setRollRange(float startA, float extentA) {
  if (std::abs(startA - minRoll) > 0.1f ||
      std::abs(maxRoll - minRoll - extentA) > 0.1f) {
    minRoll = startA;
    maxRoll = startA + extentA;
  }
  return true;
}

bool vlf_AdvancedDetector::setSensitivity(float sensitivityA) {
  externalSensitivity = ebs_roundToInt32(sensitivityA);
  return true;
}

bool vlf_AdvancedDetector::addRegion(const ets_IntRect& regionA) {
  regionsE.push_back(regionA);
  return true;
}

bool vlf_AdvancedDetector::clearRegions() {
  regionsE.clear();
  return true;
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
  constexpr float kMinScale = 0.2f;
  constexpr float kPoseTolerance = 0.1f;
  const float distance = refDistance("void vlf_AdvancedDetector::init() const");
  const int32 sensitivity = internalSensitivity + externalSensitivity;
  vlf_ScanPlan plan;
  plan.minScale =
      std::max(std::min(minDistance, maxDistance) / distance, kMinScale);
  plan.maxScale = std::max(maxDistance / distance, kMinScale);
  plan.hitLimit = vlf_hitLimit(sensitivity);
  plan.exclusions = regionsE;
  plan.gates =
      preChannels.channels(minRoll, maxRoll - minRoll, width(), height());
  plan.channels =
      mainChannels.channels(minRoll, maxRoll - minRoll, width(), height());
  vlf_clipStages(plan.channels, sensitivity);
  for (const vlf_FeaturePtr& gate : plan.gates) {
    std::vector<int32>& opened = plan.opened.emplace_back();
    for (size_t i = 0; i < plan.channels.size(); ++i) {
      if (gate->specs().matches(plan.channels[i]->specs(), kPoseTolerance)) {
        opened.push_back(static_cast<int32>(i));
      }
    }
  }
  return plan;
}

FACE_NAMESPACE_END
