#include "korvane/compiler/testing/interpreted_arithmetic.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <utility>

#include "absl/numeric/bits.h"
#include "korvane/base/half_arithmetic.h"
#include "korvane/base/integer_math.h"
#include "korvane/base/software_float.h"
#include "korvane/base/stencil_arithmetic.h"

namespace korvane {
namespace {

using base::ExtendBits;
using base::SoftwareFloat;

// Leaves a remainder that is not negative.
int64_t Remainder(int64_t a, int64_t b) {
  const int64_t remainder = a % b;
  return remainder < 0 ? remainder + std::abs(b) : remainder;
}

// --- Floats
//
// Processors have none. Programs compute with an exponent and a mantissa of 15
// bits, whatever the width of their instructions, and cut off the rest.

// The exponent of a mantissa that is the number itself.
constexpr int32_t kIntegerExponent = 141;

// Moves the mantissa's first bit to the place where all have it.
SoftwareFloat Normalise(int32_t exponent, int32_t mantissa) {
  mantissa = std::max(mantissa, -INT16_MAX);
  if (mantissa == 0) return {0, 0};
  const int free_bits = 15 - absl::bit_width<uint32_t>(std::abs(mantissa));
  exponent -= free_bits;
  if (exponent <= 0) return {0, 0};
  return {static_cast<uint16_t>(exponent),
          static_cast<int16_t>(mantissa * (1 << free_bits))};
}

// In a register, which has more bits for the exponent than a float. Bit 32
// tells it from a literal.
int64_t WriteFloat(const SoftwareFloat& value) {
  return int64_t{1} << 32 | int64_t{value.exponent} << 16 |
         static_cast<uint16_t>(value.mantissa);
}

SoftwareFloat ReadFloat(int64_t bits) {
  if (bits >> 32 == 1) {
    return {static_cast<uint16_t>(bits >> 16), static_cast<int16_t>(bits)};
  }
  return SoftwareFloat(base::KnownFloat(bits));
}

bool IsLess(const SoftwareFloat& a, const SoftwareFloat& b) {
  const auto order = [](const SoftwareFloat& value) {
    return std::pair(value.mantissa < 0 ? -value.exponent : value.exponent,
                     value.mantissa);
  };
  return order(a) < order(b);
}

// The sign of b is 1 or -1.
SoftwareFloat Add(const SoftwareFloat& a, const SoftwareFloat& b, int sign) {
  const int32_t exponent = std::max(a.exponent, b.exponent) + 1;
  const auto align = [exponent](const SoftwareFloat& part) {
    return part.mantissa >> std::min(exponent - part.exponent, 15);
  };
  return Normalise(exponent, align(a) + sign * align(b));
}

SoftwareFloat Multiply(const SoftwareFloat& a, const SoftwareFloat& b) {
  constexpr int32_t kLargestExponent = 10000;
  return Normalise(std::min(a.exponent + b.exponent + 16 - kIntegerExponent,
                            kLargestExponent),
                   a.mantissa * b.mantissa >> 16);
}

SoftwareFloat Divide(const SoftwareFloat& a, const SoftwareFloat& b) {
  const int32_t exponent = a.exponent - b.exponent + 127;
  // 0, or a large number with the dividend's sign.
  if (b.mantissa == 0) return Normalise(exponent, a.mantissa);
  return Normalise(exponent, a.mantissa * (1 << 14) / b.mantissa);
}

std::optional<int64_t> ComputeFloat(Opcode opcode, const SoftwareFloat& a,
                                    const SoftwareFloat& b,
                                    const SoftwareFloat& c) {
  switch (opcode) {
    case OPCODE_absfp:
      return WriteFloat(
          {a.exponent, static_cast<int16_t>(std::abs(a.mantissa))});
    case OPCODE_addfp:
      return WriteFloat(Add(a, b, 1));
    case OPCODE_subfp:
      return WriteFloat(Add(a, b, -1));
    case OPCODE_mulfp:
      return WriteFloat(Multiply(a, b));
    case OPCODE_madfp:
      return WriteFloat(Add(Multiply(a, b), c, 1));
    case OPCODE_divfp:
      return WriteFloat(Divide(a, b));
    case OPCODE_sltfp:
      return IsLess(a, b);
    default:
      return {};
  }
}

int64_t ConvertToFloat(int64_t number, int32_t width) {
  number = std::max<int64_t>(ExtendBits(number, width, /*is_signed=*/true),
                             -INT32_MAX);
  int32_t exponent = kIntegerExponent;
  if (width == 32 && number != 0) {
    const int free_bits = 31 - absl::bit_width<uint64_t>(std::abs(number));
    number = number * (int64_t{1} << free_bits) >> 16;
    exponent += 16 - free_bits;
  }
  return WriteFloat(Normalise(exponent, static_cast<int32_t>(number)));
}

// Rounds down.
int64_t ConvertToInteger(const SoftwareFloat& value) {
  const int32_t bits = kIntegerExponent - value.exponent;
  return bits >= 0 ? value.mantissa >> std::min(bits, 15)
                   : value.mantissa * (int64_t{1} << std::min(-bits, 32));
}

// --- Integers

// The inputs have the instruction's width and sign.
std::optional<int64_t> ComputeInteger(const Instruction& instruction, int64_t a,
                                      int64_t b, int64_t c) {
  const int32_t width = instruction.width();
  const InstructionModifiers& modifiers = instruction.modifiers();
  const auto product =
      static_cast<int64_t>(static_cast<uint64_t>(a) * static_cast<uint64_t>(b));
  const int64_t rounded_product = product + modifiers.rounding_addend();
  // Two registers hold no more of it than 32 bits.
  const int64_t scaled_product =
      (width == 32 ? ExtendBits(rounded_product, 32, instruction.is_signed())
                   : rounded_product) >>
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

}  // namespace

std::optional<int64_t> InterpretArithmetic(const Instruction& instruction,
                                           const std::vector<int64_t>& inputs) {
  const Opcode opcode = instruction.Opcode();
  const int32_t width = instruction.width();
  const auto input = [&](size_t i) {
    return i < inputs.size() ? inputs[i] : 0;
  };
  const auto read = [&](size_t i) { return ReadFloat(input(i)); };
  // The second input says how wide the number is; 0 that none of it is lost.
  if (opcode == OPCODE_i2f) {
    const int32_t least_width =
        ExtendBits(input(0), 16, /*is_signed=*/true) == input(0) ? 16 : 32;
    return ConvertToFloat(
        input(0), input(1) == 0 ? least_width : static_cast<int32_t>(input(1)));
  }
  if (opcode == OPCODE_f2i) return ConvertToInteger(read(0));
  if (opcode == OPCODE_sel && instruction.IsFloatingPoint()) {
    return WriteFloat(read(input(0) != 0 ? 1 : 2));
  }
  if (opcode == OPCODE_mov && instruction.IsFloatingPoint()) {
    return WriteFloat(read(0));
  }
  if (instruction.IsFloatingPoint()) {
    return ComputeFloat(opcode, read(0), read(1), read(2));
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
    const int64_t end = int64_t{1} << (width - instruction.is_signed());
    for (size_t i = 2; i < inputs.size(); ++i) {
      if (instruction.HasModifier(INSTRUCTION_MODIFIER_sat)) {
        result =
            std::clamp(*result, instruction.is_signed() ? -end : 0, end - 1);
      }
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
