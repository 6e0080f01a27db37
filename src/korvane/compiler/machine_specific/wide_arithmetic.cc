/*
 * Computes 32-bit results with instructions for 16-bit halves. EmulateWideArithmetic() first turns
 * down modifiers it can't keep, then uses a single wide instruction if the opcode has one, and
 * otherwise lets Emulation emit a sequence in place of the given instruction. Values travel as an
 * OperandPair: two halves, flags that tell whether the high half is just the extension of the low
 * one, and the constant if it is known. These flags and constants decide which of the shorter
 * sequences can be used. An empty pair as the result means that nothing was emitted.
 */
#include "korvane/compiler/machine_specific/wide_arithmetic.h"

#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {
namespace {

constexpr int kHalf = 16;  // In bits.

// The opcode that does the same with two halves for each operand, or NONE.
Opcode WideCounterpart(Opcode opcode) {
  switch (opcode) {
    case OPCODE_add:
      return OPCODE_addw;
    case OPCODE_sub:
      return OPCODE_subw;
    case OPCODE_avg:
      return OPCODE_avgw;
    case OPCODE_div:
      return OPCODE_divw;
    case OPCODE_slt:
      return OPCODE_sltw;
    case OPCODE_sle:
      return OPCODE_slew;
    case OPCODE_seq:
      return OPCODE_seqw;
    case OPCODE_sne:
      return OPCODE_snew;
    case OPCODE_max:
      return OPCODE_maxw;
    case OPCODE_min:
      return OPCODE_minw;
    case OPCODE_abs:
      return OPCODE_absw;
    case OPCODE_absadd:
      return OPCODE_absaddw;
    default:
      return OPCODE_NONE;
  }
}

// Carries over nothing but the sign. Fraction and rounding of the original are left to
// MultiplyAdd().
InstructionModifiers ModifiersFor(bool is_signed) {
  return is_signed ? InstructionModifiers::Signed16()
                   : InstructionModifiers::Unsigned16();
}

// The sequences for one instruction.
class Emulation {
 public:
  // The three emitters differ only in the sign of what they emit. Steps on low halves and on
  // distances have a fixed one, whatever the instruction has.
  explicit Emulation(Instruction* instruction)
      : instruction_(*instruction),
        is_signed_(instruction->is_signed()),
        emit_(instruction, ModifiersFor(is_signed_)),
        u16_(instruction, InstructionModifiers::Unsigned16()),
        s16_(instruction, InstructionModifiers::Signed16()) {}

  // Maybe only one half is read.
  OperandPair Number(int64_t value) const {
    const OperandPair number = OperandPair::Constant(value);
    instruction_.program()->Keep(number.lo);
    instruction_.program()->Keep(number.hi);
    return number;
  }
  // For opcodes that have a wide counterpart.
  OperandPair Wide(Opcode opcode, const OperandPair& a,
                   const OperandPair& b) const {
    // The order is both low halves, then both high ones. A half that is missing, as b is for an
    // opcode with one input, becomes a null operand.
    return ResultOf(
        emit_.Emit(opcode, {a.lo, OrNull(b.lo), OrNull(a.hi), OrNull(b.hi)}));
  }

  // By how much to shift. What needs a high half is too much.
  Operand* Distance(const OperandPair& b) const {
    if (b.extends_signed || b.extends_unsigned) return b.lo;
    // For 0x10004 the high half is 1, so the distance becomes 32, which clears both halves, and
    // not 4.
    return u16_(OPCODE_sel, {u16_(OPCODE_seq, {b.hi, 0}), b.lo, 2 * kHalf});
  }
  OperandPair ShiftLeft(const OperandPair& a, const OperandPair& b,
                        bool has_wide_shifts) const;
  OperandPair ShiftRight(const OperandPair& a, const OperandPair& b,
                         bool has_wide_shifts) const;
  OperandPair MultiplyAdd(const WideOperands& operands, bool subtracts) const;
  OperandPair Remainder(const OperandPair& a, const OperandPair& b) const;
  OperandPair CountLeadingZeros(const OperandPair& a) const;
  OperandPair CountOnes(const OperandPair& a) const;

