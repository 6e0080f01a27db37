#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/ChannelArr.h"

#include <algorithm>

FACE_NAMESPACE_BEGIN

namespace {

// Adds the feature in each quadrant where it can see such rolls.
void appendTurned(vlf_FeaturePtr featureA, float rollStartA, float rollExtentA,
                  std::vector<vlf_FeaturePtr>& channelsA) {
  constexpr float kMinOverlap = 0.01f;
  for (int32 turns = 0; turns < 4; ++turns) {
    vlf_Specs specs = featureA->specs();
    specs.addRoll(90.0f * turns);
    if (specs.rollOverlap(rollStartA, rollExtentA) <= kMinOverlap) continue;
    channelsA.push_back(vlf_clone(*featureA));
    channelsA.back()->roll(90.0f * turns);
  }
}

}  // namespace

esm_InStream& vlf_ChannelArr::read(esm_InStream& inA) {
  ebs_TmplRecord::read(inA);
  for (int32 i = 0; i < featureList.size(); ++i) {
    featureList.elementAs<vlf_Feature>(i);
  }
  return inA;
}

std::vector<vlf_FeaturePtr> vlf_ChannelArr::channels(float rollStartA,
                                                     float rollExtentA,
                                                     int32 widthA,
                                                     int32 heightA) const {
  const float extent = std::max(rollExtentA, 1.0f);
  std::vector<vlf_FeaturePtr> channels;
  for (int32 i = 0; i < featureList.size(); ++i) {
    const auto& feature = featureList.elementAs<vlf_Feature>(i);
    if (feature.patchWidth() != widthA || feature.patchHeight() != heightA) {
      throw ert_Error(
          "std::vector<vlf_FeaturePtr> vlf_ChannelArr::channels( ... ) "
          "const:\npatch size mismatch");
    }
    const vlf_FeaturePtr copy = vlf_clone(feature);
    appendTurned(copy, rollStartA, extent, channels);
    if (feature.specs().pan == 0) continue;
    copy->mirror(0);
    appendTurned(copy, rollStartA, extent, channels);
  }
  return channels;
}

FACE_NAMESPACE_END
