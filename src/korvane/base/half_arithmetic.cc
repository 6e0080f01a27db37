/*
 * Computes on the raw 16 bits of half floats with integers only. Parts splits an operand into
 * sign, exponent and significand; each operation deals with special numbers and zeros first, then
 * works on the significands and lets MakeHalf() pack the result. That order matters, because
 * Significand() adds the leading bit even where the number is 0 or special. The conversions at the
 * end read halves as floats, as integers or as keys for ordering.
 */
#include "korvane/base/half_arithmetic.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

#include "base/half_float.h"

namespace base {
namespace {

constexpr int32_t kFractionBits = 10;
constexpr int32_t kBias = 15;
constexpr uint16_t kSign = 0x8000;
constexpr uint16_t kInfinity = 0x7C00;
constexpr uint16_t kNan = 0xFFFF;

// A number is significand * 2^(exponent - kBias - kFractionBits), unless it is
// 0 or special.
struct Parts {
  // 0xC100 has its sign set, exponent 16 and fraction 0x100: -(0x500 * 2^(16 - 25)) = -2.5.
  explicit Parts(uint16_t half)
      : negative((half & kSign) != 0),
        exponent(half >> kFractionBits & 31),
        fraction(half & 0x3FF) {}

  // The fraction is ignored, so 0x03FF is 0 too.
  bool IsZero() const { return exponent == 0; }
  bool IsSpecial() const { return exponent == 31; }  // Infinity or NaN.
  // Adds the leading 1 that the format leaves out, giving 1024 to 2047. Meaningless for zeros and
  // special numbers.
  int64_t Significand() const { return fraction | 0x400; }

