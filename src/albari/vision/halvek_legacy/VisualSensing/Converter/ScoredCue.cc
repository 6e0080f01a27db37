#include "albari/vision/halvek_legacy/VisualSensing/Converter/ScoredCue.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"

FACE_NAMESPACE_BEGIN

float vcv_ScoredCue::sim(const evc_Cue& cueA,
                         const evc_Relator& relatorA) const {
  return relatorA.sim(vcv_unscored(*this), vcv_unscored(cueA));
}

const evc_Cue& vcv_unscored(const evc_Cue& cueA) {
  const auto* const scored = ebs_cast<vcv_ScoredCue>(cueA);
  return scored != nullptr ? scored->cueRef.object<evc_Cue>() : cueA;
}

FACE_NAMESPACE_END
