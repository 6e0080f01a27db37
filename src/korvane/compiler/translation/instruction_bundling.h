#ifndef KORVANE_COMPILER_TRANSLATION_INSTRUCTION_BUNDLING_H_
#define KORVANE_COMPILER_TRANSLATION_INSTRUCTION_BUNDLING_H_

#include "korvane/compiler/translation/base_translation.h"

// The processor has two units for simple arithmetic. These passes make pairs
// for them; see bundled_instruction.h.
namespace korvane::translation {

// Joins an instruction with the only one that reads its result.
class InstructionFusion final : public BaseTranslation {
 public:
  using BaseTranslation::BaseTranslation;
  void Translate() override;
};

// Joins instructions that have nothing to do with each other, and moves them to
// one place for that.
class InstructionBundling final : public BaseTranslation {
 public:
  // A word has room for one immediate value and for one scalar that goes to all
  // lanes. Programs that nobody assembles may ignore that.
  InstructionBundling(Program* program, bool ignores_operand_limits)
      : BaseTranslation(program),
        ignores_operand_limits_(ignores_operand_limits) {}
  void Translate() override;

 private:
  const bool ignores_operand_limits_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_INSTRUCTION_BUNDLING_H_
