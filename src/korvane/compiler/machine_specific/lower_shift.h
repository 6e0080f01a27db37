#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_SHIFT_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_SHIFT_H_

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// A shift reads what another lane has, however far away that is. Lanes only see
// a few neighbours, along one axis at a time:
//
//   shift t1 <- t0, 0, -9;    ->    rdnxyi t2 <- t0, <4 up>;
//                                   rdnxyi t3 <- t2, <4 up>;
//                                   rdnxyi t1 <- t3, <1 up>;
class LowerShift final : public BaseTranslation {
 public:
  LowerShift(Program* program,
             const common::hardware::StencilProcessorDescription& processor)
      : BaseTranslation(program), processor_(processor) {}

  void Translate() override;

 private:
  void Lower(Instruction* shift) const;
  Operand* MoveAlong(int32_t axis, Operand* value, Instruction* shift) const;
  // For distances that are only known at run time.
  Operand* MoveBy(Operand* distance, int32_t axis, int32_t ring, Operand* value,
                  Instruction* shift) const;

  const common::hardware::StencilProcessorDescription processor_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_SHIFT_H_
