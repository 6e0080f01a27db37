/*
 * Checks the corner order, the refusals and the measurements of Quad with small integer
 * coordinates that can be followed by hand. Refusals are tested by reading the points afterwards,
 * which must be those from before the call.
 */
#include "wireless/android/camera/common/quad.h"

#include <cmath>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace common {
namespace {

using ::testing::ElementsAre;
using ::testing::FloatNear;

TEST(QuadTest, StartsAsTheUnitQuad) {
  EXPECT_THAT(Quad().Points(), ElementsAre(-1, -1, 1, -1, -1, 1, 1, 1));
}

TEST(QuadTest, TakesExactlyFourCorners) {
  Quad quad;
  // Seven fives are one number short; a partial copy would show up as fives in the next check.
  EXPECT_FALSE(quad.Set(std::vector<float>(7, 5)));
  EXPECT_THAT(quad.Points(), ElementsAre(-1, -1, 1, -1, -1, 1, 1, 1));
  EXPECT_TRUE(quad.Set({0, 1, 10, 0, 1, 9, 9, 10}));
  EXPECT_EQ(quad.Corner(2), (Vector2_32f{1, 9}));
  Quad other;
  EXPECT_TRUE(other.Set(quad));
  EXPECT_EQ(other.Points(), quad.Points());
}

TEST(QuadTest, TakesOnlyValidRectangles) {
  Quad quad;
  ASSERT_TRUE(quad.SetTo(Rectangle(0, 10, 0, 5)));
  // In turn: left beyond right, top equal to bottom, and a side that is not a number. The corners
  // of the first rectangle must outlast all three.
  EXPECT_FALSE(quad.SetTo(Rectangle(10, 0, 0, 5)));
  EXPECT_FALSE(quad.SetTo(Rectangle(0, 10, 5, 5)));
  EXPECT_FALSE(quad.SetTo(Rectangle(0, NAN, 0, 5)));
  EXPECT_THAT(quad.Points(), ElementsAre(0, 0, 10, 0, 0, 5, 10, 5));
}

TEST(QuadTest, TranslateMovesEveryCorner) {
  Quad quad;
  quad.Translate(2, -1);
  EXPECT_THAT(quad.Points(), ElementsAre(1, -2, 3, -2, 1, 0, 3, 0));
}

TEST(QuadTest, InnerBoundingBoxLiesBetweenTheSides) {
  Quad quad;
  // The sides slant, so each edge of the box comes from a different corner: left from 2, top from
  // 0, right from 3 and bottom from 2.
  ASSERT_TRUE(quad.Set({0, 1, 10, 0, 1, 9, 9, 10}));
  Rectangle box;
  quad.InnerBoundingBox(&box);
  EXPECT_EQ(box.left, 1);
  EXPECT_EQ(box.right, 9);
  EXPECT_EQ(box.top, 1);
  EXPECT_EQ(box.bottom, 9);
}

TEST(QuadTest, AnglesRunAroundTheOutline) {
  Quad quad;
  // 90 degrees at the top, 45 at the bottom left, 135 at the bottom right.
  ASSERT_TRUE(quad.Set({0, 0, 1, 0, 0, 2, 1, 1}));
  const float pi = std::acos(-1.0f);
  // Corner 3 at (1, 1) comes third. It sees its neighbours along (0, -1) and (-1, 1), hence the
  // 135 degrees before the 45 of corner 2.
  EXPECT_THAT(
      quad.InteriorAngles(),
      ElementsAre(FloatNear(pi / 2, 1e-6f), FloatNear(pi / 2, 1e-6f),
                  FloatNear(pi * 3 / 4, 1e-6f), FloatNear(pi / 4, 1e-6f)));
}

TEST(QuadDeathTest, InnerBoundingBoxNeedsAnOutput) {
  EXPECT_DEATH(Quad().InnerBoundingBox(nullptr),
               "inner_bounding_box != nullptr");
}

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
