/*
 * Implements the integer helpers that check their arguments or need the standard library.
 */
#include "korvane/base/integer_math.h"

#include <numeric>

namespace base {

int32_t Log2Floor(int64_t v) {
  CHECK_GT(v, 0);
  // The builtin is undefined for 0, hence the check.
  return 63 - __builtin_clzll(v);
}

int64_t GreatestCommonDivisor(int64_t a, int64_t b) { return std::gcd(a, b); }

int64_t LeastCommonMultiple(int64_t a, int64_t b) { return std::lcm(a, b); }

int64_t RoundDownToCongruent(int64_t x, int32_t modulo, int32_t remainder) {
  CHECK_GE(remainder, 0);
  CHECK_LT(remainder, modulo);
  return x - remainder_round_minus_inf(x - remainder, modulo);
}

int64_t RoundUpToCongruent(int64_t x, int32_t modulo, int32_t remainder) {
  CHECK_GE(remainder, 0);
  CHECK_LT(remainder, modulo);
  // For x = 5, modulo 4 and remainder 2, -3 leaves 1, which gives 6.
  return x + remainder_round_minus_inf(remainder - x, modulo);
}

}  // namespace base
