/*
 * Checks half arithmetic against exact bit patterns, one named case per rule, and then sweeps a
 * wide range of numbers to bound the error of the two estimates. The last tests cover ordering and
 * the conversions to floats and integers.
 */
#include "korvane/base/half_arithmetic.h"

#include <cmath>

#include "base/half_float.h"
#include "gtest/gtest.h"

namespace base {
namespace {

// The result is already computed when the case is built; the test body only compares it. The name
// becomes part of the test's name.
struct Case {
  const char* name;
  uint16_t result;
  uint16_t expected;
};

class HalfArithmeticTest : public testing::TestWithParam<Case> {};

TEST_P(HalfArithmeticTest, ComputesAsTheHardware) {
  EXPECT_EQ(GetParam().result, GetParam().expected)
      << HalfToFloat(GetParam().result);
}

// Operands are raw bits: 0x3C00 is 1 and 0x4000 is 2. In SmallerIsCutOff, 0x8C00 is 12 exponents
// below 1, so its 11-bit significand is shifted out entirely. ProductOverflows is 32768 * -4,
// beyond the largest half, 65504.
INSTANTIATE_TEST_SUITE_P(
    Half, HalfArithmeticTest,
    testing::Values(
        Case{"OneAndOne", HalfAdd(0x3C00, 0x3C00), 0x4000},
        Case{"SumOfZero", HalfAdd(0x3C00, 0xBC00), 0x0000},
        Case{"SmallerIsCutOff", HalfAdd(0x3C00, 0x8C00), 0x3C00},
        Case{"SmallerIsAligned", HalfAdd(0x3C00, 0x9400), 0x3BFE},
        Case{"SubnormalIsZero", HalfAdd(0x03FF, 0x3C00), 0x3C00},
        Case{"InfinityPlusNumber", HalfAdd(0x3C00, 0xFC00), 0xFC00},
        Case{"InfinitiesCancel", HalfAdd(0x7C00, 0xFC00), 0x7FFF},
        Case{"ProductOverflows", HalfMultiply(0x7800, 0xC400), 0xFC00},
        Case{"ProductUnderflows", HalfMultiply(0x8400, 0x0400), 0x8000},
        Case{"OneThird", HalfDivide(0x3C00, 0x4200), 0x3554},
        Case{"DivisionByZero", HalfDivide(0xBC00, 0x0001), 0xFC00},
        Case{"RoundsHalfUp", HalfRound(0x3800), 0x3C00},
        Case{"RoundsDown", HalfRound(0xB400), 0x0000},
        Case{"IsWhole", HalfRound(0x6800), 0x6800},
        Case{"HalfOfOne", HalfReciprocal(0x4000), 0x37FF},
        Case{"RootOfFour", HalfReciprocalSqrt(0x4400), 0x37F8},
        Case{"RootOfZero", HalfReciprocalSqrt(0x8000), 0xFC00},
        Case{"RootOfNegative", HalfReciprocalSqrt(0xBC00), 0xFFFF}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(HalfTest, EstimatesAreCloseForAllNumbers) {
  // From the smallest number that is not 0, 2^-14, to just below 2^14, so that the reciprocals do
  // not fall under 2^-14 either.
  for (int bits = 0x0400; bits < 0x7400; ++bits) {
    const auto half = static_cast<uint16_t>(bits);
    const float value = HalfToFloat(half);
    ASSERT_EQ(FloatToHalf(value), half);
    // Multiplying by the value makes this a bound on the relative error, the same for large and
    // small numbers.
    ASSERT_NEAR(HalfToFloat(HalfReciprocal(half)) * value, 1, 0.003) << value;
    ASSERT_NEAR(HalfToFloat(HalfReciprocalSqrt(half)) * std::sqrt(value), 1,
                0.02)
        << value;
  }
}

TEST(HalfTest, KnownFloatsAreHalvesUnlessTheyNeedMoreBits) {
  EXPECT_EQ(KnownFloat(0xC100), -2.5f);
  // The same half with its sign extended.
  EXPECT_EQ(KnownFloat(0xC100 - 0x10000), -2.5f);
  EXPECT_EQ(KnownFloat(0x40200000), 2.5f);
  // A 32-bit pattern with its sign extended: it is negative, but far below the range of halves.
  EXPECT_EQ(KnownFloat(int64_t{0xC0200000} - (int64_t{1} << 32)), -2.5f);
}

TEST(HalfTest, OrdersAndConverts) {
  EXPECT_EQ(HalfOrder(0x8000), HalfOrder(0x0000));
  // -1 sorts below the smallest positive number, although its bits are the larger ones.
  EXPECT_LT(HalfOrder(0xBC00), HalfOrder(0x0400));
  EXPECT_EQ(HalfToInt(0xC500), -5);
  EXPECT_EQ(HalfToInt(0x7BFF), 65504);
  EXPECT_EQ(HalfToInt(0xFC00), INT64_MIN);
  EXPECT_TRUE(std::isnan(HalfToFloat(0x7C01)));
}

}  // namespace
}  // namespace base
