#include "albari/vision/halvek_legacy/VisualSensing/Converter/ScoredCue.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"

FACE_NAMESPACE_BEGIN

float vcv_ScoredCue::sim(const evc_Cue& cueA,
                         const evc_Relator& relatorA) const {
  const auto* const scored = ebs_cast<vcv_ScoredCue>(cueA);
  return relatorA.sim(
      cueRef.object<evc_Cue>(),
      scored != nullptr ? scored->cueRef.object<evc_Cue>() : cueA);
}

FACE_NAMESPACE_END
