#include "korvane/compiler/testing/interpreted_arithmetic.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdlib>

#include "absl/base/casts.h"
#include "absl/numeric/bits.h"
#include "base/half_float.h"
#include "korvane/base/half_arithmetic.h"
#include "korvane/base/integer_math.h"
#include "korvane/base/stencil_arithmetic.h"

namespace korvane {
namespace {

using base::ExtendBits;

float ToFloat(int64_t bits) {
  return absl::bit_cast<float>(static_cast<uint32_t>(bits));
}
int64_t ToBits(float value) { return absl::bit_cast<uint32_t>(value); }

// Leaves a remainder that is not negative.
int64_t Remainder(int64_t a, int64_t b) {
  const int64_t remainder = a % b;
  return remainder < 0 ? remainder + std::abs(b) : remainder;
}

std::optional<int64_t> ComputeHalf(Opcode opcode, uint16_t a, uint16_t b,
                                   uint16_t c) {
  constexpr uint16_t kSign = 0x8000;
  const int32_t order = base::HalfOrder(a) - base::HalfOrder(b);
  switch (opcode) {
    case OPCODE_absfp:
      return a & ~kSign;
    case OPCODE_addfp:
      return base::HalfAdd(a, b);
    case OPCODE_subfp:
      return base::HalfAdd(a, b ^ kSign);
    case OPCODE_mulfp:
      return base::HalfMultiply(a, b);
    case OPCODE_madfp:
      return base::HalfAdd(base::HalfMultiply(a, b), c);
    case OPCODE_divfp:
      return base::HalfDivide(a, b);
    case OPCODE_maxfp:
      return order < 0 ? b : a;
    case OPCODE_minfp:
      return order < 0 ? a : b;
    case OPCODE_roundfp:
      return base::HalfRound(a);
    case OPCODE_rcpfp:
      return base::HalfReciprocal(a);
    case OPCODE_rsqrtfp:
      return base::HalfReciprocalSqrt(a);
    case OPCODE_seqfp:
      return order == 0;
    case OPCODE_snefp:
      return order != 0;
    case OPCODE_sltfp:
      return order < 0;
    case OPCODE_slefp:
      return order <= 0;
    default:
      return {};
  }
}

std::optional<int64_t> ComputeSingle(Opcode opcode, float a, float b, float c) {
  switch (opcode) {
    case OPCODE_absfp:
      return ToBits(std::fabs(a));
    case OPCODE_addfp:
      return ToBits(a + b);
    case OPCODE_subfp:
      return ToBits(a - b);
    case OPCODE_mulfp:
      return ToBits(a * b);
    case OPCODE_madfp: {
      const volatile float product = a * b;  // Rounded on its own.
      return ToBits(product + c);
    }
    case OPCODE_divfp:
      return ToBits(a / b);
    case OPCODE_maxfp:
      return ToBits(a < b ? b : a);
    case OPCODE_minfp:
      return ToBits(b < a ? b : a);
    case OPCODE_roundfp:
      return ToBits(std::round(a));
    case OPCODE_rcpfp:
      return ToBits(1 / a);
    case OPCODE_rsqrtfp:
      return ToBits(1 / std::sqrt(a));
    case OPCODE_seqfp:
      return a == b;
    case OPCODE_snefp:
      return a != b;
    case OPCODE_sltfp:
      return a < b;
    case OPCODE_slefp:
      return a <= b;
    default:
      return {};
  }
}

// The inputs have the instruction's width and sign.
std::optional<int64_t> ComputeInteger(const Instruction& instruction, int64_t a,
                                      int64_t b, int64_t c) {
  const int32_t width = instruction.width();
  const InstructionModifiers& modifiers = instruction.modifiers();
  const auto product =
      static_cast<int64_t>(static_cast<uint64_t>(a) * static_cast<uint64_t>(b));
  // Two registers hold no more of it than 32 bits.
  const int64_t scaled_product =
      ((width == 32 ? ExtendBits(product, 32, instruction.is_signed())
                    : product) +
       modifiers.rounding_addend()) >>
      modifiers.fraction_bits();
  const bool has_shift = b >= 0 && b < width;
  const auto bits =
      static_cast<uint32_t>(ExtendBits(a, width, /*is_signed=*/false));
  switch (instruction.Opcode()) {
    case OPCODE_mov:
    case OPCODE_set:
      return a;
    case OPCODE_add:
      return a + b;
    case OPCODE_sub:
      return a - b;
    case OPCODE_mul:
      return scaled_product;
    case OPCODE_mad:
      return scaled_product + c;
    case OPCODE_msub:
      return scaled_product - c;
    case OPCODE_max:
      return std::max(a, b);
    case OPCODE_min:
      return std::min(a, b);
    case OPCODE_abs:
      return std::abs(ExtendBits(a, width, true));
    case OPCODE_absadd:
      return std::abs(ExtendBits(a, width, true)) + b;
    case OPCODE_absd:
      return std::abs(a - b);
    case OPCODE_avg:
      return (a + b + 1) >> 1;
    case OPCODE_and:
      return a & b;
    case OPCODE_or:
      return a | b;
    case OPCODE_xor:
      return a ^ b;
    case OPCODE_not:
      return ~a;
    case OPCODE_mulhi:
      return product >> width;
    case OPCODE_clz:
      return width - absl::bit_width(bits);
    case OPCODE_popc:
      return absl::popcount(bits);
    case OPCODE_pand:
      return a != 0 && b != 0;
    case OPCODE_por:
      return a != 0 || b != 0;
    case OPCODE_pnot:
      return a == 0;
    case OPCODE_shl:
      return has_shift ? a * (int64_t{1} << b) : 0;
    case OPCODE_shr:
      return has_shift ? a >> b : (a < 0 ? -1 : 0);
    case OPCODE_div:
      if (b == 0) return {};
      return (a - Remainder(a, b)) / b;
    case OPCODE_rem:
      if (b == 0) return {};
      return Remainder(a, b);
    case OPCODE_rsqrt:
      return base::ReciprocalSqrt(static_cast<uint64_t>(a), width, 2);
    case OPCODE_seq:
      return a == b;
    case OPCODE_sne:
      return a != b;
    case OPCODE_slt:
      return a < b;
    case OPCODE_sle:
      return a <= b;
    case OPCODE_sel:
      return a != 0 ? b : c;
    default:
      return {};
  }
}

// The second input says how wide the number is.
int64_t ConvertToFloat(const Instruction& instruction, int64_t number,
                       int64_t width) {
  number =
      ExtendBits(number, static_cast<int32_t>(width), instruction.is_signed());
  return instruction.width() == 16 ? IntToHalf(number)
                                   : ToBits(static_cast<float>(number));
}

int64_t ConvertToInteger(int64_t number, int64_t width) {
  if (width == 16) return base::HalfToInt(static_cast<uint16_t>(number));
  constexpr float kLimit = 9223372036854775808.0f;  // 2^63
  const float value = ToFloat(number);
  if (std::fabs(value) < kLimit) return static_cast<int64_t>(value);
  return std::signbit(value) ? INT64_MIN : INT64_MAX;
}

}  // namespace

int64_t InterpretFloatSum(int64_t a, int64_t b, int32_t width) {
  return width == 16
             ? base::HalfAdd(static_cast<uint16_t>(a), static_cast<uint16_t>(b))
             : ToBits(ToFloat(a) + ToFloat(b));
}

std::optional<int64_t> InterpretArithmetic(const Instruction& instruction,
                                           const std::vector<int64_t>& inputs) {
  const Opcode opcode = instruction.Opcode();
  const int32_t width = instruction.width();
  const auto input = [&](size_t i) {
    return i < inputs.size() ? inputs[i] : 0;
  };
  if (opcode == OPCODE_i2f) {
    return ConvertToFloat(instruction, input(0), input(1));
  }
  if (opcode == OPCODE_f2i) return ConvertToInteger(input(0), input(1));
  if (opcode >= OPCODE_absfp && opcode <= OPCODE_slefp) {
    return width == 16 ? ComputeHalf(opcode, static_cast<uint16_t>(input(0)),
                                     static_cast<uint16_t>(input(1)),
                                     static_cast<uint16_t>(input(2)))
                       : ComputeSingle(opcode, ToFloat(input(0)),
                                       ToFloat(input(1)), ToFloat(input(2)));
  }
  const auto convert = [&](int64_t value) {
    return ExtendBits(value, width, instruction.is_signed());
  };
  std::optional<int64_t> result = ComputeInteger(
      instruction, convert(input(0)), convert(input(1)), convert(input(2)));
  if ((opcode == OPCODE_add || opcode == OPCODE_sub) && inputs.size() == 3 &&
      instruction.Input(2)->IsPredicate()) {
    return opcode == OPCODE_add ? *result + (input(2) != 0)
                                : *result - (input(2) == 0);
  }
  // A sum, minimum or maximum of many numbers.
  constexpr uint32_t kReorderable = META_COMMUTATIVE | META_ASSOCIATIVE;
  if ((instruction.Meta() & kReorderable) == kReorderable) {
    for (size_t i = 2; i < inputs.size(); ++i) {
      result = ComputeInteger(instruction, *result, convert(inputs[i]), 0);
    }
  }
  return result;
}

bool InterpretFlag(const Instruction& instruction, int64_t result) {
  const int32_t width = instruction.width();
  if (instruction.HasModifier(INSTRUCTION_MODIFIER_ov)) {
    return ExtendBits(result, width, instruction.is_signed()) != result;
  }
  const bool carry = (result >> width & 1) != 0;
  return instruction.Opcode() == OPCODE_sub ? !carry : carry;
}

}  // namespace korvane
