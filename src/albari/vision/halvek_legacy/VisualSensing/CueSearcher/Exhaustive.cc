/*
 * Ranks all assigned cues by their similarity to a probe. Assigning keeps the addresses and the
 * relator; searching computes similarities in batches and offers them to a vcs_BestCues, which
 * picks and orders the results.
 */
#include "albari/vision/halvek_legacy/VisualSensing/CueSearcher/Exhaustive.h"

#include <algorithm>
#include <iterator>

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/FloatCue.h"
#include "albari/vision/halvek_legacy/VisualSensing/CueSearcher/BestCues.h"

FACE_NAMESPACE_BEGIN

void vcs_Exhaustive::assign(const ebs_ObjectCollection& cueArrA,
                            const evc_Relator& relatorA) {
  std::vector<const evc_Cue*> cues;
  for (int32 i = 0; i < cueArrA.size(); ++i) {
    // Just the address is stored, so the cues must outlive the searches.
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
  vcs_BestCues best(sizeA);
  // The plain relator leaves it to the cues, of which vectors are compared
  // several at a time.
  const bool hasVector =
      relator.classId().number == evc_Relator::staticClassId().number &&
      probeA.classId().number == evc_FloatCue::staticClassId().number;
  float sims[64];
  for (int32 i = 0; i < cueCount;) {
    // The last batch may be smaller: 150 cues are taken as 64, 64 and 22.
    const int32 count = std::min<int32>(cueCount - i, std::size(sims));
    const evc_Cue* const* const cues = &assignedE.cues[i];
    // The exact class counts, since a derived relator may override sim.
    if (hasVector) {
      static_cast<const evc_FloatCue&>(probeA).sims(cues, count, sims);
    } else {
      for (int32 k = 0; k < count; ++k) sims[k] = relator.sim(probeA, *cues[k]);
    }
    // This moves the outer loop on; the index offered is the cue's place in the assigned
    // collection.
    for (int32 k = 0; k < count; ++k) best.offer(i++, sims[k]);
  }
  return best.finish(idxArrA, simArrA);
}

FACE_NAMESPACE_END
