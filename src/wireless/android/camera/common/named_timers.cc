#include "wireless/android/camera/common/named_timers.h"

#include <algorithm>
#include <fstream>

#include "absl/strings/str_format.h"
#include "base/cycle_clock.h"
#include "base/log.h"

namespace wireless_android_camera {
namespace common {

namespace {

using Intervals = std::vector<TimerEntry::Interval>;

Intervals::iterator FindOfThisThread(Intervals* intervals) {
  return std::find_if(intervals->begin(), intervals->end(),
                      [](const TimerEntry::Interval& interval) {
                        return interval.thread == std::this_thread::get_id();
                      });
}

}  // namespace

std::string TimerEntry::Summary() const {
  if (count == 0) {
    LOG(ERROR) << "Timer for " << name << " is not running!\n";
    return "";
  }
  int64_t ticks = total;
  for (const Interval& interval : running) {
    ticks += CycleClock::Now() - interval.start;
  }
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
  const int32_t depth = depth_++;
  auto it = timers_.find(name);
  if (it == timers_.end()) {
    it = timers_.emplace(name, TimerEntry()).first;
    TimerEntry& entry = it->second;
    entry.name = it->first;
    entry.level = std::max(depth, 0);  // Surplus stops make it negative.
    creation_order_.push_back(&entry);
  }
  Intervals& running = it->second.running;
  if (FindOfThisThread(&running) != running.end()) {
    LOG(ERROR) << "Timer for " << name << " is already running!\n";
    return;
  }
  running.push_back({std::this_thread::get_id(), CycleClock::Now()});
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
  if (entry.running.empty()) {
    LOG(ERROR) << "Timer for " << name << " is not running!\n";
    return;
  }
  auto interval = FindOfThisThread(&entry.running);
  if (interval == entry.running.end()) interval = entry.running.begin();
  entry.total += CycleClock::Now() - interval->start;
  entry.running.erase(interval);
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
  file.close();
  if (!file) LOG(ERROR) << "Cannot save log file to path " << path;
}

}  // namespace common
}  // namespace wireless_android_camera