 private:
  static Operand* OrNull(Operand* half) {
    return half != nullptr ? half : CreateNull();
  }
  // Comparisons have only one.
  static OperandPair ResultOf(const Instruction* wide) {
    OperandPair result;
    result.lo = wide->Output(0);
    if (!result.lo->IsPredicate()) result.hi = wide->Output(1);
    return result;
  }
  // For counts, which are 32 at most: the top bit of the low half is 0, so both kinds of extension
  // give the high half 0.
  static OperandPair Small(Operand* lo) {
    OperandPair result;
    result.lo = lo;
    result.hi = CreateConstantOperand(OPERAND_CONSTANT_Zero);
    result.extends_signed = result.extends_unsigned = true;
    return result;
  }
  // Claims nothing about how the halves relate, so users of the pair have to take the high one
  // into account.
  static OperandPair Pair(Operand* lo, Operand* hi) {
    OperandPair result;
    result.lo = lo;
    result.hi = hi;
    return result;
  }

  // a * b + c or a * b - c, without fraction.
  OperandPair Product(Opcode opcode, const WideOperands& operands) const;

  const Instruction& instruction_;
  const bool is_signed_;
  const Emitter emit_;  // Signed if the instruction is.
  const Emitter u16_;
  const Emitter s16_;
};

OperandPair Emulation::ShiftLeft(const OperandPair& a, const OperandPair& b,
                                 bool has_wide_shifts) const {
  if (b.constant.has_value()) {
    // A negative distance turns into a huge one and counts as too far.
    const auto bits = static_cast<uint32_t>(*b.constant);
    if (bits == 0) return a;
    if (bits >= 2 * kHalf) return Number(0);
    if (bits == kHalf) return Pair(CreateNumber(0), a.lo);
    if (bits > kHalf) {
      // The low half crosses over: for 20 it moves up by 4 within the high one.
      return Pair(CreateNumber(0), emit_(OPCODE_shl, {a.lo, bits - kHalf}));
    }
    // Signed factors go up to 2^14.
    if (!has_wide_shifts && a.FitsLow(is_signed_) &&
        bits < (is_signed_ ? kHalf - 1 : kHalf)) {
      // Multiplying by a power of two yields both halves at once: 3 shifted by 15 is 3 * 32768 =
      // 0x18000, so 0x8000 and 1.
      return ResultOf(emit_.Emit(OPCODE_madnw, {a.lo, 1 << bits, 0}));
    }
  }
  Operand* const bits = Distance(b);
  if (has_wide_shifts) {
    return ResultOf(emit_.Emit(OPCODE_shlw, {a.lo, bits, a.hi, bits}));
  }
  // For 0x12345678 and 4 the low half becomes 0x6780, the carried bits are 0x5678 >> 12 = 5, and
  // the high half is 0x2340 | 5 = 0x2345. Variable distances may be 0 or above 15, so the sequence
  // needs shifts by 16 or more to push out all bits.
  Operand* const lo = emit_(OPCODE_shl, {a.lo, bits});
  // What the low half shifts out, unless it crosses the whole high one.
  Operand* const carried =
      u16_(OPCODE_shr, {a.lo, s16_(OPCODE_sub, {kHalf, bits})});
  Operand* const near =
      emit_(OPCODE_or, {emit_(OPCODE_shl, {a.hi, bits}), carried});
  // Constants from 16 on have returned above, so there is nothing to choose.
  if (b.constant.has_value()) return Pair(lo, near);
  // For distances from 16 on, the high half comes from the low one alone, moved by what exceeds
  // 16.
  Operand* const far =
      emit_(OPCODE_shl, {a.lo, s16_(OPCODE_sub, {bits, kHalf})});
  return Pair(lo,
              emit_(OPCODE_sel, {u16_(OPCODE_sle, {kHalf, bits}), far, near}));
}

OperandPair Emulation::ShiftRight(const OperandPair& a, const OperandPair& b,
                                  bool has_wide_shifts) const {
  if (b.constant.has_value()) {
    auto bits = static_cast<uint32_t>(*b.constant);
    if (bits == 0) return a;
    if (bits >= 2 * kHalf) {
      if (!is_signed_) return Number(0);
      // Shifting a signed number by 31 already leaves nothing but copies of its sign, so any
      // larger distance gives the same.
      bits = 2 * kHalf - 1;
    }
    if (bits >= kHalf) {
      // For 0x80001234, signed, and 20 the low half is 0x8000 >> 4 = 0xF800 and the high one is
      // filled with the sign, 0xFFFF.
      return Pair(
          bits == kHalf ? a.hi : emit_(OPCODE_shr, {a.hi, bits - kHalf}),
          is_signed_ ? emit_(OPCODE_shr, {a.hi, kHalf - 1}) : CreateNumber(0));
    }
  }
  Operand* const bits = Distance(b);
  if (has_wide_shifts) {
    return ResultOf(emit_.Emit(OPCODE_shrw, {a.lo, bits, a.hi, bits}));
  }
  Operand* const hi = emit_(OPCODE_shr, {a.hi, bits});
  Operand* const carried =
      emit_(OPCODE_shl, {a.hi, s16_(OPCODE_sub, {kHalf, bits})});
  // The low half is shifted as unsigned even for signed numbers; copies of its top bit would
  // overwrite the carried ones. For 0x12345678 and 4 this gives 0x0567 | 0x4000 = 0x4567, and the
  // high half is 0x0123.
  Operand* const near =
      emit_(OPCODE_or, {u16_(OPCODE_shr, {a.lo, bits}), carried});
  if (b.constant.has_value()) return Pair(near, hi);
  // From 16 on, only the high half still reaches the low one, with the sign behind it if there is
  // one.
  Operand* const far =
      emit_(OPCODE_shr, {a.hi, s16_(OPCODE_sub, {bits, kHalf})});
  return Pair(emit_(OPCODE_sel, {u16_(OPCODE_sle, {kHalf, bits}), far, near}),
              hi);
}

OperandPair Emulation::Product(Opcode opcode,
                               const WideOperands& operands) const {
  const auto& [a, b, c] = operands;
  if (a.FitsLow(is_signed_) && b.FitsLow(is_signed_)) {
    // If both factors fit into their low halves, one instruction gives the whole product, with the
    // sign of the original.
    return ResultOf(emit_.Emit(opcode, {a.lo, b.lo, c.lo, c.hi}));
  }
  // The product of the high halves lies above the result.
  const OperandPair low = ResultOf(u16_.Emit(opcode, {a.lo, b.lo, c.lo, c.hi}));
  // Only the low 16 bits of the mixed products count, so their sign doesn't matter. For 0x10002 *
  // 3 the low part is 6, the middle 1 * 3 + 0 = 3, and the result 0x30006.
  Operand* const middle = u16_(OPCODE_madnw, {a.hi, b.lo, low.hi});
  return Pair(low.lo, u16_(OPCODE_madnw, {a.lo, b.hi, middle}));
}

OperandPair Emulation::MultiplyAdd(const WideOperands& operands,
                                   bool subtracts) const {
  const auto& [a, b, c] = operands;
  const Opcode opcode = subtracts ? OPCODE_msubww : OPCODE_madww;
  const InstructionModifiers& modifiers = instruction_.modifiers();
  const int32_t fraction = modifiers.fraction_bits();
  // Without a fraction, c can go into the same instruction as the product. Otherwise it has to
  // wait, because the product is shifted and c is not.
  if (fraction == 0) return Product(opcode, operands);

  OperandPair product;
  if (fraction == kHalf && modifiers.rounding_addend() == 0 &&
      a.FitsLow(is_signed_) && b.FitsLow(is_signed_)) {
    // The high half of the product is already the product shifted by 16, so no shift of the pair
    // is needed.
    product.lo = Product(OPCODE_madww, {a, b, Number(0)}).hi;
    product.hi = is_signed_ ? emit_(OPCODE_shr, {product.lo, kHalf - 1})
                            : CreateNumber(0);
    product.extends_signed = is_signed_;
    product.extends_unsigned = !is_signed_;
  } else {
    // The addend goes in before the shift: with 4 fraction bits and an addend of 8, 5 * 5 gives
    // (25 + 8) >> 4 = 2.
    product = ShiftRight(
        Product(OPCODE_madww, {a, b, Number(modifiers.rounding_addend())}),
        Number(fraction), /*has_wide_shifts=*/false);
  }
  // Saves the last step for a multiplication, which comes here with a constant 0 for c.
  if (c.constant == 0) return product;
  return Wide(subtracts ? OPCODE_subw : OPCODE_addw, product, c);
}

OperandPair Emulation::Remainder(const OperandPair& a,
                                 const OperandPair& b) const {
  // Takes the quotient times b away from a: for 17 and 5 that is 17 - 3 * 5 = 2.
  const OperandPair quotient = Wide(OPCODE_divw, a, b);
  const OperandPair product = Product(OPCODE_madww, {quotient, b, Number(0)});
  return Wide(OPCODE_subw, a, product);
}

OperandPair Emulation::CountLeadingZeros(const OperandPair& a) const {
  // The order of the halves is that of Wide(), with 0 in the places of b.
  return Small(emit_(OPCODE_clzw, {a.lo, 0, a.hi, 0}));
}

OperandPair Emulation::CountOnes(const OperandPair& a) const {
  // Each half has up to 16 ones, so the sum can't overflow.
  return Small(emit_(OPCODE_add,
                     {emit_(OPCODE_popc, {a.lo}), emit_(OPCODE_popc, {a.hi})}));
}

}  // namespace

