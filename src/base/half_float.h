#ifndef BASE_HALF_FLOAT_H_
#define BASE_HALF_FLOAT_H_

#include <cstdint>

// The bits of a number in half precision, as GPUs store it. Cuts off what does
// not fit.
uint16_t FloatToHalf(float value);

#endif  // BASE_HALF_FLOAT_H_
