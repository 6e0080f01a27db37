#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_CONVERT_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_CONVERT_H_

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Namespace.h"

FACE_NAMESPACE_BEGIN

// From floating point to integers, the same on every processor: a plain cast is
// undefined beyond the limits, and lrintf's result has 64 bits on some
// machines.

// Cuts the fraction off and stops at the limits. Not-a-number gives 0.
int32 ebs_toInt32(double valueA);
int64 ebs_toInt64(double valueA);
// To the nearest, ties to even; stops at the limits.
int32 ebs_roundAnyToInt32(double valueA);
// Usual numbers take a short way: next to 1.5 * 2 ^ 52 there is no room for a
// fraction.
inline int32 ebs_roundToInt32(double valueA) {
  constexpr double kWhole = 6755399441055744.0;
  if (valueA > -2147483648.0 && valueA < 2147483647.0) {
    return static_cast<int32>((valueA + kWhole) - kWhole);
  }
  return ebs_roundAnyToInt32(valueA);
}
// To the nearest, ties to even, and of that the low 16 bits: angles wrap
// around.
int16 ebs_toInt16(double valueA);

// The logarithm of a power of two. Anything else raises ert_RangeError.
int32 ebs_safeLog2(int32 widthA);

// Whether two numbers agree to one part in ten thousand. Zero equals only zero.
template <typename Float>
bool ebs_almostEqual(Float aA, Float bA) {
  return std::abs(aA - bA) <=
         std::max(std::abs(aA), std::abs(bA)) * Float(0.0001);
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_CONVERT_H_
