#include "albari/vision/halvek_legacy/VisualSensing/CueSearcher/BestCues.h"

#include <limits>

FACE_NAMESPACE_BEGIN

vcs_BestCues::vcs_BestCues(int32 sizeA, ebs_IntArr& idxArrA,
                           ebs_FloatArr& simArrA)
    : idxArrE(idxArrA), simArrE(simArrA) {
  idxArrE.size(sizeA, false);
  idxArrE.fill(-1);
  simArrE.size(sizeA, false);
  simArrE.fill(std::numeric_limits<float>::lowest());
}

void vcs_BestCues::offer(int32 indexA, float simA) {
  int32 place = simArrE.size();
  while (place > 0 && simA > simArrE[place - 1]) --place;
  if (place == simArrE.size()) return;
  std::copy_backward(simArrE.begin() + place, simArrE.end() - 1, simArrE.end());
  std::copy_backward(idxArrE.begin() + place, idxArrE.end() - 1, idxArrE.end());
  simArrE[place] = simA;
  idxArrE[place] = indexA;
}

int32 vcs_BestCues::finish() {
  const int32 count = idxArrE.find(-1);
  idxArrE.size(count, true);
  simArrE.size(count, true);
  return count;
}

FACE_NAMESPACE_END
