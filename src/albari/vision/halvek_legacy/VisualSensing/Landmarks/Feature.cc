#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Feature.h"

#include <cmath>

FACE_NAMESPACE_BEGIN

float vlf_weigh(const vlf_Feature& featureA, const vlf_Patch& patchA,
                float stageBaseA, vlf_Opinion& opinionA) {
  opinionA = vlf_Opinion();
  opinionA.status = vbs_REJECTED;
  featureA.evaluate(patchA, opinionA);
  if (opinionA.status != vbs_REJECTED) return opinionA.confidence;
  const int32 missed =
      featureA.activeStages() - static_cast<int32>(opinionA.stage);
  return opinionA.confidence *
         std::pow(stageBaseA, static_cast<float>(std::max(missed, 0)));
}

FACE_NAMESPACE_END
