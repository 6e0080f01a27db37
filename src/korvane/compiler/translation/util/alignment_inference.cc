/*
 * Finds out for integer values that they are a multiple of some factor plus an offset, where
 * factor 0 means one known number. InferAlignments clears what is stored and RefineAlignments
 * builds on it; both go through the program once, in order, so an instruction sees what was stored
 * for its inputs before. The arithmetic first treats values as unlimited integers. InferAlignment
 * then weakens the result to what survives in a register of the instruction's width.
 */
#include "korvane/compiler/translation/util/alignment_inference.h"

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <iostream>
#include <limits>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/translation/util/debug_output.h"

namespace korvane::translation {
namespace {

// The factor of a product or a sum that 64 bits cannot hold says nothing.
class Factor {
 public:
  explicit Factor(int64_t value) : value_(value) {}

  Factor operator*(Factor other) const {
    Factor result(1);
    // An unknown operand makes the result unknown too, so one overflow carries through a whole
    // calculation.
    result.is_known_ =
        !__builtin_mul_overflow(value_, other.value_, &result.value_) &&
        is_known_ && other.is_known_;
    return result;
  }
  Factor operator+(Factor other) const {
    Factor result(1);
    result.is_known_ =
        !__builtin_add_overflow(value_, other.value_, &result.value_) &&
        is_known_ && other.is_known_;
    return result;
  }
  bool is_known() const {
    // The smallest number is left out, because its absolute value does not fit 64 bits.
    return is_known_ && value_ != std::numeric_limits<int64_t>::min();
  }
  int64_t value() const { return value_; }

