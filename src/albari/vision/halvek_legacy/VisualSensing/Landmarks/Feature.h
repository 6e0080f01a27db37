#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_FEATURE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_FEATURE_H_

#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Feature.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Opinion.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Patch.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Specs.h"

FACE_NAMESPACE_BEGIN

// Looks at a window of a grey image for a face or a landmark.
class vlf_Feature
    : public vbs_TmplFeature<vlf_Feature, vlf_Patch, vlf_Opinion, vlf_Specs> {
 public:
  FACE_CLASS_ID(vlf_Feature)
  static constexpr uint32 kChannels = 1;
};

using vlf_FeaturePtr = ert_TmplPtr<vlf_Feature>;

// How many stages a rejected window missed. None if it was accepted, however
// early.
int32 vlf_missedStages(const vlf_Feature& featureA,
                       const vlf_Opinion& opinionA);

// How much a window counts: its confidence, times the stage base for each stage
// that it missed. Begins the opinion anew.
float vlf_weigh(const vlf_Feature& featureA, const vlf_Patch& patchA,
                float stageBaseA, vlf_Opinion& opinionA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_FEATURE_H_
