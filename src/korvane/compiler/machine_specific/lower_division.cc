/*
 * Replaces div, rem, divw and rsqrt by sequences of simpler 16-bit instructions. Translate makes a
 * DivisionEmitter for each instruction, which places code in front of it, and hands it to Lower or
 * LowerDivw to choose a way. Positive constant divisors become shifts and multiplications; other
 * divisors go through the divit steps of Divide, on which the 32-bit methods build as well. Signed
 * quotients are rounded so that the remainder isn't negative, and the ways for constants,
 * registers and 32 bits must agree in this.
 */
#include "korvane/compiler/machine_specific/lower_division.h"

#include <cstdlib>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {
namespace {

constexpr int kWidth = 16;

// A 32-bit number in two 16-bit operands.
struct Halves {
  Operand* lo;
  Operand* hi;
};

// A quotient or remainder that nobody asks for.
void Drop(Operand* result) {
  Instruction* const producer = result->producer();
  SetOutput(producer, FindOutputIndex(producer, result), CreateNull());
}

// Computes in front of one instruction.
class DivisionEmitter {
 public:
  DivisionEmitter(Instruction* instruction, bool has_absadd)
      : u16_(instruction, InstructionModifiers::Unsigned16()),
        s16_(instruction, InstructionModifiers::Signed16()),
        has_absadd_(has_absadd) {}

  struct Division {
    Operand* quotient;
    Operand* remainder;
  };

  // Of a number whose high half is less than the divisor, so that the quotient
  // fits. All are unsigned.
  Division Divide(const Halves& dividend, Operand* divisor) const {
    Division result = {dividend.lo, dividend.hi};
    // The low half starts in the quotient's place and the high half in the remainder's. Each of
    // the 8 steps settles 2 bits of the quotient, and needs both results of the step before.
    for (int bits = 0; bits < kWidth; bits += 2) {
      const Instruction* const step = u16_.Emit(
          OPCODE_divit, {result.quotient, divisor, result.remainder, divisor});
      result = {step->Output(0), step->Output(1)};
    }
    return result;
  }

  Operand* UnsignedRemainder(Operand* a, Operand* b) const {
    const Division division = Divide({a, CreateNumber(0)}, b);
    // Only the last step may lose an output; the earlier ones feed it.
    Drop(division.quotient);
    return division.remainder;
  }
  Operand* Quotient(const Halves& a, Operand* b) const {
    const Division division = Divide(a, b);
    Drop(division.remainder);
    return division.quotient;
  }

  // From the magnitudes. A remainder of a negative number counts from the next
  // multiple below it.
  Operand* SignedQuotient(Operand* a, Operand* b) const {
    const Division division =
        Divide({Absolute(a), CreateNumber(0)}, Absolute(b));
    // The shift gives -1 for a negative number, so that this adds 1 to the quotient then, and
    // nothing otherwise. For -7 / 2, the magnitudes give 3 with remainder 1; 4 is taken and
    // becomes -4, which leaves -4 * 2 + 1 = -7.
    Operand* const next =
        s16_(OPCODE_sub, {division.quotient, s16_(OPCODE_shr, {a, 15})});
    Operand* const is_multiple = s16_(OPCODE_seq, {division.remainder, 0});
    return WithSign(s16_(OPCODE_sel, {is_multiple, division.quotient, next}),
                    s16_(OPCODE_shr, {s16_(OPCODE_xor, {a, b}), 15}));
  }
  Operand* SignedRemainder(Operand* a, Operand* b) const {
    Operand* const divisor = Absolute(b);
    const Division division = Divide({Absolute(a), CreateNumber(0)}, divisor);
    Drop(division.quotient);
    // Is 0 if the number isn't negative or divides evenly, and the remainder stands. For -7 and 3,
    // the magnitudes leave 1, and the result is 3 - 1 = 2.
    Operand* const from_below =
        s16_(OPCODE_and, {s16_(OPCODE_shr, {a, 15}), division.remainder});
    return s16_(OPCODE_sel,
                {s16_(OPCODE_seq, {from_below, 0}), division.remainder,
                 s16_(OPCODE_sub, {divisor, division.remainder})});
  }

