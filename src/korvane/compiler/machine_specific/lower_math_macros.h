#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_MATH_MACROS_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_MATH_MACROS_H_

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Replaces arithmetic that no processor, or not this one, has instructions for:
// absd, sums and differences with ".sat", predicates that numbers give by their
// bits, and where needed avg of signed numbers, abs and absadd.
class LowerMathMacros final : public FallibleTranslation {
 public:
  struct Options {
    bool has_absadd = false;  // In place of abs.
    // Newer processors average signed numbers, and saturate by a flag.
    bool has_extended_isa = false;
  };
  LowerMathMacros(Program* program, const Options& options)
      : FallibleTranslation(program), options_(options) {}

  // An error if the program saturates anything but sums and differences.
  util::Status TryTranslate() override;

 private:
  void LowerSaturation(Instruction* instruction);

  const Options options_;
  util::Status status_ = util::OkStatus();
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_MATH_MACROS_H_
