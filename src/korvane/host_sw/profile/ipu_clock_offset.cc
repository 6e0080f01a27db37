/*
 * Estimates how far the host's clock is ahead by comparing the image processor's time with the
 * middle of each round trip.
 */
#include "korvane/host_sw/profile/ipu_clock_offset.h"

#include <algorithm>
#include <vector>

namespace korvane {
namespace {

constexpr int kNumSamples = 5;
constexpr size_t kChosenSample = 3;  // From the smallest.

}  // namespace

std::optional<int64_t> MeasureIpuClockOffset(
    ipu::CommandQueue* queue, absl::Duration timeout,
    absl::FunctionRef<int64_t()> now_us) {
  std::vector<int64_t> samples;
  for (int i = 0; i < kNumSamples; ++i) {
    int64_t ipu_time_ns = 0;
    const int64_t asked_us = now_us();
    const bool is_answered =
        queue->CreateCtrlGetTimestamp(&ipu_time_ns)->SendAndWait(timeout);
    const int64_t travel_us = now_us() - asked_us;
    if (!is_answered) continue;
    // Asked at 1000 and answered at 2000 with 1470000 ns, this gives 1000 + 500 - 1470 = 30.
    samples.push_back(asked_us + travel_us / 2 - ipu_time_ns / 1000);
  }
  if (samples.empty()) return std::nullopt;
  std::sort(samples.begin(), samples.end());
  // With four or fewer answers this is the largest.
  return samples[std::min(kChosenSample, samples.size() - 1)];
}

}  // namespace korvane
