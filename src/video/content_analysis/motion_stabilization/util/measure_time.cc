/*
 * Times a scope from construction to destruction and logs that time with the average so far.
 * Whether to measure is settled once, in the constructor. The sums belong to the place in the
 * source, so all threads passing through it add to the same ones.
 */
#include "video/content_analysis/motion_stabilization/util/measure_time.h"

#include <algorithm>
#include <string>
#include <vector>

#include "absl/strings/match.h"
#include "absl/strings/str_split.h"
#include "absl/time/clock.h"
#include "base/log.h"
#include "wireless/android/camera/common/measure_time_settings.h"

namespace motion_stabilization {

using wireless_android_camera::common::measure_time_enabled;
using wireless_android_camera::common::measure_time_filter;

namespace {

// An empty part of the filter, as behind a last comma, lets every file through.
bool PassesFilter(const char* file) {
  if (measure_time_filter.empty()) return true;
  // Split at the first call that finds a filter and kept from then on. Later calls notice only
  // whether the filter is empty.
  static const auto* const parts =
      new std::vector<std::string>(absl::StrSplit(measure_time_filter, ','));
  return std::any_of(parts->begin(), parts->end(),
                     [file](const std::string& part) {
                       return absl::StrContains(file, part);
                     });
}

}  // namespace

MeasureTime::MeasureTime(const char* name, const char* file, int line,
                         MeasuredTimes* (*times)())
    : name_(name), file_(file), line_(line) {
  // Leaves times_ null, which tells the destructor to log nothing.
  if (!measure_time_enabled || !PassesFilter(file)) return;
  times_ = times();
  start_ = absl::Now();
}

void MeasureTime::Log() const {
  const absl::Duration current = absl::Now() - start_;
  absl::Duration total;
  int32_t count;
  {
    // Sum and count change together and are copied out, so the average fits the count and the lock
    // is not held while logging.
    absl::MutexLock lock(&times_->mutex);
    total = times_->total += current;
    count = ++times_->count;
  }
  base_logging::LogMessage(file_, line_)
      << name_ << " TIMES: [Curr: " << absl::ToDoubleMilliseconds(current)
      << " ms, Avg: " << absl::ToDoubleMilliseconds(total) / count << " ms, "
      << count << " calls]";
}

}  // namespace motion_stabilization
