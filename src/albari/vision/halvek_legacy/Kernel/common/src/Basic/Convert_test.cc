/*
 * Checks the conversions at the places where they change their behaviour: at the integer limits,
 * at ties, at not-a-number and where 16 bits wrap around. The logarithm is tried with powers of
 * two and with numbers that have none.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(ConvertTest, CutsFractionsAndStopsAtTheLimits) {
  EXPECT_EQ(ebs_toInt32(-2.7), -2);
  EXPECT_EQ(ebs_toInt32(3.9e10), 2147483647);
  EXPECT_EQ(ebs_toInt32(-3.9e10), -2147483647 - 1);
  // Half below the smallest int32, so the fraction is cut off or the limit applies; both give the
  // same number.
  EXPECT_EQ(ebs_toInt32(-2147483648.5), -2147483647 - 1);
  EXPECT_EQ(ebs_toInt32(NAN), 0);
  EXPECT_EQ(ebs_toInt64(1e30), 9223372036854775807);
  EXPECT_EQ(ebs_toInt64(-1e30), -9223372036854775807 - 1);
}

TEST(ConvertTest, RoundsTiesToEven) {
  EXPECT_EQ(ebs_roundToInt32(2.5), 2);
  EXPECT_EQ(ebs_roundToInt32(3.5), 4);
  EXPECT_EQ(ebs_roundToInt32(-0.6), -1);
  EXPECT_EQ(ebs_roundToInt32(std::nan("")), 0);
  // Around both limits the values pass from the short way to ebs_roundAnyToInt32 and must not show
  // it. Steps of 0.125 are exact in a double and include the ties.
  for (const double limit : {-2147483648.0, 0.0, 2147483647.0}) {
    for (double value = limit - 3; value < limit + 3; value += 0.125) {
      const double whole = std::nearbyint(value);
      EXPECT_EQ(ebs_roundToInt32(value),
                std::min(std::max(whole, -2147483648.0), 2147483647.0))
          << value;
    }
  }
}

TEST(ConvertTest, WrapsTo16Bits) {
  EXPECT_EQ(ebs_toInt16(32768), -32768);
  // Rounds to 65537, which is 65536 + 1.
  EXPECT_EQ(ebs_toInt16(65537.4), 1);
  EXPECT_EQ(ebs_toInt16(1e20), -1);  // The low bits of the largest int32.
}

TEST(ConvertTest, TakesLogarithmsOfPowersOfTwoOnly) {
  EXPECT_EQ(ebs_safeLog2(1), 0);
  EXPECT_EQ(ebs_safeLog2(1 << 30), 30);
  EXPECT_THROW(ebs_safeLog2(0), ert_RangeError);
  EXPECT_THROW(ebs_safeLog2(12), ert_RangeError);
}

}  // namespace

FACE_NAMESPACE_END
