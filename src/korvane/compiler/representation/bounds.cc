/*
 * Works out the range of a result from the ranges of its operands. The real operators look at the
 * ends, or at all four pairs of ends where signs can swap them; the bit operations go through
 * 64-bit integers and masks of possible bits. Ends that come out as NaN become infinities in the
 * constructor, and an empty {} is the answer where no limit can be given.
 */
#include "korvane/compiler/representation/bounds.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>

#include "base/check.h"
#include "korvane/base/integer_math.h"

namespace korvane {
namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();

// 0 times infinity is NaN, and std::min and std::max would keep or drop it depending on its place
// in the list, so one NaN makes the whole result unlimited.
Bounds Around(std::initializer_list<double> values) {
  for (const double value : values) {
    if (std::isnan(value)) return {};
  }
  return {std::min(values), std::max(values)};
}

// The nearest integer towards zero that there is.
int64_t ToInteger(double value) {
  // This is 2^63. The largest int64_t has no double of its own, and casting a double beyond the
  // range is undefined, so such values and infinities end at the limits.
  constexpr double kEnd = 9223372036854775808.0;
  if (value >= kEnd) return std::numeric_limits<int64_t>::max();
  if (value <= -kEnd) return std::numeric_limits<int64_t>::min();
  return static_cast<int64_t>(value);
}

Bounds OfIntegers(int64_t min, int64_t max) {
  return {static_cast<double>(min), static_cast<double>(max)};
}

// Divisors are not 0 but may end there.
Bounds WithoutZero(const Bounds& divisor) {
  // The divisor is an integer, so {0, 5} becomes {1, 5}. It must not be 0 at both ends: {1, 0}
  // would fail the check in the constructor.
  if (divisor.min == 0) return {1, divisor.max};
  if (divisor.max == 0) return {divisor.min, -1};
  return divisor;
}

// Every bit that some value between the ends has.
int64_t PossibleBits(const Bounds& bounds) {
  const int64_t low = ToInteger(bounds.min);
  const int64_t high = ToInteger(bounds.max);
  if (low == high) return low;
  // Past this line both ends have the same sign and differ, so high - low cannot overflow and is
  // at least 1. For 0 to 12 the top bit is 8, and the result 15.
  if (low < 0 && high >= 0) return -1;
  // Above these bits a value is like one of the ends.
  const uint64_t top_bit = uint64_t{1} << base::Log2Floor(high - low);
  return static_cast<int64_t>(2 * top_bit - 1) | low | high;
}

// Of values with no other bits than these.
Bounds OfBits(int64_t bits, double min_if_negative) {
  // Without the sign bit nothing is below 0. With it, the largest result is the one that has all
  // the other bits but not this one.
  if (bits >= 0) return OfIntegers(0, bits);
  return {min_if_negative,
          static_cast<double>(bits & std::numeric_limits<int64_t>::max())};
}

}  // namespace

Bounds::Bounds(double min, double max)
    : min(std::isnan(min) ? -kInfinity : min),
      max(std::isnan(max) ? kInfinity : max) {
  // The parameters hide the fields, so this-> is needed to compare the ends after NaN has been
  // replaced.
  CHECK_LE(this->min, this->max);
}

Bounds Bounds::ForBitWidth(int32_t bits, bool is_signed) {
  const double end = std::ldexp(1, is_signed ? bits - 1 : bits);
  return {is_signed ? -end : 0, end - 1};
}

Bounds Bounds::Abs() const {
  if (min >= 0) return *this;
  if (max < 0) return {-max, -min};
  return {0, std::max(-min, max)};
}

Bounds Bounds::Floor() const { return {std::floor(min), std::floor(max)}; }

Bounds Bounds::Min(const Bounds& other) const {
  return {std::min(min, other.min), std::min(max, other.max)};
}

Bounds Bounds::Max(const Bounds& other) const {
  return {std::max(min, other.min), std::max(max, other.max)};
}

Bounds Bounds::Union(const Bounds& other) const {
  return {std::min(min, other.min), std::max(max, other.max)};
}

