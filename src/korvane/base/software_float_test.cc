/*
 * Checks the split into exponent and mantissa, the way back, and what gets lost.
 */
#include "korvane/base/software_float.h"

#include <cmath>
#include <limits>

#include "gtest/gtest.h"

namespace base {
namespace {

TEST(SoftwareFloatTest, SplitsAndJoins) {
  const SoftwareFloat split(-0.75f);
  EXPECT_EQ(split.exponent, 126);
  EXPECT_EQ(split.mantissa, -0x6000);
  for (float value : {0.0f, 1.0f, -0.75f, 1e30f, 3.125f}) {
    // The cut loses less than 2^-14, about 6.1e-5, of the value. For 0 the tolerance is 0, so it
    // must return exactly.
    EXPECT_NEAR(SoftwareFloat(value).ToFloat(), value, std::abs(value) * 1e-4)
        << value;
  }
}

TEST(SoftwareFloatTest, CutsOffTheLastBitsAndSubnormalNumbers) {
  // Epsilon is the lowest of the 23 fraction bits, one of the 9 that are dropped.
  EXPECT_EQ(
      SoftwareFloat(1.0f + std::numeric_limits<float>::epsilon()).ToFloat(),
      1.0f);
  EXPECT_EQ(SoftwareFloat(std::numeric_limits<float>::denorm_min()).mantissa,
            0);
}

TEST(SoftwareFloatDeathTest, RefusesAMantissaWithoutMagnitude) {
  EXPECT_DEATH(SoftwareFloat(127, -32768).ToFloat(), "mantissa");
}

}  // namespace
}  // namespace base
