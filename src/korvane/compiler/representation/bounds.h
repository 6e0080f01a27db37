#ifndef KORVANE_COMPILER_REPRESENTATION_BOUNDS_H_
#define KORVANE_COMPILER_REPRESENTATION_BOUNDS_H_

#include <cstdint>
#include <limits>
#include <ostream>

namespace korvane {

// The values that an operand or a symbol can have, from the smallest to the
// largest:
//
//   const Bounds pixel = Bounds::ForBitWidth(8, /*is_signed=*/false);
//   const Bounds sum = pixel + pixel;  // 0 - 510
//
// Every operation gives bounds that hold all results, and maybe others. What
// has no limit ends at an infinity; unknown ends (not a number) do too.
struct Bounds {
  // Any value.
  Bounds() = default;
  explicit Bounds(double value) : Bounds(value, value) {}
  Bounds(double min, double max);

  // The integers of this width.
  static Bounds ForBitWidth(int32_t bits, bool is_signed);

  bool IsWithin(const Bounds& other) const {
    return min >= other.min && max <= other.max;
  }
  bool IsBelow(const Bounds& other) const { return max < other.min; }
  double Range() const { return max - min; }

  Bounds Abs() const;
  Bounds Floor() const;
  Bounds Min(const Bounds& other) const;
  Bounds Max(const Bounds& other) const;
  Bounds Union(const Bounds& other) const;
  // What this keeps if its values are clamped to the other bounds: the common
  // part, or the nearest limit if there is none.
  Bounds Intersect(const Bounds& other) const;

  // Of integers, none of which is divided by 0. Whole numbers, however the
  // processor rounds. Remainders are never negative.
  Bounds DivideInteger(const Bounds& divisor) const;
  Bounds Remainder(const Bounds& divisor) const;
  Bounds ShiftRight(const Bounds& amount) const;
  Bounds ShiftLeft(const Bounds& amount) const;
  Bounds And(const Bounds& other) const;
  Bounds Or(const Bounds& other) const;

  double min = -std::numeric_limits<double>::infinity();
  double max = std::numeric_limits<double>::infinity();
};

Bounds operator+(const Bounds& a, const Bounds& b);
Bounds operator-(const Bounds& a, const Bounds& b);
Bounds operator*(const Bounds& a, const Bounds& b);
Bounds operator/(const Bounds& a, const Bounds& b);  // Of real numbers.

inline bool operator==(const Bounds& a, const Bounds& b) {
  return a.min == b.min && a.max == b.max;
}

// "0 - 255"
std::ostream& operator<<(std::ostream& stream, const Bounds& bounds);

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_BOUNDS_H_