OperandPair OperandPair::Constant(int64_t value) {
  const auto bits = static_cast<int32_t>(value);
  OperandPair pair;
  // 5 extends both ways, -1 only as signed, 40000 only as unsigned, and 0x12345 not at all, as its
  // high half is 1.
  pair.extends_signed = bits == static_cast<int16_t>(bits);
  pair.extends_unsigned = bits == static_cast<uint16_t>(bits);
  pair.lo = CreateNumber(pair.extends_signed ? static_cast<int16_t>(bits)
                                             : static_cast<uint16_t>(bits));
  pair.hi = CreateNumber(bits >> kHalf);
  // Holds the value as it was given, while the halves come from its low 32 bits.
  pair.constant = value;
  return pair;
}

OperandPair EmulateWideArithmetic(Instruction* instruction,
                                  const WideOperands& operands,
                                  const WideArithmeticOptions& options) {
  for (const InstructionModifier lost :
       {INSTRUCTION_MODIFIER_sat, INSTRUCTION_MODIFIER_ci,
        INSTRUCTION_MODIFIER_co, INSTRUCTION_MODIFIER_ov}) {
    // Returns before anything is emitted, so the caller still has the instruction as it was.
    if (instruction->HasModifier(lost)) return {};
  }
  const Emulation emulation(instruction);
  const auto& [a, b, c] = operands;
  const Opcode wide = WideCounterpart(instruction->Opcode());
  // Here the sign comes from the emitter and c isn't used.
  if (wide != OPCODE_NONE) return emulation.Wide(wide, a, b);
  switch (instruction->Opcode()) {
    case OPCODE_shl:
      return emulation.ShiftLeft(a, b, options.has_wide_shifts);
    case OPCODE_shr:
      return emulation.ShiftRight(a, b, options.has_wide_shifts);
    case OPCODE_mul:
      // A multiplication is a mad that adds 0; MultiplyAdd() recognizes the constant and leaves
      // the addition out.
      return emulation.MultiplyAdd({a, b, emulation.Number(0)}, false);
    case OPCODE_mad:
      return emulation.MultiplyAdd(operands, false);
    case OPCODE_msub:
      return emulation.MultiplyAdd(operands, true);
    case OPCODE_rem:
      return emulation.Remainder(a, b);
    case OPCODE_clz:
      return emulation.CountLeadingZeros(a);
    case OPCODE_popc:
      return emulation.CountOnes(a);
    default:
      return {};
  }
}

}  // namespace korvane::translation
