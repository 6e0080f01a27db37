#ifndef WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_BUDGET_TIMER_H_
#define WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_BUDGET_TIMER_H_

#include <chrono>
#include <cstdint>

namespace wireless_android_camera {
namespace kalmet {

// Watches how long a frame takes, without its pauses. A disabled one always has
// time.
class BudgetTimer {
 public:
  explicit BudgetTimer(bool enabled) : enabled_(enabled) {}

  void Restart() { start_ = Clock::now(); }

  // Once each, in this order, after a restart.
  void Pause() { pause_ = Clock::now(); }
  void Resume() { start_ += Clock::now() - pause_; }

  // Logs a warning if the time since the restart has reached the budget.
  bool IsOver(int64_t budget_ms) const;

 private:
  using Clock = std::chrono::steady_clock;

  const bool enabled_;
  Clock::time_point start_ = Clock::now();
  Clock::time_point pause_;
};

}  // namespace kalmet
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_BUDGET_TIMER_H_
