/*
 * Checks the weights of a Gaussian window, given as its middle and one side, and that an even
 * length or zero width ends the process.
 */
#include "wireless/android/camera/eis/lib_eis/gyro_smoother.h"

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
  // The middle weight comes first and counts once, the 7 others stand on both sides: 2 * 8 - 1 =
  // 15 weights.
  float sum = -kernel.front();
  for (const float weight : kernel) sum += 2 * weight;
  EXPECT_NEAR(sum, 1, 1e-6);
  EXPECT_THAT(GaussianHalfKernel(1, 6), ElementsAre(1));
}

TEST(GaussianHalfKernelDeathTest, RefusesWindowsWithoutAMiddleOrWidth) {
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  EXPECT_DEATH(GaussianHalfKernel(14, 6), "must be a positive odd number.");
  EXPECT_DEATH(GaussianHalfKernel(15, 0), "must be positive.");
}

}  // namespace
}  // namespace eis
}  // namespace wireless_android_camera
