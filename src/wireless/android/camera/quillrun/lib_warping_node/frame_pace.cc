#include "wireless/android/camera/quillrun/lib_warping_node/frame_pace.h"

#include <algorithm>
#include <cstdlib>

#include "base/log.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

constexpr int64_t kSecondNs = 1000000000;
constexpr int64_t kMaxRate = 30;  // Frames per second, like all rates here.

constexpr int64_t kLowRateSlack = 5;
constexpr int kMaxLowRates = 2;
constexpr int64_t kMaxRateChange = 4;
// A lost frame makes two, and so does a pause or a moment in the dark.
constexpr int kMaxRateJumps = 6;

constexpr int32_t kBudgetWindow = 60;
constexpr int64_t kBudgetUs = 25000;

// Between the middles of two exposures. Timestamps come from the host, so the
// difference may be anything.
int64_t Interval(const Exposure& from, const Exposure& to) {
  return static_cast<uint64_t>(to.start_ns) + to.duration_ns / 2 -
         (static_cast<uint64_t>(from.start_ns) + from.duration_ns / 2);
}

}  // namespace

bool IsFrameRateIrregular(
    const std::array<Exposure, kFrameRateWindow + 1>& exposures) {
  int low_rates = 0;
  int jumps = 0;
  int64_t last_rate = kMaxRate;
  for (int i = 1; i <= kFrameRateWindow; ++i) {
    const int64_t duration_ns = exposures[i].duration_ns;
    const int64_t interval_ns = Interval(exposures[i - 1], exposures[i]);
    if (duration_ns == 0 || interval_ns == 0) return false;
    const int64_t rate = kSecondNs / interval_ns;
    const int64_t expected_rate = std::min(kSecondNs / duration_ns, kMaxRate);
    if (rate <= expected_rate - kLowRateSlack) ++low_rates;
    // Among high rates, jumps do no harm.
    if (i > 1 && std::min(rate, last_rate) <= kMaxRate - kMaxRateChange &&
        std::abs(rate - last_rate) > kMaxRateChange) {
      ++jumps;
    }
    last_rate = rate;
  }
  // Any steady rate will do.
  if (jumps <= kMaxRateJumps) return false;
  if (low_rates > kMaxLowRates) {
    LOG(ERROR) << "Too many unexpected low fps ( " << low_rates << " out of "
               << kFrameRateWindow << " ).";
  } else {
    LOG(ERROR) << "Too many fps jumps ( " << jumps << " out of "
               << kFrameRateWindow << " ).";
  }
  return true;
}

bool RuntimeBudget::Add(int64_t runtime_us) {
  total_us_ += runtime_us;
  if (++num_frames_ == kBudgetWindow) {
    average_us_ = total_us_ / num_frames_;
    total_us_ = 0;
    num_frames_ = 0;
  }
  if (exceeded_ || average_us_ <= kBudgetUs) return false;
  exceeded_ = true;
  return true;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
