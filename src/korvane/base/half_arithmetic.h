#ifndef KORVANE_BASE_HALF_ARITHMETIC_H_
#define KORVANE_BASE_HALF_ARITHMETIC_H_

#include <cstdint>

// Arithmetic in half precision as stencil processors do it, bit for bit. Unlike
// elsewhere, results are cut off, not rounded, and there are no subnormal
// numbers: with an exponent of 0, a number is 0.
namespace base {

uint16_t HalfAdd(uint16_t a, uint16_t b);
uint16_t HalfMultiply(uint16_t a, uint16_t b);
uint16_t HalfDivide(uint16_t a, uint16_t b);
// To a whole number, halves away from 0.
uint16_t HalfRound(uint16_t a);
// These two refine an estimate in a few steps: the last bits may differ from
// those of HalfDivide().
uint16_t HalfReciprocal(uint16_t a);
uint16_t HalfReciprocalSqrt(uint16_t a);

// Orders numbers. Also infinities and NaNs: these equal themselves.
int32_t HalfOrder(uint16_t a);

float HalfToFloat(uint16_t a);
// Floats in programs are halves, maybe with their sign in front of them, unless
// they need more bits, as "2.5f" does. Longer ones without would be subnormal.
bool IsHalf(int64_t bits);
float KnownFloat(int64_t bits);
// Cut off. Infinities and NaNs become the largest and the smallest number.
int64_t HalfToInt(uint16_t a);

}  // namespace base

#endif  // KORVANE_BASE_HALF_ARITHMETIC_H_