  bool negative;
  int32_t exponent;
  uint16_t fraction;
};

// A fraction of 0 makes an infinity, any other a NaN. It must fit into 10 bits.
uint16_t MakeSpecial(bool negative, int32_t fraction) {
  return static_cast<uint16_t>((negative ? kSign : 0) | kInfinity | fraction);
}

uint16_t MakeZero(bool negative) { return negative ? kSign : 0; }

}  // namespace

uint16_t HalfAdd(uint16_t a, uint16_t b) {
  const Parts pa(a), pb(b);
  if (pa.IsSpecial() && pb.IsSpecial()) {
    // With equal signs, two infinities stay infinite and a NaN keeps its fraction bits. Opposite
    // signs give a NaN.
    return MakeSpecial(pa.negative, pa.negative == pb.negative
                                        ? pa.fraction | pb.fraction
                                        : 0x3FF);
  }
  if (pa.IsSpecial()) return a;
  if (pb.IsSpecial() || pa.IsZero()) return b;
  if (pb.IsZero()) return a;

  // What the smaller number loses here is gone.
  const int32_t exponent = std::max(pa.exponent, pb.exponent);
  // Shifts before applying the sign, so that negative numbers are cut off towards 0 as well. For 1
  // + 0x9400 the exponents are 15 and 5: 1024 >> 10 leaves 1, and the sum is 1024 - 1 = 1023.
  const auto aligned = [exponent](const Parts& parts) {
    const int64_t magnitude =
        parts.Significand() >> (exponent - parts.exponent);
    return parts.negative ? -magnitude : magnitude;
  };
  const int64_t sum = aligned(pa) + aligned(pb);
  // A sum of 0 is not below 0, so numbers that cancel give a positive zero.
  return MakeHalf(sum < 0, std::abs(sum), exponent - kBias);
}

uint16_t HalfMultiply(uint16_t a, uint16_t b) {
  const Parts pa(a), pb(b);
  const bool negative = pa.negative != pb.negative;
  if (pa.IsSpecial() || pb.IsSpecial()) {
    return MakeSpecial(negative, pa.fraction | pb.fraction);
  }
  if (pa.IsZero() || pb.IsZero()) return MakeZero(negative);
  // Both significands carry 10 fraction bits and their product 20, so the exponent gives up 10.
  // For 1.5 * 1.5 that is 1536 * 1536 * 2^-20 = 2.25.
  return MakeHalf(negative, pa.Significand() * pb.Significand(),
                  pa.exponent + pb.exponent - 2 * kBias - kFractionBits);
}

uint16_t HalfDivide(uint16_t a, uint16_t b) {
  const Parts pa(a), pb(b);
  const bool negative = pa.negative != pb.negative;
  if (pa.IsSpecial() || pb.IsSpecial()) {
    return MakeSpecial(negative, pa.fraction | pb.fraction);
  }
  // The dividend is tested first, so 0 / 0 yields 0 and not infinity.
  if (pa.IsZero()) return MakeZero(negative);
  if (pb.IsZero()) return MakeSpecial(negative, 0);
  // Shifting first keeps 10 fraction bits in the quotient. For 1 / 3 it is 1024 * 1024 / 1536 =
  // 682 with an exponent of -1, about 0.333.
  return MakeHalf(negative,
                  (pa.Significand() << kFractionBits) / pb.Significand(),
                  pa.exponent - pb.exponent);
}

uint16_t HalfRound(uint16_t a) {
  const Parts parts(a);
  if (parts.IsZero()) return 0;
  // The number of significand bits below the binary point. From exponent 25 on there are none, and
  // the number is already whole.
  const int32_t cut_bits = kBias + kFractionBits - parts.exponent;
  if (cut_bits <= 0) return a;  // Also for what is special.
  const int64_t unit = int64_t{1} << cut_bits;
  // Adds half a unit and clears the bits below it. 2.5 has 9 such bits: (1280 + 256) & -512 =
  // 1536, which is 3. The sign stays apart, so -2.5 becomes -3.
  const int64_t rounded = (parts.Significand() + unit / 2) & -unit;
  return MakeHalf(parts.negative, rounded, parts.exponent - kBias);
}

uint16_t HalfReciprocal(uint16_t a) {
  constexpr int kSteps = 2;
  const Parts parts(a);
  if (parts.IsSpecial()) return a;
  if (parts.IsZero()) return MakeSpecial(parts.negative, 0);
  // 48 / 17 - 32 / 17 * x is close to 1 / x between 0.5 and 1.
  int64_t y = 5782 - 32 * parts.Significand() / 17;
  // Each Newton step adds y * (1 - x * y), with x and y in units of 1 / 2048. For a significand of
  // 1024, y goes from 3855 to 4082 and 4095, just short of the exact 4096.
  for (int step = 0; step < kSteps; ++step) {
    y += (y * (2048 - (y * parts.Significand() >> 11))) >> 11;
  }
  return MakeHalf(parts.negative, y, 13 - parts.exponent);
}

uint16_t HalfReciprocalSqrt(uint16_t a) {
  constexpr int64_t kSqrtOfTwo = 1448;  // In units of 1 / 1024, like all here.
  const Parts parts(a);
  if (parts.IsSpecial()) return a;
  // Must come before the test for negative numbers: -0 gives a negative infinity, not a NaN.
  if (parts.IsZero()) return MakeSpecial(parts.negative, 0);
  if (parts.negative) return kNan;
  // A straight line as first guess, then one Newton step, y * (1.5 - x * y * y / 2). A significand
  // of 1024 gives 978, then 1020.
  const int64_t estimate = 1234 - (parts.Significand() >> 2);
  const int64_t correction =
      (estimate * estimate >> 10) * (parts.Significand() >> 1) >> 10;
  const int64_t y = (1536 - correction) * estimate >> 10;
  const int32_t exponent = parts.exponent - kBias;
  // Rounds down for negative exponents too, so an odd exponent is always 2 * half_exponent + 1.
  // The odd case multiplies by the root of 2 and takes one more off the exponent: for 2.0, 1020 *
  // 1448 >> 10 = 1442, about 0.704.
  const int32_t half_exponent = exponent >> 1;
  return exponent % 2 == 0
             ? MakeHalf(false, y, -half_exponent)
             : MakeHalf(false, y * kSqrtOfTwo >> 10, -half_exponent - 1);
}

// Turns sign and magnitude into a signed integer. Both zeros become 0, and NaNs lie beyond the
// infinity of their sign.
int32_t HalfOrder(uint16_t a) {
  const int32_t magnitude = a & ~kSign & 0xFFFF;
  return (a & kSign) != 0 ? -magnitude : magnitude;
}

float HalfToFloat(uint16_t a) {
  const Parts parts(a);
  float magnitude = 0;
  if (parts.IsSpecial()) {
    magnitude = parts.fraction == 0 ? std::numeric_limits<float>::infinity()
                                    : std::numeric_limits<float>::quiet_NaN();
  } else if (!parts.IsZero()) {
    magnitude = std::ldexp(static_cast<float>(parts.Significand()),
                           parts.exponent - kBias - kFractionBits);
  }
  // Sets the sign last, so that zeros and infinities get theirs as well.
  return std::copysign(magnitude, parts.negative ? -1.0f : 1.0f);
}

// The lower bound admits halves with an extended sign, such as -16128 for 0xC100.
bool IsHalf(int64_t bits) { return bits >= INT16_MIN && bits <= UINT16_MAX; }

float KnownFloat(int64_t bits) {
  if (IsHalf(bits)) return HalfToFloat(static_cast<uint16_t>(bits));
  // Keeps the low 32 bits, which drops an extended sign.
  const auto float_bits = static_cast<uint32_t>(bits);
  float value;
  std::memcpy(&value, &float_bits, sizeof(value));
  return value;
}

int64_t HalfToInt(uint16_t a) {
  const Parts parts(a);
  // Tested first because converting an infinity or NaN to an integer is undefined. A NaN goes by
  // its sign bit.
  if (parts.IsSpecial()) return parts.negative ? INT64_MIN : INT64_MAX;
  return static_cast<int64_t>(HalfToFloat(a));
}

}  // namespace base
