#include "korvane/base/stencil_arithmetic.h"

#include <cmath>

#include "korvane/base/integer_math.h"

namespace base {
namespace {

uint64_t LowBits(uint64_t value, int32_t width) {
  return width == 64 ? value : value & ((uint64_t{1} << width) - 1);
}

// The processor multiplies numbers with 15 fraction bits, and loses the last
// one.
uint32_t MultiplyQ15(uint32_t a, uint32_t b) { return (a * b) >> 15 & 0xfffe; }

}  // namespace

int32_t CountLeadingZeros(uint64_t value, int32_t width) {
  const uint64_t bits = LowBits(value, width);
  return bits == 0 ? width : width - 64 + __builtin_clzll(bits);
}

void DivideIteration(uint64_t* high, uint64_t* low, uint64_t divisor,
                     int32_t width) {
  uint64_t pair = (LowBits(*high, width) << width | LowBits(*low, width)) << 1;
  if (pair >= divisor) pair = (pair | 1) - divisor;
  *low = LowBits(pair, width);
  *high = LowBits(pair >> width, width);
}

int32_t FloatToFixed(int32_t fraction_bits, float value) {
  return static_cast<int32_t>(std::llround(std::ldexp(value, fraction_bits)));
}

uint16_t ReciprocalSqrt(uint64_t value, int32_t width, int32_t iterations) {
  // Newton's method on the value shifted to the top of its register.
  const int32_t shift = CountLeadingZeros(value, width);
  const uint64_t normalised = LowBits(value, width) << shift;
  const uint32_t half = normalised >> 2 & 0xffff;
  const auto three_halves = static_cast<uint32_t>(FloatToFixed(15, 1.5f));
  uint32_t root = static_cast<uint32_t>(FloatToFixed(15, 1.2f)) -
                  static_cast<uint32_t>(normalised >> 3);
  for (int32_t i = 0; i < iterations; ++i) {
    root &= 0xffff;
    const uint32_t product = MultiplyQ15(half, MultiplyQ15(root, root));
    root = (((three_halves - product) & 0xffff) * root >> 16) * 2;
  }
  root &= 0xffff;

  // Undoes half of the shift; an odd one leaves a factor of sqrt(1/2).
  const auto halvings = static_cast<int32_t>(FloorOfRatio(16 - shift, 2));
  root = halvings >= 0 ? root >> halvings : root << -halvings;
  if (shift % 2 != 0) {
    const auto sqrt_half =
        static_cast<uint32_t>(FloatToFixed(15, std::sqrt(0.5f)));
    root = MultiplyQ15(root, sqrt_half);
  }
  return static_cast<uint16_t>(root * 2);
}

}  // namespace base