 private:
  int64_t value_;
  bool is_known_ = true;
};

// Starts from 0, since the common divisor of 0 and n is n. If all factors are 0, the result is 0
// again and stands for a constant.
Alignment Align(std::initializer_list<Factor> factors, Factor offset) {
  int64_t divisor = 0;
  for (const Factor& factor : factors) {
    if (!factor.is_known()) return {};
    divisor = base::GreatestCommonDivisor(divisor, factor.value());
  }
  return offset.is_known() ? Alignment(divisor, offset.value()) : Alignment();
}

// A multiple of 8 plus a multiple of 12 is a multiple of 4.
Alignment Sum(const Alignment& a, const Alignment& b) {
  return Align({Factor(a.factor), Factor(b.factor)},
               Factor(a.offset) + Factor(b.offset));
}

// Multiplies out (fa * m + oa) * (fb * n + ob): each product with m or n gives a factor, and oa *
// ob is the offset. For 4 * m + 2 times the constant 3, the factors are 0, 12 and 0, which gives
// 12 * m + 6.
Alignment Product(const Alignment& a, const Alignment& b) {
  const Factor fa(a.factor), fb(b.factor), oa(a.offset), ob(b.offset);
  return Align({fa * fb, fa * ob, fb * oa}, oa * ob);
}

Alignment Negate(const Alignment& a) { return Product(a, Alignment(0, -1)); }

// Of a value that is one of the two.
Alignment Either(const Alignment& a, const Alignment& b) {
  const int64_t divisor = base::GreatestCommonDivisor(a.factor, b.factor);
  // Two constants have no common factor to fall back on, so only equal ones tell something.
  if (divisor == 0) return a == b ? a : Alignment();
  const Alignment common(divisor, a.offset);
  return common == Alignment(divisor, b.offset) ? common : Alignment();
}

Alignment ResultAlignment(const Instruction& instruction, const Alignment& a,
                          const Alignment& b) {
  switch (instruction.Opcode()) {
    case OPCODE_add:
      return Sum(a, b);
    case OPCODE_sub:
      return Sum(a, Negate(b));
    case OPCODE_mul:
      return Product(a, b);
    case OPCODE_max:
    case OPCODE_min:
      if (a.IsConstant() && b.IsConstant()) {
        // Without a sign, numbers below 0 are large.
        const auto [least, largest] = std::minmax(
            {instruction.ConvertInput(a.offset, instruction.width()),
             instruction.ConvertInput(b.offset, instruction.width())});
        return {0, instruction.Opcode() == OPCODE_max ? largest : least};
      }
      return Either(a, b);
    case OPCODE_shl:
      // 62 is the largest shift of 1 that stays positive in 64 bits. The shifted value does not
      // matter: by 3, it becomes a multiple of 8.
      if (!b.IsConstant() || b.offset < 0 || b.offset > 62) return {};
      return {int64_t{1} << b.offset, 0};
    case OPCODE_and:
      if (!b.IsConstant() || b.offset == 0) return {};
      // The lowest bit of the mask: a value masked with 12 is a multiple of 4.
      return {b.offset & -b.offset, 0};
    default:
      return {};
  }
}

// Whether an instruction may have lost upper bits of what it reads or writes.
// Bounds tell, if somebody has inferred them.
bool MayWrap(const Instruction& instruction, const InferredValues& values) {
  const Bounds type =
      Bounds::ForBitWidth(instruction.width(), instruction.is_signed());
  const Operand* const result = instruction.Output(0);
  // Bounds that fill the whole type count as a sign that the result may have wrapped.
  return (values.HasBounds(result) && values.GetBounds(result) == type) ||
         std::any_of(instruction.Inputs().begin(), instruction.Inputs().end(),
                     [&](const Operand* input) {
                       return !input->IsConstant() && values.HasBounds(input) &&
                              !values.GetBounds(input).IsWithin(type);
                     });
}

// A counter is its start plus a multiple of its step: from 3 in steps of 4, it is 4 * k + 3. Start
// and step must be constant and the loop must keep its step. The loop comes before its body, so
// the body can use this in the same pass.
void InferCounterAlignment(Program* program, const Instruction& loop) {
  if (loop.Inputs().size() <= kLoopStep || !loop.HasConstantInput(kLoopStep))
    return;
  const int64_t step = loop.ReadConstantInput(kLoopStep);
  const Operand* const start = SkipMovesBackward(loop.Input(kLoopCounter));
  const Operand* const counter = loop.Output(kLoopCounter);
  InferredValues& values = program->inferred_values();
  // An alignment that the counter already has is kept, which matters when RefineAlignments runs
  // without clearing.
  if (step < 0 || !start->IsConstant() || !KeepsItsStep(loop) ||
      values.HasAlignment(counter)) {
    return;
  }
  values.SetAlignment(counter,
                      Alignment(step, start->Read(program->ConstantContext())));
}

void InferAlignment(Program* program, const Instruction& instruction) {
  InferredValues& values = program->inferred_values();
  // Stored first, so that the lookups below find constants as factor 0 with their value.
  for (const Operand* input : instruction.Inputs()) {
    if (input->IsConstant() && input->IsData()) {
      values.SetAlignment(
          input, Alignment(0, input->Read(program->ConstantContext())));
    }
  }
  if (instruction.Opcode() == OPCODE_loop)
    return InferCounterAlignment(program, instruction);
  if (instruction.Outputs().empty() || instruction.IsFloatingPoint()) return;

  const auto input = [&](int index) {
    return values.GetAlignment(instruction.Input(index));
  };
  const int inputs = instruction.GetNumDataInputs();
  Alignment result;
  if (inputs == 3 && instruction.Opcode() == OPCODE_mad) {
    result = Sum(Product(input(0), input(1)), input(2));
  } else if (inputs == 2) {
    result = ResultAlignment(instruction, input(0), input(1));
  } else {
    // With another number of data inputs nothing is stored, and an older entry stays.
    return;
  }
  // What the register holds of a known number.
  if (result.IsConstant()) {
    // In 16 signed bits, 300 * 300 is 24464 and not 90000.
    result.offset = base::ExtendBits(result.offset, instruction.width(),
                                     instruction.is_signed());
  }
  // Cut off bits and limits leave nothing of a factor.
  if (instruction.modifiers().fraction_bits() != 0 ||
      instruction.HasModifier(INSTRUCTION_MODIFIER_sat)) {
    // A multiple of 300 that is limited to 65535 is no longer a multiple of 300.
    result = Alignment();
  }
  // They are still multiples of powers of two, up to what the register holds.
  const int64_t end = int64_t{1} << instruction.width();
  if (!result.IsConstant() &&
      (result.factor > end || MayWrap(instruction, values))) {
    // Wrapping takes away multiples of a power of two, so only that part of the factor holds: 12
    // becomes 4. In 16 bits, it is at most 65536.
    result =
        Alignment(std::min(result.factor & -result.factor, end), result.offset);
  }
  if (ShowsDebugOutput()) {
    std::cout << "Alignment for " << instruction << " : " << result << "\n";
  }
  values.SetAlignment(instruction.Output(0), result);
}

}  // namespace

void InferAlignments(Program* program) {
  program->inferred_values().ClearAlignments();
  RefineAlignments(program);
}

void RefineAlignments(Program* program) {
  CHECK(!program->is_cloned());
  for (const Instruction* instruction : program->instructions()) {
    InferAlignment(program, *instruction);
  }
}

}  // namespace korvane::translation
