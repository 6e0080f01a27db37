/*
 * Turns floating-point numbers into integers with a defined result for any input, and takes
 * logarithms of powers of two. The conversions end in one template that handles not-a-number and
 * both limits before it casts.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

#include <cmath>
#include <limits>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

namespace {

template <typename Int>
Int saturate(double valueA) {
  // The double nearest to the upper limit may already lie beyond it.
  constexpr double kBeyond = 2.0 * (std::numeric_limits<Int>::max() / 2 + 1);
  // Comes first: not-a-number fails both comparisons below and would reach the cast.
  if (std::isnan(valueA)) return 0;
  if (valueA >= kBeyond) return std::numeric_limits<Int>::max();
  // -kBeyond is itself a valid Int, hence < here but >= above. For int32 kBeyond is 2147483648.
  if (valueA < -kBeyond) return std::numeric_limits<Int>::min();
  return static_cast<Int>(valueA);
}

}  // namespace

int32 ebs_toInt32(double valueA) { return saturate<int32>(valueA); }

int64 ebs_toInt64(double valueA) { return saturate<int64>(valueA); }

int32 ebs_roundAnyToInt32(double valueA) {
  return saturate<int32>(std::nearbyint(valueA));
}

int16 ebs_toInt16(double valueA) {
  // Stops at the int32 limits before the high bits are dropped, so 32768 becomes -32768.
  return static_cast<int16>(ebs_roundToInt32(valueA));
}

int32 ebs_safeLog2(int32 widthA) {
  if (widthA <= 0) {
    throw ert_RangeError("int32 ebs_safeLog2( int32 widthA ): widthA = %i <= 0",
                         widthA);
  }
  int32 log = 0;
  while (widthA >> log > 1) ++log;
  // The loop leaves the logarithm rounded down: 12 gives 3, and 1 << 3 is 8, not 12.
  if (widthA != 1 << log) {
    throw ert_RangeError(
        "int32 ebs_safeLog2( int32 widthA ): widthA = %i is not power of 2",
        widthA);
  }
  return log;
}

FACE_NAMESPACE_END
