#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_CREATE_BROADCAST_LANE_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_CREATE_BROADCAST_LANE_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// The math and memory lanes of an instruction word get scalars and constants
// only from the broadcast register. One more slot at the front of each word
// writes it:
//
//   add st1 <- st0, 1 | add t0 <- t1, st2 | nop;
//
// becomes
//
//   set bcast0 <- st2 | add st1 <- st0, 1 | add t0 <- t1, bcast0 | nop;
//
// The scalar lane, which comes first, has operands of its own.
class CreateBroadcastLane final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_CREATE_BROADCAST_LANE_H_
