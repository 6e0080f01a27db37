/*
 * Compares exact bit patterns at the edges of the half format, where the conversions change from
 * zero to subnormal, normal and infinite results.
 */
#include "base/half_float.h"

#include <cmath>
#include <limits>

#include "gtest/gtest.h"

namespace {

TEST(FloatToHalfTest, CutsOffWhatDoesNotFit) {
  const struct {
    float value;
    uint16_t half;
  } cases[] = {{0.0f, 0x0000},
               {-0.0f, 0x8000},
               {1.0f, 0x3c00},
               {-2.0f, 0xc000},
               {1.99999f, 0x3fff},
               {65504.0f, 0x7bff},
               {65535.0f, 0x7bff},
               {1e6f, 0x7c00},
               {-std::numeric_limits<float>::infinity(), 0xfc00},
               {std::numeric_limits<float>::quiet_NaN(), 0x7e00},
               {std::ldexp(1.0f, -14), 0x0400},
               {std::ldexp(1.5f, -15), 0x0300},
               {std::ldexp(1.9f, -24), 0x0001},
               {std::ldexp(1.9f, -25), 0x0000},
               {-1e-10f, 0x8000}};
  // 65535 still gives 0x7bff, the largest finite half, 65504, because rounding up would make it
  // infinite. 1.9 * 2^-24 likewise falls to the smallest subnormal, 1.
  for (const auto& c : cases) {
    EXPECT_EQ(FloatToHalf(c.value), c.half) << c.value;
  }
}

TEST(MakeHalfTest, HasNoSubnormals) {
  const struct {
    bool negative;
    int64_t mantissa, exponent;
    uint16_t half;
  } cases[] = {{false, 1, 10, 0x3c00},
               {true, 0x7ff, 0, 0xbfff},
               {false, 0xfff, -1, 0x3fff},
               {true, 0, 10, 0x0000},
               {false, 1, -4, 0x0400},
               {true, 1, -5, 0x8000},
               {false, 1, 26, 0x7c00},
               {true, 1, std::numeric_limits<int64_t>::max(), 0xfc00},
               {false, 1, std::numeric_limits<int64_t>::min(), 0x0000}};
  // 1 * 2^(-4 - 10) is the smallest normal half, 0x0400; one exponent lower only the sign is left.
  // The extreme exponents would overflow if the mantissa's top bit were added to them unchecked.
  for (const auto& c : cases) {
    EXPECT_EQ(MakeHalf(c.negative, c.mantissa, c.exponent), c.half)
        << c.mantissa << " * 2^" << c.exponent << " / 1024";
  }
}

TEST(MakeHalfDeathTest, RefusesNegativeMantissas) {
  EXPECT_DEATH(MakeHalf(false, -1, 0), "mantissa >= 0");
}

TEST(IntToHalfTest, CutsOffWhatDoesNotFit) {
  EXPECT_EQ(IntToHalf(0), 0);
  EXPECT_EQ(IntToHalf(1), 0x3c00);
  EXPECT_EQ(IntToHalf(-2), 0xc000);
  EXPECT_EQ(IntToHalf(65535), 0x7bff);
  EXPECT_EQ(IntToHalf(65536), 0x7c00);
  // The magnitude 2^63 does not fit into int64_t, so this covers the negation as well as the
  // infinite result.
  EXPECT_EQ(IntToHalf(std::numeric_limits<int64_t>::min()), 0xfc00);
}

}  // namespace
