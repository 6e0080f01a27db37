#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_CHANNELARR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_CHANNELARR_H_

#include <algorithm>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CastPtr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Feature.h"

FACE_NAMESPACE_BEGIN

// Features for upright heads, from which those for other rolls, and for heads
// turned to the other side, are made. Self is the class derived from this one,
// FeatureType the interface of its family. Self has two texts for errors:
//
//   static constexpr char kNoFeature[] = "incorrect feature (%s)";
//   static constexpr char kInit[] = "void vlf_AdvancedDetector::init() const";
template <typename Self, typename FeatureType>
class vbs_TmplChannelArr : public ebs_TmplRecord<Self> {
 public:
  using Feature = FeatureType;
  using Channels = std::vector<ert_TmplPtr<Feature>>;

  template <typename Other, typename Visitor>
  static void forFields(Other& selfA, const Visitor& visitA) {
    visitA("feature list = ", selfA.featureList);
  }

  // Raises unless all are features.
  esm_InStream& read(esm_InStream& inA) override {
    ebs_TmplRecord<Self>::read(inA);
    for (const ebs_ObjectRef& ref : featureList) {
      if (ebs_cast<Feature>(ref.ptr) != nullptr) continue;
      throw vbs_error(
          "esm_InStream& %s::read( esm_InStream& inA )", Self::staticClassId(),
          ref.ptr
              ? ebs_format(Self::kNoFeature, ref.ptr->classId().name).c_str()
              : "missing feature");
    }
    return inA;
  }

  // Those that share rolls with the range, at least a degree of it: each
  // feature as it is and turned by 90, 180 and 270 degrees, then the same
  // mirrored if it has a pan. Raises unless all are for windows of that size.
  Channels channels(float rollStartA, float rollExtentA, int32 widthA,
                    int32 heightA) const;

  ebs_ObjectList featureList;
};

template <typename Self, typename FeatureType>
typename vbs_TmplChannelArr<Self, FeatureType>::Channels
vbs_TmplChannelArr<Self, FeatureType>::channels(float rollStartA,
                                                float rollExtentA, int32 widthA,
                                                int32 heightA) const {
  Channels channels;
  // Adds the feature in each quadrant where it can see such rolls.
  const auto appendTurned = [&](const Feature& featureA) {
    constexpr float kMinOverlap = 0.01f;
    for (int32 turns = 0; turns < 4; ++turns) {
      auto specs = featureA.specs();
      specs.addRoll(90.0f * turns);
      if (specs.rollOverlap(rollStartA, std::max(rollExtentA, 1.0f)) <=
          kMinOverlap) {
        continue;
      }
      channels.push_back(vbs_clone(featureA));
      if (turns > 0) channels.back()->roll(90.0f * turns);
    }
  };
  for (int32 i = 0; i < featureList.size(); ++i) {
    const auto& feature = featureList.template elementAs<Feature>(i);
    if (feature.patchWidth() != widthA || feature.patchHeight() != heightA) {
      if (i == 0) throw ert_Error("%s:\npatch size mismatch", Self::kInit);
      throw vbs_error(
          "void %s::init( float rollStartA, float rollRangeA, int32 "
          "patchWidthA, int32 patchHeightA ) const",
          Self::staticClassId(), "inconsistent feature patch size");
    }
    appendTurned(feature);
    if (feature.specs().pan == 0) continue;
    const ert_TmplPtr<Feature> mirrored = vbs_clone(feature);
    mirrored->mirror(0);
    appendTurned(*mirrored);
  }
  return channels;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_CHANNELARR_H_
