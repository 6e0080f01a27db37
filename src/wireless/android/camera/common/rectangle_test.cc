/*
 * Checks the margin constructor and the signed distance, the latter through a table of points
 * around one 10 x 10 square. An inverted rectangle has its own test, because a result that is not
 * a number cannot be compared for equality.
 */
#include "wireless/android/camera/common/rectangle.h"

#include <cmath>
#include <string>

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace common {
namespace {

TEST(RectangleTest, MarginCutsTheSameFractionFromEverySide) {
  const Rectangle box(4000, 3000, 0.1f);
  EXPECT_FLOAT_EQ(box.left, 400);
  EXPECT_FLOAT_EQ(box.right, 3600);
  EXPECT_FLOAT_EQ(box.top, 300);
  EXPECT_FLOAT_EQ(box.bottom, 2700);
}

TEST(RectangleDeathTest, MarginsMustLeaveSomething) {
  const std::string text = "margin >= 0.0f && margin < 0.5f";
  EXPECT_DEATH(Rectangle(4000, 3000, 0.5f), text);
  EXPECT_DEATH(Rectangle(4000, 3000, -0.01f), text);
  // Not a number is neither at least 0 nor below 0.5, so it dies with the same message.
  EXPECT_DEATH(Rectangle(4000, 3000, NAN), text);
}

// The name becomes part of the test's name, so it must be unique and made of letters, digits or
// underscores.
struct DistanceCase {
  const char* name;
  Vector2_32f point;
  float distance;
};

class SignedDistanceTest : public testing::TestWithParam<DistanceCase> {};

TEST_P(SignedDistanceTest, MeasuresToTheNearestSideOrCorner) {
  const DistanceCase& c = GetParam();
  EXPECT_FLOAT_EQ(SignedDistance(Rectangle(0, 10, 0, 10), c.point), c.distance);
}

INSTANTIATE_TEST_SUITE_P(
    Rectangle, SignedDistanceTest,
    testing::Values(DistanceCase{"Centre", {5, 5}, -5},
                    DistanceCase{"NearTheTop", {5, 2}, -2},
                    DistanceCase{"OnTheBorder", {10, 5}, 0},
                    DistanceCase{"RightOf", {13, 5}, 3},
                    DistanceCase{"Above", {5, -2}, 2},
                    DistanceCase{"BeyondACorner", {13, 14}, 5}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(SignedDistanceTest, InvertedRectangleHasNone) {
  // The point lies 5 beyond the left side at 10 and also 5 beyond the right side at 0, which no
  // valid rectangle allows.
  EXPECT_TRUE(std::isnan(SignedDistance(Rectangle(10, 0, 0, 10), {5, 5})));
}

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
