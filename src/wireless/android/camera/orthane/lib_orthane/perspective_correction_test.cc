/*
 * Checks the radius mapping, the search, the focal length and the weights against values that can
 * be worked out by hand.
 */
#include "wireless/android/camera/orthane/lib_orthane/perspective_correction.h"

#include <cmath>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace orthane {
namespace {

TEST(StereographicalMappingTest, CompressesBeyondTheFixedRadius) {
  const StereographicalMapping mapping(1000, 1000, 0);
  EXPECT_EQ(mapping(0), 0);
  // Inside the fixed radius points move outwards, beyond it inwards: 2000 comes in to about 1492.
  EXPECT_NEAR(mapping(500), 569.92f, 0.01f);
  EXPECT_NEAR(mapping(1000), 1000, 0.01f);
  EXPECT_NEAR(mapping(2000), 1492.07f, 0.01f);
}

TEST(StereographicalMappingTest, IsWeakerWithStrength) {
  const StereographicalMapping half(1000, 1000, 0.5f);
  // Strength is the share of the unchanged radius, so 0.5 gives the mean of both.
  EXPECT_NEAR(half(500), (500 + 569.92f) / 2, 0.01f);
  EXPECT_NEAR(half(1000), 1000, 0.01f);
  EXPECT_EQ(StereographicalMapping(1000, 1000, 1)(500), 500);
}

TEST(SearchRadiusTest, FindsTheFirstRadiusBeyondTheTarget) {
  const auto identity = [](float radius) { return radius; };
  // 100 itself is not beyond the target, so the next step is the answer.
  EXPECT_EQ(SearchRadius(identity, 100, 1, 3), 101);
  // Tries 0, 30, 60, 90 and 120.
  EXPECT_EQ(SearchRadius(identity, 100, 30, 3), 120);
  // The search starts in the centre.
  EXPECT_EQ(SearchRadius([](float) { return 1e3f; }, 100, 1, 3), 0);
}

TEST(SearchRadiusTest, GivesUpFarOut) {
  const auto half = [](float radius) { return radius / 2; };
  // 200 maps to exactly 100, which is not enough; 201 maps to 100.5.
  EXPECT_EQ(SearchRadius(half, 100, 1, 3), 201);
  base::LogCapture log;
  // Now the search ends before 2 * 100 = 200, just short of the answer above.
  EXPECT_EQ(SearchRadius(half, 100, 1, 2), std::nullopt);
  EXPECT_THAT(log.Infos(), testing::ElementsAre("Search failed."));
}

TEST(FocalLengthFromFovTest, MeasuresFromCornerToCorner) {
  EXPECT_NEAR(FocalLengthFromFov(90, 4000, 3000), 2500, 0.01f);
  // The tangent of half the angle, 30 degrees, is 1 / sqrt(3).
  EXPECT_NEAR(FocalLengthFromFov(60, 4000, 3000), 2500 * std::sqrt(3.0f),
              0.01f);
}

TEST(PerspectiveWeightsTest, RiseAroundTheCentreRadius) {
  // The centre of 101 x 81 pixels is (50, 40), at vertex (5, 4).
  const common::Plane<float, 1> weights =
      PerspectiveWeights({101, 81}, 20, 5, {11, 9}, {10, 10});
  ASSERT_EQ(weights.Size(), (common::Vector2_32i{11, 9}));
  // At the centre the radius is 0, which is 20 / 5 = 4 softnesses inside the centre radius.
  EXPECT_FLOAT_EQ(weights.At(5, 4), 1 / (1 + std::exp(4.0f)));
  // This vertex is at pixel (50, 20), exactly 20 from the centre.
  EXPECT_FLOAT_EQ(weights.At(5, 2), 0.5f);
  // Pixel (80, 40) is 30 from the centre, two softnesses outside.
  EXPECT_FLOAT_EQ(weights.At(8, 4), 1 / (1 + std::exp(-2.0f)));
}

}  // namespace
}  // namespace orthane
}  // namespace wireless_android_camera
