/*
 * Measures a span on a clock that never goes back: Start, then Snapshot as often as wanted, then
 * GetElapsedTimeUs. Any other order ends in a failed CHECK.
 */
#include "korvane/host_sw/api/timer.h"

#include "base/check.h"

namespace imx_internal {

void Timer::Start() {
  start_ = Clock::now();
  // A stop from an earlier run would lie before the new start.
  stop_.reset();
}

void Timer::Snapshot() {
  CHECK(start_.has_value()) << "Timer: Start was not called before Snapshot";
  stop_ = Clock::now();
}

int64_t Timer::GetElapsedTimeUs() const {
  CHECK(stop_.has_value())
      << "Timer: Snapshot was not called before GetElapsedTimeUs";
  return std::chrono::duration_cast<std::chrono::microseconds>(*stop_ - *start_)
      .count();
}

}  // namespace imx_internal
