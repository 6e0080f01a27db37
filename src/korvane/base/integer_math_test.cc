/*
 * Tests the integer helpers mainly around negative numbers, where the division of C++ rounds
 * towards 0. Ratios and congruent numbers are compared with their definitions over small ranges,
 * the rest with single values.
 */
#include "korvane/base/integer_math.h"

#include <cstdint>

#include "gtest/gtest.h"

namespace base {
namespace {

TEST(IntegerMathTest, RatiosRoundDownAndUpForAllSigns) {
  for (int64_t a = -9; a <= 9; ++a) {
    for (int64_t b : {-4, -3, -1, 1, 2, 5}) {
      SCOPED_TRACE(testing::Message() << a << " / " << b);
      const int64_t floor = FloorOfRatio(a, b);
      const int64_t remainder = remainder_round_minus_inf(a, b);
      // Together with the range of the remainder below, this equation allows just one quotient, so
      // the floor needs no expected values of its own.
      EXPECT_EQ(a, floor * b + remainder);
      EXPECT_TRUE(b > 0 ? 0 <= remainder && remainder < b
                        : b < remainder && remainder <= 0);
      EXPECT_EQ(CeilOfRatio(a, b), remainder == 0 ? floor : floor + 1);
    }
  }
}

TEST(IntegerMathTest, RoundsToTheNearestCongruentNumber) {
  for (int64_t x = -20; x <= 20; ++x) {
    for (int32_t remainder = 0; remainder < 7; ++remainder) {
      // Walks one step at a time to the nearest match. Comparing % with 0 works for negative
      // differences too.
      int64_t down = x, up = x;
      while ((down - remainder) % 7 != 0) --down;
      while ((up - remainder) % 7 != 0) ++up;
      EXPECT_EQ(RoundDownToCongruent(x, 7, remainder), down) << x;
      EXPECT_EQ(RoundUpToCongruent(x, 7, remainder), up) << x;
    }
  }
}

TEST(IntegerMathTest, DivisorsAndMultiples) {
  EXPECT_EQ(GreatestCommonDivisor(12, -18), 6);
  EXPECT_EQ(GreatestCommonDivisor(0, -5), 5);
  // Needs all 64 bits: cut to 32, the second number would be 0 and the answer 3.
  EXPECT_EQ(GreatestCommonDivisor(3, int64_t{1} << 62), 1);
  EXPECT_EQ(LeastCommonMultiple(4, 6), 12);
  EXPECT_EQ(LeastCommonMultiple(0, 0), 0);
}

TEST(IntegerMathTest, PowersOfTwo) {
  EXPECT_TRUE(is_power_of_two(1));
  EXPECT_TRUE(is_power_of_two(int64_t{1} << 62));
  EXPECT_FALSE(is_power_of_two(0));
  EXPECT_FALSE(is_power_of_two(-4));
  EXPECT_FALSE(is_power_of_two(6));
  EXPECT_EQ(Log2Floor(1), 0);
  EXPECT_EQ(Log2Floor(1023), 9);
}

TEST(IntegerMathDeathTest, RefusesWhatHasNoAnswer) {
  // The expected texts are the conditions as the CHECK macros print them.
  EXPECT_DEATH(ExactRatio(7, 2), "0 == a % b");
  EXPECT_DEATH(Log2Floor(0), "v > 0");
  EXPECT_DEATH(RoundUpToCongruent(0, 4, 4), "remainder < modulo");
  EXPECT_DEATH(RoundDownToCongruent(0, 4, -1), "remainder >= 0");
}

TEST(ExtendBitsTest, ReadsLowBitsWithOrWithoutSign) {
  // The ninth bit lies outside the width and is ignored.
  EXPECT_EQ(ExtendBits(0x1FF, 8, true), -1);
  EXPECT_EQ(ExtendBits(-1, 8, false), 255);
  EXPECT_EQ(ExtendBits(0x7FFF, 16, true), 0x7FFF);
  // At full width the value comes back unchanged, even when read without a sign.
  EXPECT_EQ(ExtendBits(-5, 64, false), -5);
}

}  // namespace
}  // namespace base
