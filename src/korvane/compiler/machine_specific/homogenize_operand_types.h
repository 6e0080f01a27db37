#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_HOMOGENIZE_OPERAND_TYPES_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_HOMOGENIZE_OPERAND_TYPES_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Gives each instruction operands of the kind that it takes: predicates as
// conditions, numbers elsewhere, and what all lanes compute with for all lanes.
//
//   slt p0 <- t0, t1;            slt p0 <- t0, t1;
//                         ->     sel t3 <- p0, 1, 0;
//   add t2 <- p0, t1;            add t2 <- t3, t1;
//
// A scalar can still be what a sel chooses second.
class HomogenizeOperandTypes final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_HOMOGENIZE_OPERAND_TYPES_H_
