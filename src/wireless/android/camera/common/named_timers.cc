/*
 * Keeps, under one mutex, a total of clock ticks and a count of intervals for each name. Start
 * creates the entry on first use and notes the time, Stop adds the time since then, and Report
 * joins the summaries in the order of creation. The nesting depth is shared by all threads and
 * fixes an entry's indent once, when the entry is created.
 */
#include "wireless/android/camera/common/named_timers.h"

#include <algorithm>
#include <fstream>

#include "absl/strings/str_format.h"
#include "base/cycle_clock.h"
#include "base/log.h"

namespace wireless_android_camera {
namespace common {

std::string TimerEntry::Summary() const {
  if (count == 0) {
    LOG(ERROR) << "Timer for " << name << " is not running!\n";
    return "";
  }
  // A running interval enters the total but not count, so it raises the average of the completed
  // ones.
  const int64_t ticks = start == 0 ? total : total + CycleClock::Now() - start;
  const int64_t total_us =
      static_cast<int64_t>(ticks * CycleTimerInit().microseconds_per_cycle);
  const double total_ms = total_us / 1000.0;
  return std::string(2 * level, ' ') +
         absl::StrFormat("%s total: %f ms, average: %f ms\n", name, total_ms,
                         total_ms / count);
}

NamedTimers* NamedTimers::Instance() {
  static NamedTimers* const timers = new NamedTimers;
  return timers;
}

void NamedTimers::Start(absl::string_view name) {
  if (!enabled_) return;
  absl::MutexLock lock(&mutex_);
  auto it = timers_.find(name);
  if (it == timers_.end()) {
    it = timers_.emplace(name, TimerEntry()).first;
    TimerEntry& entry = it->second;
    entry.name = it->first;
    entry.level = std::max(depth_, 0);  // Surplus stops make it negative.
    // std::map does not move its elements and none is erased, so the pointer stays valid.
    creation_order_.push_back(&entry);
  }
  // Counts even a start that is refused below, as its Stop will be counted too.
  ++depth_;
  if (it->second.start != 0) {
    LOG(ERROR) << "Timer for " << name << " is already running!\n";
    return;
  }
  it->second.start = CycleClock::Now();
}

void NamedTimers::Stop(absl::string_view name) {
  if (!enabled_) return;
  absl::MutexLock lock(&mutex_);
  const auto it = timers_.find(name);
  if (it == timers_.end()) {
    LOG(ERROR) << "The timer for " << name << "  is not running yet.";
    return;
  }
  --depth_;
  TimerEntry& entry = it->second;
  if (entry.start == 0) {
    LOG(ERROR) << "Timer for " << name << " is not running!\n";
    return;
  }
  entry.total += CycleClock::Now() - entry.start;
  entry.start = 0;
  ++entry.count;
}

std::string NamedTimers::Report() const {
  absl::MutexLock lock(&mutex_);
  std::string report;
  for (const TimerEntry* entry : creation_order_) report += entry->Summary();
  return report;
}

void NamedTimers::SaveLog(const std::string& path) const {
  const std::string report = Report();
  LOG(INFO) << report;
  if (path.empty() || report.empty()) return;
  std::ofstream file(path, std::ios::trunc);
  file << report;
  // Buffered text may fail to be written just here, so the check comes after.
  file.close();
  if (!file) LOG(ERROR) << "Cannot save log file to path " << path;
}

}  // namespace common
}  // namespace wireless_android_camera
