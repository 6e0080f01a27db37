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
  for (const auto& c : cases) {
    EXPECT_EQ(FloatToHalf(c.value), c.half) << c.value;
  }
}

}  // namespace
