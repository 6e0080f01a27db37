/*
 * Converts between a float and a 16-bit exponent and mantissa by moving bits, which memcpy copies
 * out of the float and back.
 */
#include "korvane/base/software_float.h"

#include <cstdlib>
#include <cstring>
#include <limits>

#include "base/check.h"

namespace base {

SoftwareFloat::SoftwareFloat(float value) : exponent(0), mantissa(0) {
  uint32_t bits;
  std::memcpy(&bits, &value, sizeof(bits));
  exponent = bits >> 23 & 0xff;
  if (exponent == 0) return;
  // -0.75 has the fraction 0x400000; its top 14 bits are 0x2000, and the implied leading 1 makes
  // that 0x6000.
  const auto magnitude = static_cast<int16_t>((bits >> 9 & 0x3fff) | 0x4000);
  mantissa = bits >> 31 != 0 ? -magnitude : magnitude;
}

float SoftwareFloat::ToFloat() const {
  // Its magnitude does not fit into 15 bits.
  CHECK_NE(mantissa, std::numeric_limits<int16_t>::min());
  // Without this, exponent 127 and mantissa 0 would join to 1.
  if (mantissa == 0) return 0;
  const uint32_t fraction = std::abs(mantissa) & 0x3fff;
  const uint32_t bits =
      (mantissa < 0 ? 1u << 31 : 0) | (exponent & 0xffu) << 23 | fraction << 9;
  float value;
  std::memcpy(&value, &bits, sizeof(value));
  return value;
}

}  // namespace base
