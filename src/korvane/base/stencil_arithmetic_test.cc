/*
 * Compares the simulated instructions with fixed results and with ordinary arithmetic, mostly at a
 * register width of 16.
 */
#include "korvane/base/stencil_arithmetic.h"

#include <cmath>
#include <cstdint>

#include "gtest/gtest.h"

namespace base {
namespace {

TEST(StencilArithmeticTest, CountsLeadingZerosInTheRegister) {
  EXPECT_EQ(CountLeadingZeros(1, 16), 15);
  // Bit 16 lies outside the register, so the value counts as 0.
  EXPECT_EQ(CountLeadingZeros(0x10000, 16), 16);
  EXPECT_EQ(CountLeadingZeros(0x8000, 16), 0);
  EXPECT_EQ(CountLeadingZeros(1, 64), 63);
}

TEST(StencilArithmeticTest, DividesInAsManyStepsAsBits) {
  for (const uint64_t dividend : {0, 1, 7, 1000, 65535}) {
    for (const uint64_t divisor : {1, 3, 255, 40000}) {
      uint64_t high = 0, low = dividend;
      for (int i = 0; i < 16; ++i) {
        // Shifted left by the width, the divisor lines up with the high half, where the remainder
        // builds up.
        DivideIteration(&high, &low, divisor << 16, 16);
      }
      EXPECT_EQ(low, dividend / divisor) << dividend << " / " << divisor;
      EXPECT_EQ(high, dividend % divisor) << dividend << " / " << divisor;
    }
  }
}

TEST(StencilArithmeticTest, FixedNumbersAreRounded) {
  // 1.2 * 32768 is 39321.6.
  EXPECT_EQ(FloatToFixed(15, 1.2f), 39322);
  EXPECT_EQ(FloatToFixed(1, -0.75f), -2);
}

TEST(StencilArithmeticTest, ReciprocalSqrtIsExactToTheBit) {
  EXPECT_EQ(ReciprocalSqrt(3, 16, 2), 37810);
  // The exact result would be 32768: these numbers are those of the approximation after two
  // iterations.
  EXPECT_EQ(ReciprocalSqrt(4, 16, 2), 32464);
  EXPECT_EQ(ReciprocalSqrt(100, 16, 2), 6548);
  // Registers have no sign.
  EXPECT_EQ(ReciprocalSqrt(static_cast<uint64_t>(-100), 16, 2),
            ReciprocalSqrt(65436, 16, 2));
}

TEST(StencilArithmeticTest, ReciprocalSqrtIsCloseForAllValues) {
  // For 1 the result would be 65536, too large for uint16_t.
  for (uint32_t value = 2; value < 65536; ++value) {
    const double root = 65536 / std::sqrt(value);
    // The 4 leaves room for small results: for 65535 the root is about 256, and 2 percent of it
    // only about 5.
    ASSERT_NEAR(ReciprocalSqrt(value, 16, 2), root, root * 0.02 + 4) << value;
  }
}

}  // namespace
}  // namespace base
