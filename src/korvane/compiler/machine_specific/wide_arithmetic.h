#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_WIDE_ARITHMETIC_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_WIDE_ARITHMETIC_H_

#include <cstdint>
#include <optional>

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/operand.h"

// How lanes of 16 bits compute with numbers of 32.
namespace korvane::translation {

// A number in two halves.
struct OperandPair {
  // One that the compiler knows.
  static OperandPair Constant(int64_t value);

  // Whether the low half says it all, for instructions that are signed or not.
  bool FitsLow(bool is_signed) const {
    return is_signed ? extends_signed : extends_unsigned;
  }

  Operand* lo = nullptr;
  Operand* hi = nullptr;
  // Whether the high half is known to repeat the sign of the low one, or to be
  // 0.
  bool extends_signed = false;
  bool extends_unsigned = false;
  std::optional<int64_t> constant;
};

// Computes what an instruction of 32 bits does, in front of it. The operands
// are its data inputs. Gives no operands if there is no way to do it.
struct WideOperands {
  OperandPair a, b, c;
};
struct WideArithmeticOptions {
  // Whether the processor can shift both halves at once.
  bool has_wide_shifts = false;
};
// Predicates are in the low half, without a high one.
OperandPair EmulateWideArithmetic(Instruction* instruction,
                                  const WideOperands& operands,
                                  const WideArithmeticOptions& options);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_WIDE_ARITHMETIC_H_
