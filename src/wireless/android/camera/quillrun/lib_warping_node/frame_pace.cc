#include "wireless/android/camera/quillrun/lib_warping_node/frame_pace.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "base/log.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

constexpr int64_t kSecondNs = 1000000000;
constexpr int64_t kMaxRate = 30;  // Frames per second, like all rates here.
// Cameras that start again take longer.
constexpr int64_t kMaxIntervalNs = kSecondNs / 3;

constexpr int64_t kLowRateSlack = 5;
constexpr int kMaxLowRates = 2;
constexpr int64_t kMaxRateChange = 4;
// Where a frame is lost, the rate jumps down and up again.
constexpr int kMaxRateJumps = 2 * kMaxLowRates;

constexpr int32_t kBudgetWindow = 60;
constexpr int64_t kBudgetUs = 25000;

// Between the middles of two exposures. Timestamps come from the host, so the
// difference may be anything.
int64_t Interval(const Exposure& from, const Exposure& to) {
  return static_cast<uint64_t>(to.start_ns) + to.duration_ns / 2 -
         (static_cast<uint64_t>(from.start_ns) + from.duration_ns / 2);
}

// The interval that frames may have which is closest to the last one. Where
// exposures get longer or shorter, some cameras begin them evenly, others end
// them so.
int64_t ClosestInterval(int64_t interval_ns, int64_t last_interval_ns,
                        const Exposure& from, const Exposure& to) {
  const int64_t shift_ns =
      std::abs(int64_t{to.duration_ns} - int64_t{from.duration_ns}) / 2;
  return interval_ns +
         std::clamp(last_interval_ns - interval_ns, -shift_ns, shift_ns);
}

// Of an even number, the higher one of the middle.
int64_t Median(std::array<int64_t, kFrameRateWindow> rates) {
  const auto middle = rates.begin() + rates.size() / 2;
  std::nth_element(rates.begin(), middle, rates.end());
  return *middle;
}

}  // namespace

bool IsFrameRateIrregular(
    const std::array<Exposure, kFrameRateWindow + 1>& exposures) {
  std::array<int64_t, kFrameRateWindow> rates;
  int64_t last_interval_ns =
      Interval(exposures.front(), exposures.back()) / kFrameRateWindow;
  for (int i = 0; i < kFrameRateWindow; ++i) {
    const Exposure& from = exposures[i];
    const Exposure& to = exposures[i + 1];
    int64_t interval_ns = Interval(from, to);
    if (to.duration_ns == 0 || interval_ns <= 0 ||
        interval_ns > kMaxIntervalNs) {
      return false;
    }
    if (last_interval_ns > 0) {
      interval_ns = ClosestInterval(interval_ns, last_interval_ns, from, to);
    }
    last_interval_ns = interval_ns;
    rates[i] = kSecondNs / interval_ns;
  }
  const int64_t usual_rate = std::min(Median(rates), kMaxRate);

  // A camera that goes over to another rate, be it in several steps, jumps only
  // one way. Among high rates, jumps do no harm.
  int low_rates = 0;
  int jumps = 0;
  std::optional<bool> last_jump_was_up;
  for (int i = 0; i < kFrameRateWindow; ++i) {
    const int64_t expected_rate =
        std::min(kSecondNs / exposures[i + 1].duration_ns, usual_rate);
    if (rates[i] <= expected_rate - kLowRateSlack) ++low_rates;
    if (i > 0 &&
        std::min(rates[i - 1], rates[i]) <= kMaxRate - kMaxRateChange &&
        std::abs(rates[i - 1] - rates[i]) > kMaxRateChange) {
      const bool is_up = rates[i] > rates[i - 1];
      if (last_jump_was_up != is_up) ++jumps;
      last_jump_was_up = is_up;
    }
  }
  if (low_rates > kMaxLowRates && jumps > 1) {
    LOG(ERROR) << "Too many unexpected low fps ( " << low_rates << " out of "
               << kFrameRateWindow << " ).";
    return true;
  }
  if (jumps > kMaxRateJumps) {
    LOG(ERROR) << "Too many fps jumps ( " << jumps << " out of "
               << kFrameRateWindow << " ).";
    return true;
  }
  return false;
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