  // The divisor is positive.
  Operand* QuotientByConstant(Operand* a, int64_t b, bool is_signed) const {
    // 5 gives Log2Floor(9) = 3, and 8 gives Log2Floor(15) = 3 as well, but only 8 equals 1 << 3.
    const int bits = base::Log2Floor(2 * b - 1);  // Rounded up.
    if (b == 1 << bits) {
      // A signed shift rounds down, which is the right way for negative numbers and a positive
      // divisor.
      return (is_signed ? s16_ : u16_)(OPCODE_shr, {a, bits});
    }
    return is_signed ? SignedQuotient(a, b, bits)
                     : UnsignedQuotient(a, b, bits);
  }
  Operand* RemainderByConstant(Operand* a, int64_t b, bool is_signed) const {
    // Holds for negative numbers too: -7 & 7 is 1, as -7 = -1 * 8 + 1.
    if (base::is_power_of_two(b)) return u16_(OPCODE_and, {a, b - 1});
    return u16_(
        OPCODE_sub,
        {a, u16_(OPCODE_mul, {QuotientByConstant(a, b, is_signed), b})});
  }

  // --- 32 bits

  Halves DivideBySmall(const Halves& a, Operand* b) const {
    // Long division with two digits. The remainder of the high half is less than b, just what
    // Divide demands of the next high half. For 7 * 65536 + 5 by 3, the high half gives 2 with
    // remainder 1, and 65541 / 3 = 21847 is the low half.
    const Division high = Divide({a.hi, CreateNumber(0)}, b);
    return {Quotient({a.lo, high.remainder}, b), high.quotient};
  }
  Halves DivideWide(const Halves& a, const Halves& b) const;
  // The sign of the result is that of a and b together.
  Halves SignedDivideWide(const Halves& a, const Halves& b,
                          bool is_small) const;

  Operand* ReciprocalSqrt(Operand* value) const;

 private:
  // Multiplies by 65536 * 2^(bits - 1) / b, and cuts off what is behind the
  // point.
  Operand* UnsignedQuotient(Operand* a, int64_t b, int bits) const {
    // The factor has 17 bits; the highest one is added on its own.
    const int64_t factor = 65536 * ((1 << bits) - b) / b + 1;
    // For b = 5, bits is 3 and the factor 65536 * 3 / 5 + 1 = 39322. With a = 17, the product is
    // 10, the rest (17 - 10) / 2 = 3, and 13 >> 2 = 3.
    Operand* const product = HighProduct(u16_, a, factor);
    // a + product could need 17 bits. Half of the difference plus the product is the same sum
    // halved, and isn't more than a; the last shift is therefore one shorter.
    Operand* const rest = u16_(OPCODE_shr, {u16_(OPCODE_sub, {a, product}), 1});
    return u16_(OPCODE_shr, {u16_(OPCODE_add, {product, rest}), bits - 1});
  }
  // The complement of a negative number, divided, is the complement of the
  // result.
  Operand* SignedQuotient(Operand* a, int64_t b, int bits) const {
    Operand* const sign = s16_(OPCODE_shr, {a, 15});
    Operand* const positive = s16_(OPCODE_xor, {a, sign});
    // The factor has 16 bits, which makes it negative here.
    const int64_t factor = ((int64_t{1} << (kWidth + bits - 1)) + b) / b;
    // The negative factor is 65536 too small, which adding the number once makes up for. For -7 /
    // 5, the complement is 6 and the factor 52429, or -13107 when signed. The high product is -2,
    // the sum 4, and 4 >> 2 = 1, whose complement is -2.
    Operand* const product =
        HighProduct(s16_, positive, base::ExtendBits(factor, kWidth, true));
    Operand* const sum = s16_(OPCODE_add, {product, positive});
    return s16_(OPCODE_xor, {s16_(OPCODE_shr, {sum, bits - 1}), sign});
  }

