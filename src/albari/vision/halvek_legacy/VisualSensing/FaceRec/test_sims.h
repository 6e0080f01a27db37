#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_TEST_SIMS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_TEST_SIMS_H_

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/test_util.h"

FACE_NAMESPACE_BEGIN

struct TestSim {
  int32 index1, index2;
  float sim;  // Between 0 and 1.
};

// Cues that are as similar as told; all other pairs have nothing in common.
// Files can hold them.
ebs_ObjectArr makeCues(int32 countA, const std::vector<TestSim>& simsA);

// Four pictures of each person, one behind the other. The similarities are
// above 0.7 if it is the same person, and below if not.
ebs_ObjectArr makePersons(int32 personsA);

// Two siblings in turn: twice side by side, then twice alone. Their
// similarities are 0.9 for one of them in two pictures, or 0.95 if alone in
// both, and 0.6 for both of them.
ebs_ObjectArr makeSiblings();
int32 siblingsPicture(int32 indexA);  // Counted from 1.

ebs_IntArr intArr(std::initializer_list<int32> elementsA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_TEST_SIMS_H_
