#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_IMMEDIATES_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_IMMEDIATES_H_

#include <cstdint>

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// An instruction word has one field for numbers, and one register takes scalars
// to the lanes. So an instruction can have one of them, and zeros, which cost
// nothing. Memory instructions have a field of their own:
//
//   add t0 <- 3, 4;             mov t1 <- 4;
//                         ->    add t0 <- 3, t1;
//   ldpm t2 <- t0, 255, 9;      ldp t2 <- memimm(9);
class LowerImmediates final : public BaseTranslation {
 public:
  // How many lanes a group has.
  LowerImmediates(Program* program, int32_t lane_group_size)
      : BaseTranslation(program),
        all_lanes_((int64_t{1} << lane_group_size) - 1) {}

  void Translate() override;

 private:
  // Returns what stands in its place.
  Instruction* LowerMemoryAccess(Instruction* access) const;
  bool SelectsAllLanes(const Instruction& access, int mask) const;

  const int64_t all_lanes_;  // One bit for each.
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_IMMEDIATES_H_