// Clamping both ends to the same limits keeps their order, so the result is valid even if the two
// don't meet.
Bounds Bounds::Intersect(const Bounds& other) const {
  return {std::clamp(min, other.min, other.max),
          std::clamp(max, other.min, other.max)};
}

Bounds Bounds::DivideInteger(const Bounds& divisor) const {
  if (divisor == Bounds(0)) return {};
  // The real quotient is unlimited if the divisor can be 0, so a divisor with both signs is split
  // into its positive and its negative part. For 10 to 20 by -2 to 3 they give 10/3 to 20 and -20
  // to -5, together -20 to 20.
  const Bounds quotient =
      divisor.min < 0 && divisor.max > 0
          ? (*this / Bounds(1, std::max(divisor.max, 1.0)))
                .Union(*this / Bounds(std::min(divisor.min, -1.0), -1))
          : *this / WithoutZero(divisor);
  return {std::floor(quotient.min), std::ceil(quotient.max)};
}

Bounds Bounds::Remainder(const Bounds& divisor) const {
  if (divisor.min < 0 || divisor.max < 1) return {};
  const double largest = divisor.max - 1;
  // A negative dividend can give any remainder, as -1 by 10 can give 9. Otherwise the remainder is
  // no larger than the dividend.
  return {0, min < 0 ? largest : std::min(max, largest)};
}

Bounds Bounds::ShiftRight(const Bounds& amount) const {
  const auto to_shift = [](double value) {
    return static_cast<int32_t>(std::clamp(value, 0.0, 31.0));
  };
  const int32_t least = to_shift(amount.min);
  const int32_t most = to_shift(amount.max);
  const int64_t low = ToInteger(min);
  const int64_t high = ToInteger(max);
  // Shifting further brings positive numbers down to 0 but negative ones up to -1, so each end has
  // to try both amounts.
  return OfIntegers(std::min(low >> least, low >> most),
                    std::max(high >> least, high >> most));
}

Bounds Bounds::ShiftLeft(const Bounds& amount) const {
  if (amount.min < 0 || amount.max >= 63) return {};
  return *this * Bounds(std::exp2(std::trunc(amount.min)),
                        std::exp2(std::trunc(amount.max)));
}

Bounds Bounds::And(const Bounds& other) const {
  // Two negative numbers have all bits in common that lie above both.
  const int64_t smallest = ToInteger(std::min(min, other.min));
  // For -6 and -3, ~smallest is 5 and its top bit 2, which gives -8, and -6 & -3 is just that. -1
  // is apart because ~-1 is 0 and has no top bit.
  const double common_bits =
      smallest < -1 ? -std::exp2(1 + base::Log2Floor(~smallest)) : -1;
  return OfBits(PossibleBits(*this) & PossibleBits(other), common_bits);
}

Bounds Bounds::Or(const Bounds& other) const {
  // More bits make a negative number larger.
  const bool are_negative = max < 0 && other.max < 0;
  return OfBits(
      PossibleBits(*this) | PossibleBits(other),
      are_negative ? std::max(min, other.min) : std::min(min, other.min));
}

Bounds operator+(const Bounds& a, const Bounds& b) {
  return {a.min + b.min, a.max + b.max};
}

Bounds operator-(const Bounds& a, const Bounds& b) {
  return {a.min - b.max, a.max - b.min};
}

// Negative factors swap the ends: for -2 to 3 times -5 to 4 the products are 10, -8, -15 and 12,
// so the result is -15 to 12.
Bounds operator*(const Bounds& a, const Bounds& b) {
  return Around({a.min * b.min, a.min * b.max, a.max * b.min, a.max * b.max});
}

Bounds operator/(const Bounds& a, const Bounds& b) {
  if (b.min <= 0 && b.max >= 0) return {};
  return Around({a.min / b.min, a.min / b.max, a.max / b.min, a.max / b.max});
}

std::ostream& operator<<(std::ostream& stream, const Bounds& bounds) {
  return stream << bounds.min << " - " << bounds.max;
}

}  // namespace korvane
