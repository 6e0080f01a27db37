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
      : BaseTranslation(program), lane_group_size_(lane_group_size) {}

  void Translate() override;

 private:
  // Returns what stands in its place.
  Instruction* LowerMemoryAccess(Instruction* access) const;

  const int32_t lane_group_size_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_IMMEDIATES_H_
