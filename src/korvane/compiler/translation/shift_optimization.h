#ifndef KORVANE_COMPILER_TRANSLATION_SHIFT_OPTIMIZATION_H_
#define KORVANE_COMPILER_TRANSLATION_SHIFT_OPTIMIZATION_H_

#include "korvane/compiler/representation/operand.h"
#include "korvane/compiler/translation/base_translation.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Makes shifts between lanes shorter. What all readers of a loaded sheet shift
// it by, the transfer can do; and a shift can begin with the result of an
// earlier one that went part of its way:
//
//   shift s1 <- s0, 1, 0;        shift s1 <- s0, 1, 0;
//   shift s2 <- s0, 2, 0;    →   shift s2 <- s1, 1, 0;
class ShiftOptimization final : public BaseTranslation {
 public:
  ShiftOptimization(
      Program* program,
      const common::hardware::StencilProcessorDescription& processor)
      : BaseTranslation(program), processor_(processor) {}
  void Translate() override;

 private:
  void FoldIntoLoad(const Instruction& stall) const;

  const common::hardware::StencilProcessorDescription processor_;
};

// Only the second step, for the shifts of one value. Numbers the program.
void ChainShifts(const common::hardware::StencilProcessorDescription& processor,
                 const Operand* value);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_SHIFT_OPTIMIZATION_H_
