#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CUESEARCHER_BESTCUES_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CUESEARCHER_BESTCUES_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"

FACE_NAMESPACE_BEGIN

// The most similar of all cues that are offered, the best one first. Of equals,
// those that came first stay ahead.
class vcs_BestCues {
 public:
  // Both arrays get that size, and are what the list consists of. Places
  // without a cue have the index -1.
  vcs_BestCues(int32 sizeA, ebs_IntArr& idxArrA, ebs_FloatArr& simArrA);

  void offer(int32 indexA, float simA);
  // How many there are. Drops the places without a cue.
  int32 finish();

 private:
  ebs_IntArr& idxArrE;
  ebs_FloatArr& simArrE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CUESEARCHER_BESTCUES_H_
