/*
 * Measures elapsed time, waiting included, with a steady clock that changes to the system time
 * don't affect.
 */
#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_COMPARE_STOPWATCH_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_COMPARE_STOPWATCH_H_

#include <chrono>

namespace wireless_android_camera {
namespace quillrun {

// Runs from its construction on.
class Stopwatch {
 public:
  // Reading neither stops nor restarts the watch, so a loop can poll it.
  double Milliseconds() const {
    return std::chrono::duration<double, std::milli>(Clock::now() - start_)
        .count();
  }

 private:
  using Clock = std::chrono::steady_clock;

  const Clock::time_point start_ = Clock::now();
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_COMPARE_STOPWATCH_H_
