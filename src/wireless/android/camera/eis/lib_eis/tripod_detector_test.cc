/*
 * Feeds the detector constant, swaying and extreme samples and checks its mode and the messages it
 * logs on a change. With the default parameters the first decision comes with sample 100, so the
 * counts fed matter as much as the values.
 */
#include "wireless/android/camera/eis/lib_eis/tripod_detector.h"

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using common::Vector3_32f;
using testing::ElementsAre;
using testing::IsEmpty;

void Feed(int count, const Vector3_32f& sample, TripodDetector* detector) {
  for (int i = 0; i < count; ++i) detector->Update(sample);
}

TEST(TripodDetectorTest, StillnessCountsOnceTheWindowIsFull) {
  base::LogCapture log;
  TripodDetector detector({});
  Feed(99, {0.001f, -0.001f, 0.002f}, &detector);
  EXPECT_FALSE(detector.in_tripod_mode());
  Feed(50, {0.001f, -0.001f, 0.002f}, &detector);
  EXPECT_TRUE(detector.in_tripod_mode());
  // Of the 50 decisions that find stillness, only the first logs.
  EXPECT_THAT(log.Infos(), ElementsAre("Enter tripod mode."));
}

TEST(TripodDetectorTest, OnlyARealPushEndsStillness) {
  TripodDetector detector({});
  Feed(100, {0, 0, 0}, &detector);
  // Counts as 0.15, for a mean of 0.0015 and a variance of about 0.0002, both within bounds. The
  // 0.2 below counts as 1 and breaks both.
  detector.Update({0.03f, 0, 0});
  EXPECT_TRUE(detector.in_tripod_mode());
  base::LogCapture log;
  detector.Update({0.2f, 0, 0});
  EXPECT_FALSE(detector.in_tripod_mode());
  EXPECT_THAT(log.Infos(), ElementsAre("Leave tripod mode."));
}

TEST(TripodDetectorTest, ASlowPanIsNoTripod) {
  base::LogCapture log;
  TripodDetector detector({});
  // Perfectly even, so the variance is 0, but the mean of 0.005 exceeds 0.004.
  Feed(300, {0, 0.005f, 0}, &detector);
  EXPECT_FALSE(detector.in_tripod_mode());
  EXPECT_THAT(log.Infos(), IsEmpty());
}

TEST(TripodDetectorTest, BoundsLoosenWhileTheCameraMoves) {
  TripodDetectorParams params;
  params.max_threshold_scale = 2;
  params.threshold_scale_step = 0.01f;
  TripodDetector detector(params);
  base::LogCapture log;
  // The mean needs a factor above 1.25. Sample 120 is the 21st decision and reaches only 1.21;
  // about five more suffice.
  Feed(120, {0, 0.005f, 0}, &detector);
  EXPECT_THAT(log.Infos(), IsEmpty());
  Feed(10, {0, 0.005f, 0}, &detector);
  EXPECT_THAT(log.Infos(), testing::Contains("Enter tripod mode."));
}

TEST(TripodDetectorTest, HoursOfShakeLeaveNoTrace) {
  TripodDetector detector({});
  for (int i = 0; i < 3000000; ++i) {
    const float sway = 0.7f * static_cast<float>(i % 37 - 18);
    detector.Update({sway, -sway, 0.3f * sway});
  }
  // Pushes the last swaying sample out of the window.
  Feed(100, {0, 0, 0}, &detector);
  EXPECT_TRUE(detector.in_tripod_mode());
}

TEST(TripodDetectorTest, ForgetsAWildSample) {
  TripodDetector detector({});
  const auto shake = [&detector](int count) {
    for (int i = 0; i < count; ++i) {
      detector.Update({i % 2 == 0 ? 0.1f : -0.1f, 0, 0});
    }
  };
  shake(100);
  detector.Update({1e10f, 0, 0});
  // The wild sample has left by now, and the steady shake must be recognised again.
  shake(200);
  EXPECT_FALSE(detector.in_tripod_mode());
}

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
