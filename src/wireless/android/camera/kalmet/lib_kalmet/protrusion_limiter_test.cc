/*
 * Runs the limiter on a frame of 640 by 360 pixels and checks the margin it measures, the poses it
 * gives back and the errors it logs. The limiter keeps references to the options, cameras and
 * timer, so these live in the fixture or are declared before it. The cameras are filled in first,
 * because the limiter's constructor reads them.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/protrusion_limiter.h"

#include <cmath>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "wireless/android/camera/eis/lib_eis/camera_projection.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

using eis::Quaternion;
using testing::ElementsAre;

constexpr int kWidth = 640;
constexpr int kHeight = 360;

Quaternion Turn(float angle) {
  Quaternion rotation;
  eis::AxisAngleToQuaternion({0, 1, 0}, angle, &rotation);
  return rotation;
}

class ProtrusionLimiterTest : public testing::Test {
 protected:
  // The real camera turns by an angle while it reads the frame.
  explicit ProtrusionLimiterTest(float turn = 0) {
    cameras_.frame_size = {kWidth, kHeight};
    cameras_.virtual_intrinsics =
        eis::MakeIntrinsicMatrix(450, cameras_.frame_size, {});
    // Spreads the turn evenly around zero: 0.4 gives -0.2 for the first row and 0.2 for the last.
    // With 0, all rows match the unturned virtual camera.
    for (int row = 0; row < 12; ++row) {
      cameras_.row_projections.push_back(eis::MakeProjectionMatrix(
          Turn(turn * (static_cast<float>(row) / 11 - 0.5f)),
          cameras_.virtual_intrinsics));
    }
  }

  KalmetOptimizationOptions options_;
  FrameCameras cameras_;
  BudgetTimer timer_{false};
};

TEST_F(ProtrusionLimiterTest, MeasuresTheMarginThatIsLeft) {
  const ProtrusionLimiter limiter(options_, cameras_, timer_);
  EXPECT_NEAR(limiter.Measure({}), -0.075f, 1e-4f);
  // 64 of 640 pixels are 0.1 of the width, and -0.075 + 0.1 = 0.025.
  EXPECT_NEAR(limiter.Measure({{}, {64, 0}}), 0.025f, 1e-4f);
}

TEST_F(ProtrusionLimiterTest, KeepsAsMuchOfThePoseAsFits) {
  const ProtrusionLimiter limiter(options_, cameras_, timer_);
  VirtualPose pose = {Turn(0.2f), {40, 0}};
  ASSERT_TRUE(limiter.Limit({}, &pose));
  // The offset fits by itself.
  EXPECT_FLOAT_EQ(pose.offset.x(), 40);
  // The offset takes 40 / 640 = 0.0625 of the 0.075 available, and the turn uses up the rest but
  // for the search tolerance.
  EXPECT_GT(limiter.Measure(pose), -0.001f);
  EXPECT_LE(limiter.Measure(pose), 0);

  pose = {Turn(0.001f), {96, 0}};
  ASSERT_TRUE(limiter.Limit({}, &pose));
  // The margin of 0.075 is 48 of 640 pixels, half of the offset asked for.
  EXPECT_NEAR(pose.offset.x(), 48, 0.2f);
}

TEST_F(ProtrusionLimiterTest, GivesUpWhenTimeIsOver) {
  const base::LogCapture log;
  const BudgetTimer hasty(true);
  const ProtrusionLimiter limiter(options_, cameras_, hasty);
  VirtualPose pose = {Turn(0.2f), {40, 0}};
  EXPECT_FALSE(limiter.Limit({}, &pose));
  EXPECT_EQ(pose.offset.x(), 40);
  // The message about the time is a warning, so it is not among the errors.
  EXPECT_THAT(log.Errors(), ElementsAre("Cannot fully eliminate protrusion."));
}

class WildCameraTest : public ProtrusionLimiterTest {
 protected:
  WildCameraTest() : ProtrusionLimiterTest(0.4f) {}
};

TEST_F(WildCameraTest, CannotBeHelped) {
  const base::LogCapture log;
  const ProtrusionLimiter limiter(options_, cameras_, timer_);
  VirtualPose pose = {Turn(0.2f), {}};
  EXPECT_FALSE(limiter.Limit({}, &pose));
  EXPECT_THAT(log.Errors(), ElementsAre("Cannot fully eliminate protrusion."));
}

}  // namespace
}  // namespace kalmet
}  // namespace wireless_android_camera
