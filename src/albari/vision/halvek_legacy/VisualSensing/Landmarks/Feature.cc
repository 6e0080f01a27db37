/*
 * Turns a feature's opinion of a window into one weight: the window is evaluated afresh, and a
 * rejected one has its confidence multiplied by the stage base once for each active stage it did
 * not reach.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Feature.h"

#include <algorithm>
#include <cmath>

FACE_NAMESPACE_BEGIN

int32 vlf_missedStages(const vlf_Feature& featureA,
                       const vlf_Opinion& opinionA) {
  if (opinionA.status != vbs_REJECTED) return 0;
  return std::max(featureA.activeStages() - static_cast<int32>(opinionA.stage),
                  0);
}

float vlf_weigh(const vlf_Feature& featureA, const vlf_Patch& patchA,
                float stageBaseA, vlf_Opinion& opinionA) {
  opinionA = vlf_Opinion();
  opinionA.status = vbs_REJECTED;
  featureA.evaluate(patchA, opinionA);
  const int32 missed = vlf_missedStages(featureA, opinionA);
  if (missed == 0) return opinionA.confidence;
  // With a base of 0.5 and 5 active stages, a rejection at stage 3 leaves a quarter of the
  // confidence.
  return static_cast<float>(std::pow(double{stageBaseA}, missed) *
                            opinionA.confidence);
}

FACE_NAMESPACE_END
