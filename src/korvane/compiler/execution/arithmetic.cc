/*
 * Carries out arithmetic instructions on 64-bit integers. Four of the Execute functions differ in
 * how operands lie in registers: one number in each, two halves in one, or one number in two. They
 * read and convert the inputs, pass them as Arguments to Compute, a switch over the opcode that
 * they share, and then cut the result to size and write it. The plain and the wide function may
 * also write a carry or an overflow, which they find in the bits above the result. Dsel, pack and
 * unpack just move bits and do without Compute.
 */
#include "korvane/compiler/execution/arithmetic.h"

#include <algorithm>
#include <array>

#include "korvane/base/integer_math.h"
#include "korvane/base/stencil_arithmetic.h"
#include "korvane/base/wrapping_math.h"
#include "korvane/compiler/execution/floating_point.h"

namespace korvane {
namespace {

using base::ExtendBits;
using base::LowBits;
using base::ShiftLeft;
using base::ShiftRight;
using base::WrappingAdd;
using base::WrappingMultiply;
using base::WrappingNegate;
using base::WrappingSubtract;

// What an instruction computes with. Of two halves in a register, or of a value
// in two registers, these are the converted numbers.
struct Arguments {
  // Not always the width of the execution: half of it for packed operands, and twice as much for
  // numbers in two registers. Sign tests, shifts and limits in Compute go by this one.
  int32_t width;  // Of a and b.
  int64_t a;
  int64_t b;
  int64_t c;
  // 0 or 1, with an inversion already undone by ReadCarry. Additions add it, subtractions take it
  // off.
  int64_t carry = 0;
};

// Further inputs are ignored by ReadDataInputs.
constexpr int kMaxInputs = 6;
using Values = std::array<int64_t, kMaxInputs>;

// Missing ones are 0.
Values ReadDataInputs(const Execution& execution) {
  Values values = {};
  const std::vector<Operand*>& inputs = execution.instruction.Inputs();
  const size_t count = std::min(inputs.size(), values.size());
  for (size_t i = 0; i < count; ++i) {
    // An operand that holds no data leaves a 0 in its place. Those after it do not move up, so an
    // index means the same here as in the instruction.
    if (inputs[i]->IsData()) values[i] = inputs[i]->Read(execution.context);
  }
  return values;
}

// Reads the low bits as a number, with the sign that the instruction asks for: 0xFF with a width
// of 8 is -1 if signed, and 255 if not.
int64_t Extend(const Execution& execution, int64_t value, int32_t width) {
  return ExtendBits(value, width, execution.instruction.is_signed());
}

// --- Carry and overflow

Operand* LastDataOperand(const std::vector<Operand*>& operands) {
  const auto last =
      std::find_if(operands.rbegin(), operands.rend(),
                   [](const Operand* operand) { return operand->IsData(); });
  return last == operands.rend() ? nullptr : *last;
}

bool InvertsCarry(const Execution& execution) {
  return (execution.instruction.Meta() & META_INVERTED_CARRY) != 0;
}

// The carry is the last data input, provided that this is a predicate; otherwise it is 0. Other
// instructions may end in a predicate as well, which does no harm, because Compute uses the carry
// just for sums and differences.
int64_t ReadCarry(const Execution& execution) {
  const Operand* const carry = LastDataOperand(execution.instruction.Inputs());
  if (carry == nullptr || !carry->IsPredicate()) return 0;
  return (carry->Read(execution.context) & 1) ^ InvertsCarry(execution);
}

// Needs the result as Compute returns it. Once cut to its width, it would no longer show a carry
// or an overflow. Callers must make sure that there is a data output, as the last one is used
// without a check for null.
void WriteFlag(const Execution& execution, int64_t result, int32_t width) {
  const Instruction& instruction = execution.instruction;
  Operand* const flag = LastDataOperand(instruction.Outputs());
  if (!flag->IsPredicate()) return;
  if (!instruction.HasModifier(INSTRUCTION_MODIFIER_ov)) {
    // The carry is the bit right above the result: with 16 bits, 0xFFFF + 1 = 0x10000 sets bit 16,
    // and so does the borrow of 3 - 5 = -2. With 64 bits, there is no such bit left.
    const int64_t carry = width < 64 ? ShiftRight(result, width) & 1 : 0;
    flag->Write(execution.context, carry ^ InvertsCarry(execution));
  } else if (execution.HasLimits(width)) {
    // An overflow is a result that changes when it is cut to its width: 32767 + 1 = 32768 reads as
    // -32768 in 16 signed bits.
    flag->Write(execution.context, Extend(execution, result, width) != result);
  }
}

// --- Multiplications

// Two registers hold 32 bits of a product, before the fraction is cut off.
int64_t MultiplyAndRound(const Execution& execution, int64_t a, int64_t b) {
  const InstructionModifiers& modifiers = execution.instruction.modifiers();
  // The addend must come before the shift to have an effect. With 4 fraction bits and an addend of
  // 8, 3 * 5 gives (15 + 8) >> 4 = 1, where cutting off alone would give 0.
  const int64_t product =
      WrappingAdd(WrappingMultiply(a, b), modifiers.rounding_addend());
  return ShiftRight(
      execution.width() == 32 ? Extend(execution, product, 32) : product,
      modifiers.fraction_bits());
}

// In packed operands, each half is a number of its own.
int64_t SumOfProducts(const Execution& execution, int64_t a, int64_t b) {
  if (!execution.instruction.HasModifier(INSTRUCTION_MODIFIER_pk)) {
    return WrappingMultiply(a, b);
  }
  // With a width of 16, a = 0x0203 and b = 0x0405 give 3 * 5 + 2 * 4 = 23.
  const int32_t half = execution.width() / 2;
  return Extend(execution, a, half) * Extend(execution, b, half) +
         Extend(execution, a >> half, half) *
             Extend(execution, b >> half, half);
}

// a * b + c or a * b - c, as the accumulator does it: with a fraction, it holds
// 34 bits. Where the sum does not fit, the result shows it.
int64_t MultiplyAccumulate(const Execution& execution, bool subtracts,
                           const Arguments& args) {
  constexpr int32_t kProductBits = 33;
  constexpr int32_t kAccumulatorBits = 34;
  constexpr int64_t kOverflowMark = int64_t{1} << 62;

  const InstructionModifiers& modifiers = execution.instruction.modifiers();
  const bool is_signed = modifiers.is_signed();
  const int32_t fraction = modifiers.fraction_bits();
  const int64_t addend = subtracts ? WrappingNegate(args.c) : args.c;
  const int64_t product = SumOfProducts(execution, args.a, args.b);
  // Without a fraction, the limits of the accumulator play no part, and the sum wraps at 64 bits
  // alone.
  if (fraction == 0) return WrappingAdd(product, addend);

  const int64_t rounding = modifiers.rounding_addend();
  // The sum as it would be if the accumulator had room for everything. It serves to find out below
  // whether the narrow sum has lost something.
  const int64_t exact = WrappingAdd(
      (ExtendBits(product, kProductBits, is_signed) + rounding) >> fraction,
      addend);

  // Here subtracting c is adding its complement and 1.
  const int64_t term = subtracts ? ~args.c : args.c;
  // Lines c up with the product, whose fraction is still there. With 4 fraction bits, a product of
  // 40 and c = 3 give 40 + 48 = 88, and 88 >> 4 = 5, the same as (40 >> 4) + 3.
  const int64_t shifted = ShiftLeft(term, fraction);
  const int64_t shifted_bits = ExtendBits(shifted, kProductBits, true);
  // The 1 that completes the complement has to be shifted like c. For c = 3 and 4 fraction bits,
  // -4 * 16 + 16 = -48, which is -3 * 16.
  const int64_t sum = ExtendBits(
      WrappingAdd(WrappingAdd(product, shifted_bits),
                  rounding + (subtracts ? ShiftLeft(1, fraction) : 0)),
      kAccumulatorBits, true);
  // What is left of the accumulator after the fraction is gone: 30 bits for a fraction of 4.
  const int32_t result_bits = kAccumulatorBits - fraction;
  const bool saturates = modifiers.Has(INSTRUCTION_MODIFIER_sat);
  const int64_t result =
      saturates ? Saturate(sum >> fraction, result_bits, is_signed)
                : ExtendBits(sum >> fraction, result_bits, is_signed);
  // Both tests are needed. The first finds an addend that lost bits when it was shifted, the
  // second a sum that left the range of the accumulator or of the result.
  if (shifted_bits == shifted && exact == result) return exact;
  // Flipping a bit far above the result leaves its low bits as they are, but makes it a number
  // that does not fit. That is what WriteFlag looks for when it is asked for an overflow.
  if (!saturates) return result ^ kOverflowMark;
  // The sign of the addend chooses the limit, not that of the product. When c is subtracted, term
  // is its complement, so a c of 0 or more leads to the lower limit.
  return Saturate(term < 0 ? INT64_MIN : INT64_MAX, 32, is_signed);
}

int64_t MultiplyAccumulateForIsa(const Execution& execution, bool subtracts,
                                 const Arguments& args) {
  const int64_t result = MultiplyAccumulate(execution, subtracts, args);
  const bool keeps_low_half =
      execution.instruction.modifiers().fraction_bits() != 0 &&
      !execution.features().keeps_wide_products;
  // This also removes the sign and the overflow mark above the low 16 bits.
  return keeps_low_half ? LowBits(result, 16) : result;
}

// --- Divisions

// Leaves a remainder that is not negative.
int64_t Divide(int64_t a, int64_t b) {
  // INT64_MIN / -1 and INT64_MIN % -1 are undefined in C++, so this case must not reach them. A
  // divisor of 0 has to be ruled out by the caller.
  if (b == -1) return WrappingNegate(a);
  const int64_t remainder = a % b;
  // C++ rounds toward 0 and can leave a negative remainder. For -7 / 2 it has -3 and -1, which
  // becomes -4 with a remainder of 1; for -7 / -2 it has 3 and -1, which becomes 4, again with 1.
  return a / b - (remainder < 0 ? (b > 0 ? 1 : -1) : 0);
}

int64_t Remainder(int64_t a, int64_t b) {
  // Built on Divide, so that quotient and remainder always belong together.
  return WrappingSubtract(a, WrappingMultiply(Divide(a, b), b));
}

// Two steps of a division. The first argument holds the remainder above the
// quotient, the second one the divisor twice.
int64_t DivideInSteps(const Execution& execution, const Arguments& args) {
  const int32_t width = execution.width();
  const int64_t divisor = Extend(execution, args.b, width);
  if (!execution.Require(
          Extend(execution, ShiftRight(args.b, width), width) == divisor,
          "The halves of the divisor differ")) {
    return 0;
  }
  // Starts as the whole argument, with the remainder still above the quotient. Just the low bits
  // go into the result.
  uint64_t quotient = static_cast<uint64_t>(args.a);
  uint64_t remainder = static_cast<uint64_t>(ShiftRight(args.a, width));
  for (int step = 0; step < 2; ++step) {
    base::DivideIteration(&remainder, &quotient,
                          static_cast<uint64_t>(ShiftLeft(divisor, width)),
                          width);
  }
  // Puts the remainder above the quotient again, as in the first argument, so that the result can
  // be the first argument of the next two steps.
  const int64_t high =
      execution.Convert(static_cast<int64_t>(remainder), width);
  return ShiftLeft(high, width) |
         LowBits(static_cast<int64_t>(quotient), width);
}

// --- Other operations with a catch

int64_t Absolute(const Arguments& args) {
  // Reads the value as signed whatever the instruction says. With 16 bits, -32768 becomes 32768,
  // which needs one bit more than the signed range has.
  const int64_t value = ExtendBits(args.a, args.width, true);
  return value < 0 ? WrappingNegate(value) : value;
}

// The value, unless an overflow was found: then the limit that it has crossed,
// which shows in its wrapped sign.
int64_t SaturateIf(const Execution& execution, const Arguments& args) {
  if (args.a == 0) return args.b;
  if (!execution.HasLimits(args.width)) return 0;
  const bool is_signed = execution.instruction.is_signed();
  // A set sign after an overflow means that the value went over the top: with 16 bits, 32767 + 1
  // wraps to 0x8000 and becomes 32767 again, while -32769 wraps to 0x7FFF and becomes -32768.
  // Unsigned values get the upper limit in either case.
  const bool has_wrapped_up = (args.b >> (args.width - 1) & 1) != 0;
  return Saturate(is_signed && !has_wrapped_up ? INT64_MIN : INT64_MAX,
                  args.width, is_signed);
}

// The shift amount of shrw and shlw comes once for each half.
int64_t ReadWideShift(const Execution& execution, const Arguments& args) {
  const int32_t width = execution.width();
  const int64_t low = Extend(execution, args.b, width);
  // The answer of Require is not used: if the halves differ, the shift goes on with the lower one.
  execution.Require(Extend(execution, ShiftRight(args.b, width), width) == low,
                    "The halves of the shift differ");
  return low;
}

int64_t ShiftRightWithin(const Execution& execution, int64_t value,
                         int64_t bits, int32_t width) {
  // C++ leaves shifts by a negative amount or by all bits undefined. Here they give what remains
  // once every bit is gone: -1 for a negative signed value, otherwise 0. So -8 shifted by 20
  // within 16 bits is -1.
  if (bits >= 0 && bits < width) return ShiftRight(value, bits);
  return execution.instruction.is_signed() && value < 0 ? -1 : 0;
}

int64_t ShiftLeftWithin(int64_t value, int64_t bits, int32_t width) {
  return bits >= 0 && bits < width ? ShiftLeft(value, bits) : 0;
}

// Comparisons of two halves answer with all ones.
int64_t HalfTest(const Execution& execution, bool is_true, int32_t width) {
  // Extending -1 gives all ones within the half for both signs: -1 if signed, and 255 for 8
  // unsigned bits.
  return is_true ? Extend(execution, -1, width) : 0;
}

// Expects a and b extended to their width already, since comparisons, maxima and shifts use all 64
// bits. The result is not cut to the width: WriteFlag needs the bits above it, and callers convert
// it before they store it.
int64_t Compute(const Execution& execution, const Arguments& args) {
  const auto [width, a, b, c, carry] = args;
  switch (execution.opcode()) {
    case OPCODE_add:
    case OPCODE_addw:
    case OPCODE_dadd:
      return WrappingAdd(WrappingAdd(a, b), carry);
    case OPCODE_sub:
    case OPCODE_subw:
    case OPCODE_dsub:
      return WrappingSubtract(WrappingSubtract(a, b), carry);
    case OPCODE_max:
    case OPCODE_maxw:
    case OPCODE_dmax:
      return std::max(a, b);
    case OPCODE_min:
    case OPCODE_minw:
    case OPCODE_dmin:
      return std::min(a, b);
    case OPCODE_satu:
    case OPCODE_satuw:
      return SaturateIf(execution, args);
    case OPCODE_abs:
    case OPCODE_absw:
    case OPCODE_dabs:
      return Absolute(args);
    case OPCODE_absadd:
    case OPCODE_absaddw:
      return WrappingAdd(Absolute(args), b);
    case OPCODE_absd:
      // Takes the smaller number from the larger one, so the order of the operands does not
      // matter.
      return a < b ? WrappingSubtract(b, a) : WrappingSubtract(a, b);
    case OPCODE_sel:
      return a != 0 ? b : c;
    case OPCODE_clz:
    case OPCODE_clzw:
      return base::CountLeadingZeros(static_cast<uint64_t>(a), width);
    case OPCODE_popc:
      // A negative number has ones above its width, which must not count: -1 with 16 bits has 16
      // ones, not 64.
      return __builtin_popcountll(static_cast<uint64_t>(LowBits(a, width)));
    case OPCODE_seq:
    case OPCODE_seqw:
      return a == b;
    case OPCODE_sne:
    case OPCODE_snew:
      return a != b;
    case OPCODE_slt:
    case OPCODE_sltw:
      return a < b;
    case OPCODE_sle:
    case OPCODE_slew:
      return a <= b;
    case OPCODE_dseq:
      return HalfTest(execution, a == b, width);
    case OPCODE_dsne:
      return HalfTest(execution, a != b, width);
    case OPCODE_dslt:
      return HalfTest(execution, a < b, width);
    case OPCODE_dsle:
      return HalfTest(execution, a <= b, width);
    case OPCODE_pand:
      return a != 0 && b != 0;
    case OPCODE_por:
      return a != 0 || b != 0;
    case OPCODE_pnot:
      return a == 0;
    case OPCODE_pcomb:
      // For inputs of 0 and 1: 1 if a and b differ, 0 if both are 0, and c if both are 1.
      return (a ^ b) | (b & c);
    case OPCODE_and:
      return a & b;
    case OPCODE_or:
      return a | b;
    case OPCODE_xor:
      return a ^ b;
    case OPCODE_not:
      // Right for conditions, too, because ExecuteArithmeticInstruction passes them as 0 or -1,
      // and each is the complement of the other.
      return ~a;
    case OPCODE_shr:
    case OPCODE_dshr:
      return ShiftRightWithin(execution, a, b, width);
    case OPCODE_shrw:
      return ShiftRightWithin(execution, a, ReadWideShift(execution, args),
                              width);
    case OPCODE_shl:
    case OPCODE_dshl:
      return ShiftLeftWithin(a, b, width);
    case OPCODE_shlw:
      return ShiftLeftWithin(a, ReadWideShift(execution, args), width);
    case OPCODE_avg:
    case OPCODE_avgw:
    case OPCODE_davg:
      // Rounds halves up: 3 and 4 give 8 >> 1 = 4, and -3 and -4 give -6 >> 1 = -3.
      return ShiftRight(WrappingAdd(WrappingAdd(a, b), 1), 1);
    case OPCODE_mov:
    case OPCODE_movw:
    case OPCODE_copy:
    case OPCODE_set:
    case OPCODE_mmov:
      return a;
    case OPCODE_nop:
      return 0;
    case OPCODE_def:
    case OPCODE_undef:
    case OPCODE_declvec:
      return 0xFFFFFFFF;
    case OPCODE_mul:
      return MultiplyAndRound(execution, a, b);
    case OPCODE_mad:
    case OPCODE_dmadnn:
    case OPCODE_dmadww:
      return WrappingAdd(MultiplyAndRound(execution, a, b), c);
    case OPCODE_msub:
    case OPCODE_dmsubnn:
    case OPCODE_dmsubww:
      return WrappingSubtract(MultiplyAndRound(execution, a, b), c);
    case OPCODE_dmadnw:
      return WrappingAdd(MultiplyAndRound(execution, a, b),
                         Extend(execution, c, execution.width()));
    case OPCODE_dmsubnw:
      return WrappingSubtract(MultiplyAndRound(execution, a, b),
                              Extend(execution, c, execution.width()));
    case OPCODE_madnn:
    case OPCODE_madww:
      return MultiplyAccumulateForIsa(execution, false, args);
    case OPCODE_msubnn:
    case OPCODE_msubww:
      return MultiplyAccumulateForIsa(execution, true, args);
    case OPCODE_madnw:
    case OPCODE_msubnw:
      // Of c, just one register counts, with its own sign. What JoinHalves has put above it is
      // dropped before the sum.
      return MultiplyAccumulateForIsa(
          execution, execution.opcode() == OPCODE_msubnw,
          {width, a, b, Extend(execution, c, execution.width())});
    case OPCODE_mulhi:
      // With 16 bits, 0x1234 * 0x100 = 0x123400 leaves 0x12.
      return ShiftRight(WrappingMultiply(a, b), width);
    case OPCODE_div:
    case OPCODE_divw:
      // Require comes first, as dividing by 0 is undefined in C++. If it does not hold, the result
      // is 0.
      return execution.Require(b != 0, "Division by 0") ? Divide(a, b) : 0;
    case OPCODE_rem:
      return execution.Require(b != 0, "Division by 0") ? Remainder(a, b) : 0;
    case OPCODE_rsqrt:
      return base::ReciprocalSqrt(static_cast<uint64_t>(a), width, 2);
    case OPCODE_divit:
      return DivideInSteps(execution, args);
    default:
      return ComputeFloatingPoint(execution, a, b, c);
  }
}

// Whether an instruction for bits combines conditions. A number is one, too: it
// holds unless it is 0.
bool CombinesConditions(const Instruction& instruction) {
  switch (instruction.Opcode()) {
    case OPCODE_not:
      return instruction.Output(0)->IsPredicate();
    case OPCODE_and:
    case OPCODE_or:
    case OPCODE_xor:
      // One predicate among the inputs is enough. Bit by bit, a predicate of 1 and the number 2
      // would give 1 & 2 = 0, although both hold. Two numbers are still combined bit by bit.
      return instruction.Output(0)->IsPredicate() &&
             (instruction.Input(0)->IsPredicate() ||
              instruction.Input(1)->IsPredicate());
    default:
      return false;
  }
}

// A number in two registers. The upper one keeps its sign.
int64_t JoinHalves(const Execution& execution, int64_t low, int64_t high) {
  // The lower half must lose its sign, or its upper ones would cover the other half. With 16 bits,
  // 0xFFFF above 0xFFFE gives -65536 | 0xFFFE = -2 if signed.
  const int32_t width = execution.width();
  return ShiftLeft(Extend(execution, high, width), width) | LowBits(low, width);
}

}  // namespace

void ExecuteArithmeticInstruction(const Execution& execution) {
  const Instruction& instruction = execution.instruction;
  const int32_t width = execution.width();
  // Inputs and carry are read before anything is written, so an output may be the register of an
  // input.
  const Values values = ReadDataInputs(execution);
  const bool has_conditions = CombinesConditions(instruction);
  const auto argument = [&](int index) -> int64_t {
    const int64_t value = instruction.ConvertInput(values[index], width);
    // Turns whatever is not 0 into all ones, so that the bit operations in Compute answer for
    // conditions as a whole.
    return has_conditions && value != 0 ? -1 : value;
  };
  const int64_t result = Compute(
      execution,
      {width, argument(0), argument(1), argument(2), ReadCarry(execution)});
  if (instruction.Outputs().empty()) return;
  if (instruction.Output(0)->IsData()) execution.Write(0, result);
  // The flag is made from the result of Compute, not from what was written to the first output.
  if (instruction.GetNumDataOutputs() > 1) WriteFlag(execution, result, width);
}

void ExecuteVectorArithmeticInstruction(const Execution& execution) {
  const Instruction& instruction = execution.instruction;
  const int32_t half = execution.width() / 2;
  const Values values = ReadDataInputs(execution);
  const auto compute_half = [&](int32_t shift) {
    const auto argument = [&](int index) {
      // Shifts the wanted half down and converts it alone, so the upper half has a sign of its own
      // and the lower one does not see the upper.
      return instruction.ConvertInput(values[index] >> shift, half);
    };
    const int64_t result =
        Compute(execution, {half, argument(0), argument(1), argument(2)});
    // Cut to its bits, a negative lower half cannot spill into the upper one: with halves of 8
    // bits, -1 becomes 0xFF, and a 0x12 above it makes 0x12FF.
    return LowBits(execution.Convert(result, half), half);
  };
  const int64_t low = compute_half(0);
  const int64_t high = compute_half(half);
  if (!instruction.Outputs().empty()) {
    execution.WriteRaw(0, ShiftLeft(high, half) | low);
  }
}

void ExecuteWideArithmeticInstruction(const Execution& execution) {
  const Instruction& instruction = execution.instruction;
  const int32_t width = execution.width();
  const Values values = ReadDataInputs(execution);
  Arguments args = {2 * width, 0, 0, 0, ReadCarry(execution)};
  if ((instruction.Meta() & META_MULTIPLY) != 0) {
    // Factors take one register each, and the addend the two after them, its lower half first.
    args.a = instruction.ConvertInput(values[0], width);
    args.b = instruction.ConvertInput(values[1], width);
    args.c = JoinHalves(execution, values[2], values[3]);
  } else {
    // Here the lower halves of both numbers come first, then the upper halves, so a number is made
    // of inputs 0 and 2 or of 1 and 3.
    args.a = JoinHalves(execution, values[0], values[2]);
    args.b = JoinHalves(execution, values[1], values[3]);
  }
  const int64_t raw_result = Compute(execution, args);
  const int64_t result = execution.Convert(raw_result, 2 * width);

  const int outputs = instruction.GetNumDataOutputs();
  if (outputs == 0) return;
  if (outputs == 1) {
    // A single output has room for the lower half alone, which gets the sign of its own top bit.
    execution.WriteRaw(0, Extend(execution, result, width));
    return;
  }
  execution.WriteRaw(0, LowBits(result, width));
  // The second output is the upper half or, if it is a predicate, whether the whole result differs
  // from 0.
  execution.WriteRaw(1,
                     instruction.Output(1)->IsPredicate()
                         ? result != 0
                         : Extend(execution, ShiftRight(result, width), width));
  // Tests the result from before the conversion, against the width of both registers together.
  if (outputs > 2) WriteFlag(execution, raw_result, 2 * width);
}

void ExecuteWideVectorArithmeticInstruction(const Execution& execution) {
  const Instruction& instruction = execution.instruction;
  const int32_t width = execution.width();
  const int32_t half = width / 2;
  const Values values = ReadDataInputs(execution);
  // The addends are two halves of a register, or two registers.
  const bool has_packed_addends = instruction.GetNumDataInputs() == 3;
  const int64_t addends[] = {
      has_packed_addends ? instruction.ConvertInput(values[2], half)
                         : instruction.ConvertInput(values[2], width),
      has_packed_addends ? instruction.ConvertInput(values[2] >> half, half)
                         : instruction.ConvertInput(values[3], width)};
  int64_t results[2];
  for (int i = 0; i < 2; ++i) {
    // Each pair of halves is multiplied with its own addend, and i = 1 takes the upper ones.
    // Unlike in the packed form, each result gets a register for itself, since a product can need
    // twice the bits of a half.
    results[i] = Compute(
        execution,
        {half, instruction.ConvertInput(values[0] >> i * half, half),
         instruction.ConvertInput(values[1] >> i * half, half), addends[i]});
  }
  execution.Write(0, results[0]);
  execution.Write(1, results[1]);
}

// Each half is chosen by its own condition: input 0 decides about the lower, input 1 about the
// upper one. With conditions 1 and 0, 0xAABB and 0xCCDD give 0xCCBB for a width of 16.
void ExecuteDsel(const Execution& execution) {
  const int32_t half = execution.width() / 2;
  const int64_t low = execution.ReadRaw(execution.ReadRaw(0) != 0 ? 2 : 3);
  const int64_t high = execution.ReadRaw(execution.ReadRaw(1) != 0 ? 2 : 3);
  execution.WriteRaw(
      0, ShiftLeft(LowBits(high >> half, half), half) | LowBits(low, half));
}

// Input 0 becomes the lower half and input 1 the upper one, and their higher bits are dropped:
// 0x34 and 0x12 give 0x1234 for a width of 16.
void ExecutePack(const Execution& execution) {
  const int32_t half = execution.width() / 2;
  execution.Write(0, ShiftLeft(LowBits(execution.ReadRaw(1), half), half) |
                         LowBits(execution.ReadRaw(0), half));
}

// Splits a value at the full width, not at half of it as pack does: with 16 bits, 0x12345678 gives
// 0x5678 and then 0x1234. It is read once at the start, so the first write cannot disturb the
// second.
void ExecuteUnpack(const Execution& execution) {
  const int64_t value = execution.ReadRaw(0);
  execution.WriteRaw(0, LowBits(value, execution.width()));
  execution.Write(1, ShiftRight(value, execution.width()));
}

}  // namespace korvane
