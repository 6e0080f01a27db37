/*
 * Compares the time since the start point with a budget, in whole milliseconds.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/budget_timer.h"

#include "base/log.h"

namespace wireless_android_camera {
namespace kalmet {

bool BudgetTimer::IsOver(int64_t budget_ms) const {
  if (!enabled_) return false;
  const int64_t elapsed_ms =
      std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() -
                                                            start_)
          .count();
  // The cast drops fractions, so 10.9 ms still fits a budget of 11. A budget of 0 is over at once.
  if (elapsed_ms < budget_ms) return false;
  LOG(WARNING) << "Timed out. Budget: " << budget_ms << ", elapsed "
               << elapsed_ms;
  return true;
}

}  // namespace kalmet
}  // namespace wireless_android_camera
