#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_RANDOM_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_RANDOM_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Namespace.h"

FACE_NAMESPACE_BEGIN

// The same "random" numbers on every machine; trained models were made with
// them. Each number is the state for the next one:
//
//   for (float& element : arr) element = state = ebs_random(state);

// From 1 to 2147483646.
uint32 ebs_nextRandom(uint32 stateA);
// Between 0 and 1.
double ebs_random(double stateA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_RANDOM_H_
