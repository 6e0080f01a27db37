#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_SANITIZE_INPUT_OPERANDS_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_SANITIZE_INPUT_OPERANDS_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Gives symbols of 32 bits a register of their own where only registers can be
// split into halves: as the condition of a sel, and as what an output stores.
class SanitizeInputOperands final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_SANITIZE_INPUT_OPERANDS_H_
