#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_TEST_SIMS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_TEST_SIMS_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Relator.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/test_util.h"

FACE_NAMESPACE_BEGIN

struct TestSim {
  int32 index1, index2;
  float sim;  // Between 0 and 1.
};

// Cues that are as similar as told; all other pairs have nothing in common.
// Files can hold them.
ebs_ObjectArr makeCues(int32 countA, const std::vector<TestSim>& simsA);

// Counts the pairs of cues that it compares.
struct CountingRelator : evc_Relator {
  float sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const override {
    ++calls;
    return evc_Relator::sim(cue1A, cue2A);
  }
  using evc_Relator::sim;

  mutable int32 calls = 0;
};

// Four pictures of each person, one behind the other. The similarities are
// above 0.7 if it is the same person, and below if not.
ebs_ObjectArr makePersons(int32 personsA);

ebs_IntArr intArr(std::initializer_list<int32> elementsA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_TEST_SIMS_H_
