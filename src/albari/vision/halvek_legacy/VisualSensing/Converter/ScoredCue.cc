/*
 * Compares cues by what they hold: a scored cue on either side is swapped for the cue in it before
 * the relator sees the pair, so scores play no part.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Converter/ScoredCue.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"

FACE_NAMESPACE_BEGIN

float vcv_ScoredCue::sim(const evc_Cue& cueA,
                         const evc_Relator& relatorA) const {
  return relatorA.sim(vcv_unscored(*this), vcv_unscored(cueA));
}

const evc_Cue& vcv_unscored(const evc_Cue& cueA) {
  // Quicker than a cast, for many comparisons.
  if (cueA.classId().number != vcv_ScoredCue::staticClassId().number) {
    return cueA;
  }
  return static_cast<const vcv_ScoredCue&>(cueA).cueRef.object<evc_Cue>();
}

FACE_NAMESPACE_END
