#ifndef KORVANE_BASE_INTEGER_MATH_H_
#define KORVANE_BASE_INTEGER_MATH_H_

#include <cstdint>

#include "base/check.h"

// Integer arithmetic for image coordinates, which may be negative. Divisors
// must not be 0.
namespace base {

// a / b rounded down and up.
constexpr int64_t FloorOfRatio(int64_t a, int64_t b) {
  return a / b - (a % b != 0 && (a < 0) != (b < 0) ? 1 : 0);
}
constexpr int64_t CeilOfRatio(int64_t a, int64_t b) {
  return a / b + (a % b != 0 && (a < 0) == (b < 0) ? 1 : 0);
}

// a / b, which must leave no remainder.
inline int64_t ExactRatio(int64_t a, int64_t b) {
  CHECK_EQ(0, a % b);
  return a / b;
}

// The remainder of FloorOfRatio: it has the sign of b.
constexpr int64_t remainder_round_minus_inf(int64_t a, int64_t b) {
  return a % b != 0 && (a < 0) != (b < 0) ? a % b + b : a % b;
}

// The number in the low bits of a value, with or without a sign:
//
//   ExtendBits(0x1FF, 8, true) == -1
constexpr int64_t ExtendBits(int64_t value, int32_t width, bool is_signed) {
  if (width >= 64) return value;
  const uint64_t sign = uint64_t{1} << (width - 1);
  const uint64_t bits = static_cast<uint64_t>(value) & (2 * sign - 1);
  return static_cast<int64_t>(is_signed ? (bits ^ sign) - sign : bits);
}

constexpr bool is_power_of_two(int64_t value) {
  return value > 0 && (value & (value - 1)) == 0;
}

// The position of the highest set bit of a positive number.
int32_t Log2Floor(int64_t v);

// Never negative. gcd(0, b) is |b|.
int64_t GreatestCommonDivisor(int64_t a, int64_t b);
// 0 if one of them is 0.
int64_t LeastCommonMultiple(int64_t a, int64_t b);

// The nearest number not above, or not below, x that leaves this remainder:
//
//   RoundUpToCongruent(5, 4, 2) == 6
//   RoundDownToCongruent(-1, 4, 0) == -4
//
// The remainder must lie in [0, modulo).
int64_t RoundDownToCongruent(int64_t x, int32_t modulo, int32_t remainder);
int64_t RoundUpToCongruent(int64_t x, int32_t modulo, int32_t remainder);

}  // namespace base

#endif  // KORVANE_BASE_INTEGER_MATH_H_
