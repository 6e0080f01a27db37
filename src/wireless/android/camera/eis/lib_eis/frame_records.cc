/*
 * Checks the times that arrive with frames: a frame's own values against fixed limits, and the gap
 * before it against the previous gap.
 */
#include "wireless/android/camera/eis/lib_eis/frame_records.h"

#include <cstdlib>

namespace wireless_android_camera {
namespace eis {

bool HasPlausibleTimes(const FrameMetadata& metadata) {
  constexpr int64_t kLongestNs = 10000000000;
  constexpr int64_t kLatestNs = int64_t{1} << 62;
  const auto within = [](int64_t value, int64_t limit) {
    return value >= 0 && value <= limit;
  };
  // The lens time may be negative, unlike the others. Halving it first keeps std::abs from
  // overflowing at the lowest int64_t.
  return within(metadata.exposure_time_ns, kLongestNs) &&
         within(metadata.readout_duration_ns, kLongestNs) &&
         within(metadata.gyro_timestamp_ns, kLatestNs) &&
         std::abs(metadata.lens_offset_timestamp_ns / 2) <= kLatestNs / 2;
}

bool IsPause(int64_t interval_ns, int64_t last_interval_ns) {
  constexpr int64_t kShortestNs = 150000000;
  constexpr int64_t kLongestIntervalNs = 1000000000;
  // Dividing both sides tests for more than 2.5 times the last interval without overflow: 200 ms
  // after 33 ms is a pause, since 40 > 16.5.
  return interval_ns > kLongestIntervalNs ||
         (interval_ns > kShortestNs && interval_ns / 5 > last_interval_ns / 2);
}

}  // namespace eis
}  // namespace wireless_android_camera
