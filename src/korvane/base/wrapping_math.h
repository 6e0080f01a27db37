#ifndef KORVANE_BASE_WRAPPING_MATH_H_
#define KORVANE_BASE_WRAPPING_MATH_H_

#include <cstdint>

// Arithmetic on 64-bit registers: what doesn't fit is cut off, and nothing is
// undefined.
namespace base {

constexpr int64_t WrappingAdd(int64_t a, int64_t b) {
  return static_cast<int64_t>(static_cast<uint64_t>(a) +
                              static_cast<uint64_t>(b));
}
constexpr int64_t WrappingSubtract(int64_t a, int64_t b) {
  return static_cast<int64_t>(static_cast<uint64_t>(a) -
                              static_cast<uint64_t>(b));
}
constexpr int64_t WrappingMultiply(int64_t a, int64_t b) {
  return static_cast<int64_t>(static_cast<uint64_t>(a) *
                              static_cast<uint64_t>(b));
}
constexpr int64_t WrappingNegate(int64_t a) { return WrappingSubtract(0, a); }

// By 64 bits and more, only a sign is left, and only on the right.
constexpr int64_t ShiftLeft(int64_t value, int64_t bits) {
  return bits < 64 ? static_cast<int64_t>(static_cast<uint64_t>(value) << bits)
                   : 0;
}
constexpr int64_t ShiftRight(int64_t value, int64_t bits) {
  return value >> (bits < 64 ? bits : 63);
}

// The low bits.
constexpr int64_t LowBits(int64_t value, int32_t bits) {
  return bits < 64 ? value & (ShiftLeft(1, bits) - 1) : value;
}

}  // namespace base

#endif  // KORVANE_BASE_WRAPPING_MATH_H_
