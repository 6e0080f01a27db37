/*
 * Compares cues in two ways: one pair through a scalar map of their common vector, or one cue with
 * many, followed by a normer. The normer runs after the loop because it needs all similarities at
 * once.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Relator.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/SimNormer.h"

FACE_NAMESPACE_BEGIN

float vfs_ScalarMapRelator::sim(const evc_Cue& cue1A,
                                const evc_Cue& cue2A) const {
  ets_FloatVec common;
  cue1A.vec(cue2A, common);
  if (!scalarMap.ptr) return common.sum();
  return (scalarMap.object<ets_ScalarMap>().map(common) + 1) * 0.5f;
}

void vfs_RelatorSimNormerArrRelator::sim(const evc_Cue& cueA,
                                         const ebs_ObjectCollection& cueArrA,
                                         ebs_FloatArr& simArrA) const {
  if (!relator.ptr) {
    // Names the base class, as a plain call would come back here.
    evc_ArrRelator::sim(cueA, cueArrA, simArrA);
  } else {
    const auto& pair = relator.object<evc_Relator>();
    simArrA.size(cueArrA.size(), false);
    for (int32 i = 0; i < cueArrA.size(); ++i) {
      simArrA[i] = pair.sim(cueA, cueArrA.elementAs<evc_Cue>(i));
    }
  }
  // Without a normer, the similarities stay as they are.
  if (!simNormer.ptr) return;
  simNormer.object<vfs_SimNormer>().normalize(simArrA);
}

FACE_NAMESPACE_END
