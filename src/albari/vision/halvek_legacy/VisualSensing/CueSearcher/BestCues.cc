/*
 * Collects offered similarities in a buffer that is cut back to the wanted size whenever it
 * reaches twice that, and sorted when the results are fetched.
 */
#include "albari/vision/halvek_legacy/VisualSensing/CueSearcher/BestCues.h"

#include <algorithm>

FACE_NAMESPACE_BEGIN

vcs_BestCues::vcs_BestCues(int32 sizeA) : sizeE(static_cast<size_t>(sizeA)) {
  if (sizeA < 0) {
    throw ert_RangeError(
        "vcs_BestCues::vcs_BestCues( int32 sizeA ): sizeA = %i is negative",
        sizeA);
  }
}

void vcs_BestCues::offer(int32 indexA, float simA) {
  // Written as a negation so that NaN is turned away too.
  if (sizeE == 0 || !(simA > limitE)) return;
  cuesE.push_back({indexA, simA, turnE++});
  if (cuesE.size() < 2 * sizeE) return;
  // Now and then, which takes less than to keep them in order.
  const auto last = cuesE.begin() + static_cast<int64>(sizeE) - 1;
  std::nth_element(cuesE.begin(), last, cuesE.end(), &isBetter);
  // With size 2 and offers of .3, .5, .9 and .8, the fourth leaves .9 and .8, and a later .8 is
  // refused, as earlier equals go first.
  limitE = last->sim;
  cuesE.resize(sizeE);
}

int32 vcs_BestCues::finish(ebs_IntArr& idxArrA, ebs_FloatArr& simArrA) {
  std::sort(cuesE.begin(), cuesE.end(), &isBetter);
  const auto count = static_cast<int32>(std::min(cuesE.size(), sizeE));
  idxArrA.size(count, false);
  simArrA.size(count, false);
  for (int32 i = 0; i < count; ++i) {
    idxArrA[i] = cuesE[i].index;
    simArrA[i] = cuesE[i].sim;
  }
  return count;
}

bool vcs_BestCues::isBetter(const Cue& aA, const Cue& bA) {
  return aA.sim != bA.sim ? aA.sim > bA.sim : aA.turn < bA.turn;
}

FACE_NAMESPACE_END
