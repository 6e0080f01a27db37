/*
 * Checks the pan and blur judgements against values worked out from the device parameters.
 * Synthetic gyro samples go through a real queue into the pan detector, with one device that looks
 * ahead and one that does not, so both probability formulas run. The blur weight is probed around
 * the joint of its two curves, and two peak detectors with equal settings are fed different
 * rhythms side by side.
 */
#include "wireless/android/camera/eis/lib_eis/motion_detectors.h"

#include "gtest/gtest.h"
#include "wireless/android/camera/eis/lib_eis/camera_projection.h"

namespace wireless_android_camera {
namespace eis {
namespace {

// The samples alternate between steady + tremble and steady - tremble, so these are the expected
// mean and deviation. The last three fields are the expected results and their margin.
struct PanCase {
  const char* name;
  Device device;
  float steady, tremble;
  float probability, collinearity, tolerance;
};

class DetectPanningTest : public testing::TestWithParam<PanCase> {};

// One second of movement about y.
TEST_P(DetectPanningTest, TellsPansFromShake) {
  const PanCase& c = GetParam();
  GyroQueue gyro;
  for (int i = 0; i < 200; ++i) {
    GyroSample sample;
    sample.y = c.steady + (i % 2 == 0 ? c.tremble : -c.tremble);
    // 5 ms apart, so the samples cover 0 to 995 ms.
    sample.timestamp = i * 5000000;
    gyro.ProcessAndEnqueGyro(sample, 0);
  }
  float probability, collinearity;
  // The window is the 500 ms that end seven frame intervals after 700 ms.
  const float speed = DetectPanning(gyro, GetMotionFilteringParams(c.device),
                                    700000000, 7 * kFrameIntervalNs, 500000000,
                                    0, &probability, &collinearity);
  // For the shake this holds only if the window has as many samples of one sign as of the other.
  EXPECT_NEAR(speed, c.steady, 1e-5);
  EXPECT_NEAR(probability, c.probability, c.tolerance);
  EXPECT_NEAR(collinearity, c.collinearity, c.tolerance);
}

// The "Ahead" cases use the formula without the 0.1: the shake gives Logistic(-8.3469), about
// 0.00024. "SteadyPast" gives Logistic(-10 + 16.67 * 7), practically 1.
INSTANTIATE_TEST_SUITE_P(
    Movements, DetectPanningTest,
    testing::Values(
        PanCase{"SteadyAhead", kVideoDevice, 0.7f, 0, 1, 1, 0},
        PanCase{"StillAhead", kVideoDevice, 0, 0, 0, 0, 0},
        PanCase{"ShakeAhead", kVideoDevice, 0, 0.5f, 0.00024f, 0, 0.0001f},
        PanCase{"SteadyPast", k4kVideoDevice, 0.7f, 0, 1, 1, 1e-4f},
        // The 0.1 in the denominator: -10 + 16.67 * 0.6.
        PanCase{"SlowPast", k4kVideoDevice, 0.06f, 0, 0.5005f, 1, 1e-4f}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(DetectPanningTest, NothingIsKnownOutsideTheSamples) {
  // Start at 1 to show that the function itself clears them.
  float probability = 1, collinearity = 1;
  EXPECT_EQ(DetectPanning(GyroQueue(), GetMotionFilteringParams(kVideoDevice),
                          0, 0, 0, 0, &probability, &collinearity),
            0);
  EXPECT_EQ(probability, 0);
  EXPECT_EQ(collinearity, 0);
}

TEST(MotionBlurWeightTest, RisesWithTheBlurThatNoPanExplains) {
  const MotionFilteringParams params = GetMotionFilteringParams(kVideoDevice);
  // Just under 0.002, where the line crosses 0.
  EXPECT_EQ(MotionBlurWeight(0, {0.0019f, 0}, params), 0);
  // This and the next size lie on either side of the joint at 0.002798, and must agree.
  EXPECT_NEAR(MotionBlurWeight(0, {0, 0.002798f}, params), 0.0042f, 1e-4);
  EXPECT_NEAR(MotionBlurWeight(0, {0, 0.0028f}, params), 0.0042f, 1e-4);
  EXPECT_NEAR(MotionBlurWeight(0, {0.006f, 0}, params), 0.1f, 1e-4);
  // The pan leaves 0.003 of the blur: 0.2 * Logistic(1200 * -0.003) is about 0.0053.
  EXPECT_NEAR(MotionBlurWeight(0.5f, {0.006f, 0}, params), 0.0053f, 1e-4);
  EXPECT_NEAR(MotionBlurWeight(0, {0.3f, 0.4f}, params), 0.2f, 1e-4);
}

TEST(MotionBlurPeakDetectorTest, QuickBurstsWeakenThePull) {
  MotionFilteringParams params = GetMotionFilteringParams(kVideoDevice);
  // Halfway between a peak every other frame and one every tenth. No burst
  // reaches the tuned value.
  params.motion_blur_peak_logistic_regression_beta0 = 0.3f;
  MotionBlurPeakDetector bursts(params), calm(params);
  float burst_factor = 0, calm_factor = 0;
  for (int frame = 0; frame < 60; ++frame) {
    // Peaks come at 0.5 and 0.1 per frame, so the logistic gets (0.5 - 0.3) * 150 = 30 and -30,
    // and the targets are almost 0 and 1.
    bursts.Record({frame % 2 == 0 ? 0.02f : 0.0f, 0}, frame);
    calm.Record({frame % 10 == 0 ? 0.02f : 0.0f, 0}, frame);
    burst_factor = bursts.UpdateFactor(frame, 1);
    calm_factor = calm.UpdateFactor(frame, 1);
  }
  EXPECT_NEAR(calm_factor, 1, 1e-6);
  // The third peak is known at frame 7; until then the factor climbs to about 0.99. The 53 updates
  // from there keep 0.95 each, which leaves about 0.07.
  EXPECT_LT(burst_factor, 0.2f);
}

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
