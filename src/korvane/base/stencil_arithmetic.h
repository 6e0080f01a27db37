#ifndef KORVANE_BASE_STENCIL_ARITHMETIC_H_
#define KORVANE_BASE_STENCIL_ARITHMETIC_H_

#include <cstdint>

// Instructions of the stencil processor, bit for bit, for whoever computes
// constants or simulates one. `width` is that of its registers.
namespace base {

// Counts within the low `width` bits: all of them for 0.
int32_t CountLeadingZeros(uint64_t value, int32_t width);

// One step of a division of the pair high:low, which becomes remainder:quotient
// after `width` steps with a divisor that is shifted left by `width`.
void DivideIteration(uint64_t* high, uint64_t* low, uint64_t divisor,
                     int32_t width);

// Rounded, halves away from 0.
int32_t FloatToFixed(int32_t fraction_bits, float value);

// About 65536 / sqrt(value) for 16-bit registers. Each iteration doubles the
// number of correct bits.
uint16_t ReciprocalSqrt(uint64_t value, int32_t width, int32_t iterations);

}  // namespace base

#endif  // KORVANE_BASE_STENCIL_ARITHMETIC_H_
