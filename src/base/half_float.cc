/*
 * Builds the 16 bits of a half from a float's bits or from an integer mantissa and an exponent,
 * always cutting off instead of rounding. The two ways differ near zero: FloatToHalf makes
 * subnormals and keeps the sign of zero, the others do neither for a zero mantissa or a tiny
 * value.
 */
#include "base/half_float.h"

#include <cstring>

#include "base/check.h"

namespace {

uint16_t MakeHalfFromMagnitude(bool negative, uint64_t mantissa,
                               int64_t exponent) {
  // Must come first: __builtin_clzll is undefined for 0.
  if (mantissa == 0) return 0;
  const uint16_t sign = negative ? 0x8000 : 0;
  const int top_bit = 63 - __builtin_clzll(mantissa);
  // The bias is 15. No mantissa brings such exponents back into the range of
  // halves.
  if (exponent < -100) return sign;
  // Testing the exponent alone first keeps the sum from overflowing.
  if (exponent > 100 || exponent + top_bit + 5 >= 31) return sign | 0x7c00;
  const int64_t biased_exponent = exponent + top_bit + 5;
  if (biased_exponent <= 0) return sign;
  // Moves the leading 1 to bit 10, where the mask below drops it: 0xfff becomes 0x7ff, then 0x3ff.
  const uint64_t fraction =
      top_bit >= 10 ? mantissa >> (top_bit - 10) : mantissa << (10 - top_bit);
  return static_cast<uint16_t>(sign | biased_exponent << 10 |
                               (fraction & 0x3ff));
}

}  // namespace

uint16_t FloatToHalf(float value) {
  uint32_t bits;
  std::memcpy(&bits, &value, sizeof(bits));
  const uint32_t sign = bits >> 16 & 0x8000;
  const int32_t exponent = static_cast<int32_t>(bits >> 23 & 0xff) - 127;
  const uint32_t mantissa = bits & 0x7fffff;
  uint32_t half;
  if (exponent < -24) {
    half = 0;
  } else if (exponent < -14) {  // Subnormal: the leading 1 becomes visible.
    // Shifts by 14 to 23 bits: 1.5 * 2^-15 gives 0xc00000 >> 14 = 0x300.
    half = (0x800000 | mantissa) >> (-exponent - 1);
  } else if (exponent <= 15) {
    half = (exponent + 15) << 10 | mantissa >> 13;
  } else if (exponent < 128) {
    half = 0x7c00;
  } else {  // Infinity or not a number.
    half = 0x7c00 | mantissa >> 13;
  }
  return static_cast<uint16_t>(sign | half);
}

uint16_t MakeHalf(bool negative, int64_t mantissa, int64_t exponent) {
  CHECK_GE(mantissa, 0);
  return MakeHalfFromMagnitude(negative, static_cast<uint64_t>(mantissa),
                               exponent);
}

uint16_t IntToHalf(int64_t value) {
  // Negating without a sign also works for the smallest int64_t, whose magnitude is 2^63.
  const auto bits = static_cast<uint64_t>(value);
  return MakeHalfFromMagnitude(value < 0, value < 0 ? 0 - bits : bits, 10);
}
