#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_DIVISION_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_DIVISION_H_

#include <cstdint>

#include "korvane/compiler/translation/base_translation.h"

namespace korvane::translation {

// Lanes cannot divide, but find two bits of a quotient at a time, with divit.
// Constants need only a product. Replaces div and rem for 16 bits, divw for 32,
// and rsqrt. Remainders are never negative:
//
//   -7 = -4 * 2 + 1
class LowerDivision final : public BaseTranslation {
 public:
  // The processor may have absadd in place of abs.
  explicit LowerDivision(Program* program, bool has_absadd = false)
      : BaseTranslation(program), has_absadd_(has_absadd) {}

  void Translate() override;

 private:
  const bool has_absadd_;
};

// A signed value divided by a positive constant and rounded down, computed in
// front of an instruction: for passes that come later.
Operand* EmitQuotient(Instruction* before, Operand* value, int64_t divisor);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_DIVISION_H_
