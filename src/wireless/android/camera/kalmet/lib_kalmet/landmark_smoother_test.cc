/*
 * Feeds frames through a smoother with default options and checks the places that come out. The
 * expectations rest on a window of five frames: the tests fill the history first, since a shorter
 * one lets frames through as they are. The fixture gives each test a smoother of its own, with an
 * empty history.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/landmark_smoother.h"

#include <cmath>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

using testing::IsEmpty;
using testing::SizeIs;

using Landmarks = LandmarkSmoother::Landmarks;

constexpr float kAspectRatio = 2;

class LandmarkSmootherTest : public testing::Test {
 protected:
  LandmarkSmoother smoother_ = {KalmetOptimizationOptions(), kAspectRatio};
};

TEST_F(LandmarkSmootherTest, AveragesNearPlacesOfFiveFrames) {
  for (int frame = 0; frame < 4; ++frame) {
    // Too few frames: as they come.
    EXPECT_EQ(smoother_.Smooth({{0.5f, 0.5f, 1}})[0].x(), 0.5f);
  }
  // 0.002 to the right and 0.003 down, which is 0.0015 in picture widths: the
  // old places are 0.0025 away.
  const Landmarks smooth = smoother_.Smooth({{0.502f, 0.503f, 1}});
  // The four old places weigh about 1.6 together, so the newest has about 0.385 of the mean and x
  // becomes about 0.50077.
  double old_weight = 0;
  for (int age = 1; age < 5; ++age) {
    old_weight += std::exp(-age / 18.0) * std::exp(-0.0025 / 0.0032);
  }
  const double part = 1 / (1 + old_weight);
  EXPECT_NEAR(smooth[0].x(), 0.5 + 0.002 * part, 1e-6);
  EXPECT_NEAR(smooth[0].y(), 0.5 + 0.003 * part, 1e-6);
  EXPECT_EQ(smooth[0].z(), 1);
}

TEST_F(LandmarkSmootherTest, FollowsJumpsAtOnce) {
  for (int frame = 0; frame < 5; ++frame) smoother_.Smooth({{0.5f, 0.5f, 1}});
  // Old places 0.2 away weigh about exp(-62.5) each, far too little to show within the tolerance.
  EXPECT_NEAR(smoother_.Smooth({{0.7f, 0.5f, 1}})[0].x(), 0.7f, 1e-6);
}

TEST_F(LandmarkSmootherTest, ForgetsWhatWasBeforeTheFaceWasLost) {
  for (int frame = 0; frame < 5; ++frame) smoother_.Smooth({{0.5f, 0.5f, 1}});
  EXPECT_THAT(smoother_.Smooth({}), IsEmpty());
  // The history is full again here, so it is the empty frame that stops the averaging.
  EXPECT_FLOAT_EQ(smoother_.Smooth({{0.501f, 0.5f, 1}})[0].x(), 0.501f);
}

TEST_F(LandmarkSmootherTest, MixesNoNeighboursWhereOneIsMissing) {
  const Landmarks face = {{0.5f, 0.5f, 1}, {0.502f, 0.5f, 1}};
  for (int frame = 0; frame < 5; ++frame) smoother_.Smooth(face);
  // If the missing landmark were dropped before averaging, the other would meet old places of its
  // neighbour, 0.002 away and weighing about exp(-0.625) each, and be pulled to the left.
  const Landmarks rest = smoother_.Smooth({{}, face[1]});
  ASSERT_THAT(rest, SizeIs(1));
  EXPECT_FLOAT_EQ(rest[0].x(), 0.502f);
}

TEST_F(LandmarkSmootherTest, ManagesWithOtherNumbersOfLandmarks) {
  for (int frame = 0; frame < 5; ++frame) smoother_.Smooth({{0.5f, 0.5f, 1}});
  const Landmarks more = smoother_.Smooth({{0.5f, 0.5f, 1}, {0.6f, 0.5f, 1}});
  ASSERT_THAT(more, SizeIs(2));
  EXPECT_FLOAT_EQ(more[1].x(), 0.6f);
  EXPECT_THAT(smoother_.Smooth({{0.5f, 0.5f, 1}}), SizeIs(1));
}

}  // namespace
}  // namespace kalmet
}  // namespace wireless_android_camera
