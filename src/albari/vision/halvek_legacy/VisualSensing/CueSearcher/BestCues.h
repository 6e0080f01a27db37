#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CUESEARCHER_BESTCUES_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CUESEARCHER_BESTCUES_H_

#include <limits>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"

FACE_NAMESPACE_BEGIN

// The most similar of all cues that are offered, the best one first. Of equals,
// those that came first stay ahead.
class vcs_BestCues {
 public:
  explicit vcs_BestCues(int32 sizeA);

  void offer(int32 indexA, float simA);
  // Returns how many there are, at most that size.
  int32 finish(ebs_IntArr& idxArrA, ebs_FloatArr& simArrA);

 private:
  struct Cue {
    int32 index;
    float sim;
    int64 turn;  // When it was offered.
  };

  static bool isBetter(const Cue& aA, const Cue& bA);

  const size_t sizeE;
  int64 turnE = 0;
  std::vector<Cue> cuesE;  // The best ones, and some more.
  float limitE = std::numeric_limits<float>::lowest();  // Others are no better.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CUESEARCHER_BESTCUES_H_
