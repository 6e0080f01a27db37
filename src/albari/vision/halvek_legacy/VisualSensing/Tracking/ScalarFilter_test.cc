/*
 * Checks the Kalman filter with numbers that rise by 1 a step, at two weights, and how it begins.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/ScalarFilter.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(KalmanScalarFilterTest, ExpectsNumbersToGoOn) {
  const struct {
    float weight;
    float smoothed[4];
  } kCases[] = {{1, {0, 0.6667f, 1.6667f, 2.75f}},
                {2, {0, 0.5f, 1.4737f, 2.5909f}}};
  vtr_KalmanScalarFilter filter;
  filter.pInit = {1, 1, 0};
  filter.r = 1;
  for (const auto& c : kCases) {
    SCOPED_TRACE(c.weight);
    // Both cases share the filter, and the second starts at time 0 again.
    filter.reset();
    for (int32 i = 0; i < 4; ++i) {
      const auto value = static_cast<float>(i);
      // At the second step weight 2 gives a gain of 2 / (2 + 2), so 0.5 instead of 0.6667.
      EXPECT_NEAR(filter.process(i, value, c.weight), c.smoothed[i], 1e-4);
    }
    if (c.weight == 1) {
      EXPECT_NEAR(filter.predict(4), 3.5833, 1e-4);
    }
  }
}

TEST(KalmanScalarFilterTest, TakesTheFirstValueAsItIs) {
  vtr_KalmanScalarFilter filter;  // Without variances, all stays as expected.
  EXPECT_EQ(filter.process(0, 5), 5);
  // All gains are 0 and so is the speed, so the 9 has no effect.
  EXPECT_EQ(filter.process(1, 9), 5);
  filter.reset();
  EXPECT_EQ(filter.process(2, 9), 9);
}

}  // namespace

FACE_NAMESPACE_END
