#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_MATH_MACROS_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_MATH_MACROS_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Replaces arithmetic that no processor, or not this one, has instructions for:
// absd, sums and differences with ".sat", and where needed avg of signed
// numbers and abs.
class LowerMathMacros final : public BaseTranslation {
 public:
  struct Options {
    bool has_absadd = false;  // In place of abs.
    // Newer processors average signed numbers, and saturate by a flag.
    bool has_extended_isa = false;
  };
  LowerMathMacros(Program* program, const Options& options)
      : BaseTranslation(program), options_(options) {}

  void Translate() override;

 private:
  void LowerSaturation(Instruction* instruction) const;

  const Options options_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_MATH_MACROS_H_
