#include "base/half_float.h"

#include <cstring>

uint16_t FloatToHalf(float value) {
  uint32_t bits;
  std::memcpy(&bits, &value, sizeof(bits));
  const uint32_t sign = bits >> 16 & 0x8000;
  const int32_t exponent = static_cast<int32_t>(bits >> 23 & 0xff) - 127;
  const uint32_t mantissa = bits & 0x7fffff;
  uint32_t half;
  if (exponent < -24) {
    half = 0;
  } else if (exponent < -14) {  // Subnormal: the leading 1 becomes visible.
    half = (0x800000 | mantissa) >> (-exponent - 1);
  } else if (exponent <= 15) {
    half = (exponent + 15) << 10 | mantissa >> 13;
  } else if (exponent < 128) {
    half = 0x7c00;
  } else {  // Infinity or not a number.
    half = 0x7c00 | mantissa >> 13;
  }
  return static_cast<uint16_t>(sign | half);
}
