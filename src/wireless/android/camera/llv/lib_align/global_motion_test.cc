/*
 * Measures pictures whose motion is known, a uniform one, and radii that are too large or
 * negative.
 */
#include "wireless/android/camera/llv/lib_align/global_motion.h"

#include <cstdint>
#include <limits>

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using common::Vector2_32i;
using Luma = common::Plane<uint8_t, 1>;

// A picture that comes round at its edges, moved by (dx, dy).
Luma MakePicture(int dx, int dy) {
  Luma picture(60, 50);
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      // The added size keeps the remainder from being negative: x = 0 with dx = 3 gives 57.
      const int u = (x - dx + 60) % 60, v = (y - dy + 50) % 50;
      // At most 100 + 96, which fits a pixel.
      picture.At(x, y) = u * 37 % 101 + v * 53 % 97;
    }
  }
  return picture;
}

TEST(GlobalMotionTest, MeasuresWhereTheContentWent) {
  const Luma previous = MakePicture(0, 0);
  const Luma current = MakePicture(3, -1);
  EXPECT_EQ(CalcProjectedMotion(previous, current, 4), (Vector2_32i{3, -1}));
  EXPECT_EQ(CalcProjectedMotion(previous, current, 0), (Vector2_32i{0, 0}));
}

// All shifts differ by 0 here, so the first one tried stays.
TEST(GlobalMotionTest, PrefersTheMostNegativeOfEqualShifts) {
  Luma grey(60, 50);
  EXPECT_EQ(CalcProjectedMotion(grey, grey, 4), (Vector2_32i{-4, -4}));
}

// At radius 25 the 60 columns still leave 25 to 34 to compare, so x is measured, but the 50 rows
// leave none.
TEST(GlobalMotionTest, MeasuresNothingWithImpossibleRadius) {
  const Luma previous = MakePicture(0, 0);
  const Luma current = MakePicture(3, -1);
  // Shifts along y leave no common row.
  EXPECT_EQ(CalcProjectedMotion(previous, current, 25), (Vector2_32i{3, 0}));
  // The extreme values must not overflow on the way to 0.
  for (const int radius : {-1, 1000, std::numeric_limits<int32_t>::max(),
                           std::numeric_limits<int32_t>::min()}) {
    EXPECT_EQ(CalcProjectedMotion(previous, current, radius),
              (Vector2_32i{0, 0}))
        << radius;
  }
}

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
