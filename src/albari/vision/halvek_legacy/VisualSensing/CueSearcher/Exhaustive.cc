#include "albari/vision/halvek_legacy/VisualSensing/CueSearcher/Exhaustive.h"

#include "albari/vision/halvek_legacy/VisualSensing/CueSearcher/BestCues.h"

FACE_NAMESPACE_BEGIN

void vcs_Exhaustive::assign(const ebs_ObjectCollection& cueArrA,
                            const evc_Relator& relatorA) {
  std::vector<const evc_Cue*> cues;
  for (int32 i = 0; i < cueArrA.size(); ++i) {
    cues.push_back(&cueArrA.elementAs<evc_Cue>(i));
  }
  assignedE.cues = std::move(cues);
  assignedE.relator.set(relatorA);
}

int32 vcs_Exhaustive::search(const evc_Cue& probeA, int32 sizeA,
                             ebs_IntArr& idxArrA, ebs_FloatArr& simArrA) const {
  if (!assignedE.relator.ptr) {
    throw ert_Error(
        "int32 vcs_Exhaustive::search( .... ):\nRelator missing. Call function "
        "'assign' first.");
  }
  const auto& relator = assignedE.relator.object<evc_Relator>();
  const auto cueCount = static_cast<int32>(assignedE.cues.size());
  vcs_BestCues best(std::min(cueCount, sizeA), idxArrA, simArrA);
  for (int32 i = 0; i < cueCount; ++i) {
    best.offer(i, relator.sim(probeA, *assignedE.cues[i]));
  }
  return best.finish();
}

FACE_NAMESPACE_END
