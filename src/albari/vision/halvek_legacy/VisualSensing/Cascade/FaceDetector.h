#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_FACEDETECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_FACEDETECTOR_H_

#include <algorithm>
#include <cmath>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Scan.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Detector.h"

FACE_NAMESPACE_BEGIN

// What callers tell detectors that look for faces in a range of sizes and
// rolls. Base is a vde_Detector.
template <typename Base>
class vbs_TmplFaceDetector : public Base {
 public:
  // Changes of up to 0.1 do not count in these two.
  void setRange(float minDistA, float maxDistA) override;
  bool setRollRange(float startA, float extentA) override;
  // Whole numbers. Each above 0 leaves out a stage of all features, but never
  // the last one; each below 0 asks for one more window per face.
  bool setSensitivity(float sensitivityA) override {
    externalSensitivity = ebs_roundToInt32(sensitivityA);
    return true;
  }
  bool addRegion(const ets_IntRect& regionA) override {
    regionsE.push_back(regionA);
    return true;
  }
  bool clearRegions() override {
    regionsE.clear();
    return true;
  }

  // Sizes of faces in pixels, by the reference distance.
  float minDistance = 15;
  float maxDistance = 1e20f;
  float minRoll = -45;  // In degrees.
  float maxRoll = 45;
  int32 internalSensitivity = 0;  // Adds to the one that callers set.
  int32 externalSensitivity = 0;

 protected:
  int32 sensitivity() const {
    constexpr int64 kMost = 1 << 30;  // Files and callers may say anything.
    return static_cast<int32>(std::clamp(
        int64{internalSensitivity} + externalSensitivity, -kMost, kMost));
  }
  // The scale of the window for faces of that size.
  static float scaleOf(float distanceA, float refDistanceA) {
    constexpr float kMinScale = 0.2f;
    return std::max(distanceA / refDistanceA, kMinScale);
  }
  // Some features look first, outside the regions, and then those for similar
  // poses, with all their stages. Without the first ones, no region counts.
  template <typename ChannelArr>
  void planChannels(
      const ChannelArr& gatesA, const ChannelArr& channelsA,
      vbs_TmplScanPlan<typename ChannelArr::Feature>& planA) const;

  // Where not to look. Only in one image: a copy has none.
  ebs_Temporary<std::vector<ets_IntRect>> regionsE;
};

// How many windows a face has to be seen in.
int32 vbs_hitLimit(int32 sensitivityA);

template <typename FeaturePtr>
void vbs_clipStages(const std::vector<FeaturePtr>& channelsA, int32 countA) {
  if (countA <= 0) return;
  for (const FeaturePtr& channel : channelsA) {
    channel->activeStages(std::max(channel->activeStages() - countA, 1));
  }
}

// Places the landmarks of a window, which has this size at scale 1, on a face.
void vbs_placeGraph(const egp_SpatialGraph& refGraphA, int32 widthA,
                    int32 heightA, const vde_DetInfo& infoA,
                    egp_SpatialGraph& graphA);

template <typename Base>
void vbs_TmplFaceDetector<Base>::setRange(float minDistA, float maxDistA) {
  if (std::abs(minDistA - minDistance) <= 0.1f &&
      std::abs(maxDistA - maxDistance) <= 0.1f) {
    return;
  }
  minDistance = minDistA;
  maxDistance = maxDistA;
}

template <typename Base>
bool vbs_TmplFaceDetector<Base>::setRollRange(float startA, float extentA) {
  if (std::abs(startA - minRoll) > 0.1f ||
      std::abs(maxRoll - minRoll - extentA) > 0.1f) {
    minRoll = startA;
    maxRoll = startA + extentA;
  }
  return true;
}

template <typename Base>
template <typename ChannelArr>
void vbs_TmplFaceDetector<Base>::planChannels(
    const ChannelArr& gatesA, const ChannelArr& channelsA,
    vbs_TmplScanPlan<typename ChannelArr::Feature>& planA) const {
  const auto inRange = [this](const ChannelArr& arrA) {
    return arrA.channels(minRoll, maxRoll - minRoll, this->width(),
                         this->height());
  };
  planA.gates = inRange(gatesA);
  planA.channels = inRange(channelsA);
  for (const auto& channel : planA.channels) channel->resetActiveStages();
  planA.openSimilar();
  if (!planA.gates.empty()) planA.exclusions = regionsE;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_FACEDETECTOR_H_