  Operand* Absolute(Operand* value) const {
    return has_absadd_ ? s16_(OPCODE_absadd, {value, 0})
                       : s16_(OPCODE_abs, {value});
  }
  Halves Absolute(const Halves& value) const {
    if (value.lo->ConstantType() == OPERAND_CONSTANT_Constant &&
        value.hi->ConstantType() == OPERAND_CONSTANT_Constant) {
      // Constants are computed here and cost no instruction. The high half carries the sign and
      // the low one counts as unsigned: -1 and 65531 make -5.
      const int64_t number = std::abs(
          base::ExtendBits(value.hi->Index(), kWidth, true) * (1 << kWidth) +
          base::ExtendBits(value.lo->Index(), kWidth, false));
      return {CreateNumber(base::ExtendBits(number, kWidth, false)),
              CreateNumber(number >> kWidth)};
    }
    if (has_absadd_) {
      return Wide(OPCODE_absaddw, value, {CreateNumber(0), CreateNumber(0)});
    }
    Operand* const null = CreateNull();
    return ResultOf(u16_.Emit(OPCODE_absw, {value.lo, null, value.hi, null}));
  }

  // The sign is -1 or 0.
  Operand* WithSign(Operand* value, Operand* sign) const {
    // For -1, this inverts the bits and adds 1, which negates; for 0, it changes nothing.
    return s16_(OPCODE_sub, {s16_(OPCODE_xor, {value, sign}), sign});
  }

  static Operand* HighProduct(const Emitter& emit, Operand* a,
                              Emitter::Input b) {
    // Adds 0, so that output 1 is the upper half of the plain product.
    const Instruction* const product = emit.Emit(OPCODE_madnw, {a, b, 0});
    Operand* const high = product->Output(1);
    Drop(product->Output(0));
    return high;
  }

  Halves Wide(Opcode opcode, const Halves& a, const Halves& b) const {
    // Wide instructions take both low halves first, then both high halves.
    return ResultOf(u16_.Emit(opcode, {a.lo, b.lo, a.hi, b.hi}));
  }
  static Halves ResultOf(const Instruction* wide) {
    return {wide->Output(0), wide->Output(1)};
  }

