#ifndef KORVANE_BASE_SOFTWARE_FLOAT_H_
#define KORVANE_BASE_SOFTWARE_FLOAT_H_

#include <cstdint>

namespace base {

// A float in two 16-bit registers, as stencil processors compute with it:
//
//   SoftwareFloat half(0.5f);  // exponent 126, mantissa 0x4000
//
// Keeps 14 of its 23 fraction bits, and takes subnormal numbers for 0.
struct SoftwareFloat {
  SoftwareFloat(uint16_t exponent, int16_t mantissa)
      : exponent(exponent), mantissa(mantissa) {}
  explicit SoftwareFloat(float value);

  float ToFloat() const;

  uint16_t exponent;  // As in the float, biased by 127.
  int16_t mantissa;   // Signed, with the leading 1 in bit 14. 0 for 0.
};

}  // namespace base

#endif  // KORVANE_BASE_SOFTWARE_FLOAT_H_
