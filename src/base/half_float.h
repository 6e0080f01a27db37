#ifndef BASE_HALF_FLOAT_H_
#define BASE_HALF_FLOAT_H_

#include <cstdint>

// The bits of a number in half precision, as GPUs store it. Cuts off what does
// not fit.
uint16_t FloatToHalf(float value);

// mantissa * 2^(exponent - 10), as image processors compute it: cuts off what
// does not fit, and what is too small for a normal number becomes 0. The
// mantissa must not be negative; without one, the sign is lost.
uint16_t MakeHalf(bool negative, int64_t mantissa, int64_t exponent);

// From 65536 on, infinity.
uint16_t IntToHalf(int64_t value);

#endif  // BASE_HALF_FLOAT_H_