  // Both write in front of the same instruction. The type decides what a shr brings in: zeros
  // here, copies of the sign with s16_.
  const Emitter u16_;
  const Emitter s16_;
  const bool has_absadd_;
};

// Estimates the quotient from the upper 16 bits of the divisor, and as many
// fewer of the dividend. It may be 1 too large.
Halves DivisionEmitter::DivideWide(const Halves& a, const Halves& b) const {
  // For b = 0x00030001, the high half 3 has 14 unused bits and 2 used ones. Both numbers are
  // shifted right by 2, which leaves 0xC000 of b.
  Operand* const unused_bits = u16_(OPCODE_clz, {b.hi});
  Operand* const used_bits = u16_(OPCODE_sub, {kWidth, unused_bits});
  const auto upper_bits = [&](const Halves& value) {
    return u16_(OPCODE_or, {u16_(OPCODE_shl, {value.hi, unused_bits}),
                            u16_(OPCODE_shr, {value.lo, used_bits})});
  };
  const Halves estimate = DivideBySmall(
      {upper_bits(a), u16_(OPCODE_shr, {a.hi, used_bits})}, upper_bits(b));

  // The product of b and the estimate, modulo 2^32. That of the two high halves would lie above
  // bit 31 and is left out.
  const Halves low_product =
      ResultOf(u16_.Emit(OPCODE_madnw, {b.lo, estimate.lo, 0}));
  Operand* const middle =
      u16_(OPCODE_madnw, {b.hi, estimate.lo, low_product.hi});
  const Halves product = {low_product.lo,
                          u16_(OPCODE_madnw, {b.lo, estimate.hi, middle})};
  // The product may also have wrapped.
  const Halves remainder = Wide(OPCODE_subw, a, product);
  // An estimate that is too large makes the product exceed a, or wrap to a small number, in which
  // case the difference is b or more. For a = 0x00090000 and b = 0x00030001, the estimate is 3 and
  // the product 0x00090003, so that 1 is taken off.
  Operand* const is_below =
      u16_(OPCODE_sltw, {a.lo, product.lo, a.hi, product.hi});
  Operand* const is_far =
      u16_(OPCODE_slew, {b.lo, remainder.lo, b.hi, remainder.hi});
  Operand* const excess =
      u16_(OPCODE_sel, {u16_(OPCODE_por, {is_below, is_far}), 1, 0});
  return Wide(OPCODE_subw, estimate, {excess, CreateNumber(0)});
}

Halves DivisionEmitter::SignedDivideWide(const Halves& a, const Halves& b,
                                         bool is_small) const {
  Halves divisor = Absolute(b);
  // Negative numbers round away from 0.
  Operand* const sign = s16_(OPCODE_shr, {a.hi, 15});
  // Adds the divisor less 1 if a is negative, and 0 otherwise. For -7 / 2, 7 + 1 = 8 gives 4, and
  // with the sign -4, as in SignedQuotient.
  const Halves rounding = Wide(OPCODE_addw,
                               {u16_(OPCODE_and, {divisor.lo, sign}),
                                u16_(OPCODE_and, {divisor.hi, sign})},
                               {sign, sign});
  const Halves dividend = Wide(OPCODE_addw, Absolute(a), rounding);
  const Halves quotient = is_small ? DivideBySmall(dividend, divisor.lo)
                                   : DivideWide(dividend, divisor);
  Operand* const result_sign =
      s16_(OPCODE_shr, {s16_(OPCODE_xor, {a.hi, b.hi}), 15});
  // Negates across both halves, where the borrow has to pass from the low one to the high one.
  return Wide(OPCODE_subw,
              {u16_(OPCODE_xor, {quotient.lo, result_sign}),
               u16_(OPCODE_xor, {quotient.hi, result_sign})},
              {result_sign, result_sign});
}

// Newton's method on the value shifted to the top of its register. All numbers
// have 15 bits behind the point.
Operand* DivisionEmitter::ReciprocalSqrt(Operand* value) const {
  constexpr int kFirstEstimate = 39322;  // 1.2
  constexpr int kThreeHalves = 49152;
  constexpr int kSqrtHalf = 23170;
  const auto multiply = [this](Operand* a, Emitter::Input b) {
    // The high product of two such numbers has 14 bits behind the point; the shift restores 15.
    return u16_(OPCODE_shl, {HighProduct(u16_, a, b), 1});
  };
  Operand* const shift = u16_(OPCODE_clz, {value});
  Operand* const normalised = u16_(OPCODE_shl, {value, shift});
  // Taken as a fraction of 65536, the normalised value v is at least 1/2 and less than 1. Shifts
  // by 2 and 3 give v / 2 and v / 4 with 15 bits behind the point, and the first estimate is 1.2 -
  // v / 4.
  Operand* const half = u16_(OPCODE_shr, {normalised, 2});
  Operand* root =
      u16_(OPCODE_sub, {kFirstEstimate, u16_(OPCODE_shr, {normalised, 3})});
  for (int i = 0; i < 2; ++i) {
    // Each round computes root * (3/2 - v / 2 * root * root), which leaves the root alone once
    // root * root * v is 1.
    Operand* const product = multiply(multiply(root, root), half);
    root = multiply(root, u16_(OPCODE_sub, {kThreeHalves, product}));
  }
  // Undoes half of the shift; an odd one leaves a factor of sqrt(1/2).
  Operand* const halvings =
      u16_(OPCODE_shr, {u16_(OPCODE_sub, {kWidth, shift}), 1});
  root = u16_(OPCODE_shr, {root, halvings});
  Operand* const is_odd = u16_(OPCODE_sne, {u16_(OPCODE_and, {shift, 1}), 0});
  root = u16_(OPCODE_sel, {is_odd, multiply(root, kSqrtHalf), root});
  // The result has 16 bits behind the point.
  return u16_(OPCODE_shl, {root, 1});
}

// Whether the high half only repeats the sign of the low one.
bool ExtendsSign(const Instruction& division, int high, int low) {
  if (division.HasConstantInput(high) && division.HasConstantInput(low)) {
    // A low half of 65531 is -5 when signed, and needs a high half of -1.
    return base::ExtendBits(division.ReadConstantInput(high), kWidth, true) ==
           base::ExtendBits(division.ReadConstantInput(low), kWidth, true) >>
               kWidth;
  }
  const Instruction* const extension = division.Input(high)->producer();
  // Not finding the extension costs only a longer sequence, as the wide division covers small
  // divisors too.
  return extension != nullptr && extension->Opcode() == OPCODE_shr &&
         extension->is_signed() && extension->Input(0) == division.Input(low) &&
         extension->IsConstantInt(1, kWidth - 1);
}

Operand* Lower(const DivisionEmitter& emit, const Instruction& division) {
  CHECK_EQ(division.width(), kWidth) << division;
  const bool is_signed = division.is_signed();
  const bool is_remainder = division.Opcode() == OPCODE_rem;
  Operand* const a = division.Input(0);
  Operand* const b = division.Input(1);
  // An operand that isn't constant reads as 0 here, which the check below tells from a real 0.
  // 65535 is positive if unsigned, but -1 if signed, and then takes the way for registers.
  const int64_t constant =
      base::ExtendBits(division.ReadConstantInputOr(1, 0), kWidth, is_signed);
  CHECK(constant != 0 || !division.HasConstantInput(1))
      << "Division by 0: " << division;
  if (constant > 0) {
    return is_remainder ? emit.RemainderByConstant(a, constant, is_signed)
                        : emit.QuotientByConstant(a, constant, is_signed);
  }
  if (is_signed) {
    return is_remainder ? emit.SignedRemainder(a, b)
                        : emit.SignedQuotient(a, b);
  }
  return is_remainder ? emit.UnsignedRemainder(a, b)
                      : emit.Quotient({a, CreateNumber(0)}, b);
}

void LowerDivw(const DivisionEmitter& emit, Instruction* division) {
  const Halves a = {division->Input(0), division->Input(2)};
  const Halves b = {division->Input(1), division->Input(3)};
  const bool is_signed = division->is_signed();
  // The magnitude of such a divisor fits in 16 bits, even that of -32768, since the division
  // itself is unsigned.
  const bool is_small = division->IsConstantInt(3, 0) ||
                        (is_signed && ExtendsSign(*division, 3, 1));
  // Who wants only one half knows that the quotient fits, or what comes of a
  // division by 0.
  const bool fits = division->GetNumDataOutputs() == 1;
  // The high half of a is then less than b, and the first of the two divisions can be left out.
  if (fits && is_small && !is_signed) {
    return ReplaceByResult(division, emit.Quotient(a, b.lo));
  }
  CHECK(!division->IsConstantInt(1, 0) || !division->IsConstantInt(3, 0))
      << "Division by 0: " << *division;
  const Halves quotient = is_signed  ? emit.SignedDivideWide(a, b, is_small)
                          : is_small ? emit.DivideBySmall(a, b.lo)
                                     : emit.DivideWide(a, b);
  // The signed and wide ways compute both halves in any case.
  if (fits) return ReplaceByResult(division, quotient.lo);
  ReplaceByResults(division, {quotient.lo, quotient.hi});
}

}  // namespace

void LowerDivision::Translate() {
  VisitInstructions([this](Instruction* i) {
    const DivisionEmitter emit(i, has_absadd_);
    switch (i->Opcode()) {
      case OPCODE_div:
      case OPCODE_rem:
        return ReplaceByResult(i, Lower(emit, *i));
      case OPCODE_divw:
        return LowerDivw(emit, i);
      case OPCODE_rsqrt:
        return ReplaceByResult(i, emit.ReciprocalSqrt(i->Input(0)));
      default:
        return;
    }
  });
}

Operand* EmitQuotient(Instruction* before, Operand* value, int64_t divisor) {
  // The way for constants takes no magnitudes, so that has_absadd has no effect here. The divisor
  // must be positive, and the quotient is rounded down: -7 by 5 gives -2.
  return DivisionEmitter(before, /*has_absadd=*/false)
      .QuotientByConstant(value, divisor, /*is_signed=*/true);
}

}  // namespace korvane::translation
