/*
 * Checks the numeric helpers against values worked out by hand: kernel weights and refused
 * arguments, the scaling of turns by the interval, the easing of the panning probability, and the
 * search for the largest permitted blur.
 */
#include "wireless/android/camera/eis/lib_eis/smoothing_steps.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace eis {
namespace {

using testing::ElementsAre;

TEST(GaussianHalfKernelTest, TheWholeWindowSumsToOne) {
  const std::vector<float> kernel = GaussianHalfKernel(15, 6);
  ASSERT_EQ(kernel.size(), 8u);
  EXPECT_NEAR(kernel.front(), 0.084247f, 1e-6);
  EXPECT_NEAR(kernel.back(), 0.042657f, 1e-6);
  // The middle weight occurs once in the window but is doubled in the loop, so one of it is taken
  // off first.
  float sum = -kernel.front();
  for (const float weight : kernel) sum += 2 * weight;
  EXPECT_NEAR(sum, 1, 1e-6);
  EXPECT_THAT(GaussianHalfKernel(1, 6), ElementsAre(1));
}

TEST(GaussianHalfKernelDeathTest, RefusesWindowsWithoutAMiddleOrWidth) {
  // This style runs the test binary anew for the child process instead of only forking, which
  // matters if other threads exist.
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  EXPECT_DEATH(GaussianHalfKernel(14, 6), "must be a positive odd number.");
  EXPECT_DEATH(GaussianHalfKernel(15, 0), "must be positive.");
}

Quaternion TurnAboutY(float radians) {
  Quaternion turn;
  AxisAngleToQuaternion({0, 1, 0}, radians, &turn);
  return turn;
}

TEST(MeanTurnTest, TakesAsLongAsTheInterval) {
  const std::vector<Quaternion> turns = {TurnAboutY(0.01f), TurnAboutY(0.03f),
                                         TurnAboutY(0.05f)};
  for (const float interval : {1.25f, 1.0f, 0.5f}) {
    common::Vector3_32f axis;
    float angle;
    QuaternionToAxisAngle(MeanTurn(turns, interval), &axis, &angle);
    // The turns add up to 0.09 over three steps, hence 0.03 for an interval of 1. Multiplying by
    // axis.y() makes the check independent of whether the axis comes out as +y or -y with the
    // angle negated.
    EXPECT_NEAR(angle * axis.y(), interval * 0.03f, 1e-5);
  }
}

TEST(TrustPanningTest, GrowsSlowlyFarFromTheBorder) {
  MotionFilteringParams params;
  params.lookahead_slerp_threshold_for_slow_panning = 0.1f;
  params.lookahead_panning_prob_iir_coef_for_slow_panning = 0.75f;
  const struct {
    const char* name;
    float probability;
    std::optional<float> before;
    // The slow cases follow from a step of step_size * (1 - 0.75): at a step size of 0.5 it is
    // 0.125, and 0.125 * 0.8 + 0.875 * 0.4 = 0.45. An urgency equal to the threshold already
    // counts as near.
    float urgency, step_size, trusted;
  } kCases[] = {{"FirstFrame", 0.8f, std::nullopt, 0, 1, 0.8f},
                {"PanBegins", 0.8f, 0.4f, 0, 1, 0.5f},
                {"PanBeginsInAFastVideo", 0.8f, 0.4f, 0, 0.5f, 0.45f},
                {"PanEnds", 0.4f, 0.8f, 0, 1, 0.4f},
                {"BorderIsNear", 0.8f, 0.4f, 0.1f, 1, 0.8f}};
  for (const auto& c : kCases) {
    EXPECT_NEAR(
        TrustPanning(c.probability, c.before, c.urgency, c.step_size, params),
        c.trusted, 1e-6)
        << c.name;
  }
}

TEST(LimitBlurTest, TakesAsMuchAsTheLimitAllows) {
  const auto blur = [](float part) { return 8 * part * part; };
  // blur(0.5) is exactly 2, which still fits, so the part comes back unchanged and can be compared
  // exactly. From 1 the search has to find the same 0.5.
  EXPECT_EQ(LimitBlur(0.5f, 2, blur), 0.5f);
  EXPECT_NEAR(LimitBlur(1, 2, blur), 0.5f, 2e-6);
  EXPECT_NEAR(LimitBlur(1, 0, blur), 0, 2e-6);
}

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
