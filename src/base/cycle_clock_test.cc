/*
 * Compares the cycle clock with Abseil's wall clock and checks the rounding of CycleTimer's
 * reciprocals.
 */
#include "base/cycle_clock.h"

#include "absl/time/clock.h"
#include "absl/time/time.h"
#include "gtest/gtest.h"

namespace {

TEST(CycleClockTest, MeasuresASleep) {
  const CycleTimer& timer = CycleTimerInit();
  const absl::Time begin = absl::Now();
  const int64_t start = CycleClock::Now();
  absl::SleepFor(absl::Milliseconds(50));
  const double ms = (CycleClock::Now() - start) * timer.milliseconds_per_cycle;
  const double expected_ms = absl::ToDoubleMilliseconds(absl::Now() - begin);
  // The bound follows the measured time, not 50 ms, because a sleep may last longer than asked.
  EXPECT_NEAR(ms, expected_ms, expected_ms / 10);
}

TEST(CycleTimerTest, WholeUnitsSurviveRounding) {
  // Plain reciprocals of 49, 98 and others fall short of one unit.
  for (int32_t x = 1; x < 1000; ++x) {
    const CycleTimer timer(x * 1e6);
    ASSERT_EQ(timer.cycles_per_microsecond, x);
    EXPECT_EQ(static_cast<int>(x * timer.microseconds_per_cycle), 1) << x;
    // The upward nudge must stay within a few of the smallest steps a double can take.
    EXPECT_DOUBLE_EQ(timer.microseconds_per_cycle, 1.0 / x);
  }
  EXPECT_EQ(CycleTimer(1e6).microseconds_per_cycle, 1.0);
}

TEST(CycleTimerDeathTest, ClockBelowOneMegahertzIsRefused) {
  testing::GTEST_FLAG(death_test_style) = "threadsafe";
  // 999999 / 1000000 truncates to 0 cycles per microsecond, while the 999 cycles per millisecond
  // would pass.
  EXPECT_DEATH(CycleTimer(999999), "Check failed: x >= 1");
}

}  // namespace
