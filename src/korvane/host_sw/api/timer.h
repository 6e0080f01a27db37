#ifndef KORVANE_HOST_SW_API_TIMER_H_
#define KORVANE_HOST_SW_API_TIMER_H_

#include <chrono>
#include <cstdint>
#include <optional>

namespace imx_internal {

// A stopwatch. Of what is measured in one scope, ScopedProfileRecord can tell
// developers.
class Timer {
 public:
  void Start();
  // The time goes on. It must have been started.
  void Snapshot();

  bool was_started() const { return start_.has_value(); }
  // From the start to the last snapshot, of which there must be one.
  int64_t GetElapsedTimeUs() const;

 private:
  using Clock = std::chrono::steady_clock;

  std::optional<Clock::time_point> start_;
  std::optional<Clock::time_point> stop_;
};

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_TIMER_H_
