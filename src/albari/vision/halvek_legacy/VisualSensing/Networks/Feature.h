#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_FEATURE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_FEATURE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Feature.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Net.h"

FACE_NAMESPACE_BEGIN

// Features that ask a network. Each has a single stage. Without a network they
// pass every window.

// Self is the class derived from this one.
template <typename Self, typename Net>
class vin_TmplFeature : public ebs_TmplRecord<Self, vlf_Feature> {
 public:
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Other, typename Visitor>
  static void forFields(Other& selfA, const Visitor& visitA) {
    visitA("patch width =        ", selfA.width);
    visitA("patch height =       ", selfA.height);
    visitA("ground variance =    ", selfA.groundVariance);
    visitA("min variance =       ", selfA.minVariance);
    visitA("specs =              ", selfA.specsE);
    visitA("factor =             ", selfA.factor);
    visitA("rej thr =            ", selfA.rejThr);
    visitA("normalize variance = ", selfA.normalizeVariance);
    visitA("net =                ", selfA.net);
    visitA("classic confidence = ", selfA.classicConfidence);
  }

  void free() override { net = ebs_ObjectRef(); }

  int32 stages() const override { return 1; }
  int32 activeStages() const override { return 1; }
  using vlf_Feature::activeStages;
  const vlf_Specs& specs() const override { return specsE; }
  void specs(const vlf_Specs& specsA) override { specsE = specsA; }
  int32 patchWidth() const override { return width; }
  int32 patchHeight() const override { return height; }
  void checkIntegrity() const override;

  // Raises unless the window has just the size.
  float activity(const vlf_Patch& patchA) const override;
  int32 evaluate(const vlf_Patch& patchA, vlf_Opinion& opinionA) const override;
  using vlf_Feature::evaluate;
  void roll(float angleA) override;
  void mirror(float angleA) override;

  int32 width = 0;
  int32 height = 0;
  // Windows can be brought to a mean of 0 and a variance of 1. This is added to
  // the variance before, and the next one is the least that floats then take.
  float groundVariance = 0;
  float minVariance = 0;
  vlf_Specs specsE;
  float factor = 1;  // Makes the network's number an activity.
  float rejThr = 0;  // Passes what has a larger activity.
  bool normalizeVariance = false;
  ebs_ObjectRef net;
  // Rejected windows add nothing to the confidence. Else the more, the closer
  // they were.
  bool classicConfidence = true;
};

class vin_Feature : public vin_TmplFeature<vin_Feature, vin_Net> {
 public:
  FACE_CLASS_ID(vin_Feature)
};

class vin_Int8Feature : public vin_TmplFeature<vin_Int8Feature, vin_Int8Net> {
 public:
  FACE_CLASS_ID(vin_Int8Feature)
  // Converts a network of floats.
  esm_InStream& read(esm_InStream& inA) override;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_FEATURE_H_
