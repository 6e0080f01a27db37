#ifndef WIRELESS_ANDROID_CAMERA_COMMON_NAMED_TIMERS_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_NAMED_TIMERS_H_

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "absl/base/thread_annotations.h"
#include "absl/strings/string_view.h"
#include "absl/synchronization/mutex.h"

namespace wireless_android_camera {
namespace common {

// What a set of timers knows about one name. Times are ticks of the cycle
// clock.
struct TimerEntry {
  // One line with the total and the average, or nothing, and an error in the
  // log, before the first interval is complete.
  std::string Summary() const;

  std::string name;
  int32_t count = 0;  // Completed intervals.
  int64_t start = 0;  // 0 while the timer stands still.
  int64_t total = 0;  // Of the completed intervals.
  int32_t level = 0;  // The report indents by this.
};

// Measures how long the stages of an engine take, by name:
//
//   void Align(const Frame& frame) {
//     ScopedTimer timer("Align");
//     ...
//   }
//   NamedTimers::Instance()->SaveLog("");  // Logs a line for every name.
//
// Most code shares the process's set; a module whose report stands for itself
// owns one. Any thread may start and stop timers, but a name runs only once at
// a time. Misuse is logged and does no harm.
class NamedTimers {
 public:
  // The set of the process, which is never destroyed.
  static NamedTimers* Instance();

  // A disabled set measures nothing.
  explicit NamedTimers(bool enabled = true) : enabled_(enabled) {}
  NamedTimers(const NamedTimers&) = delete;
  NamedTimers& operator=(const NamedTimers&) = delete;

  void Start(absl::string_view name);
  void Stop(absl::string_view name);

  // A line per timer, in the order of their first start. Timers that were first
  // started while others ran are indented.
  std::string Report() const;

  // Logs the report, and writes it to a file unless the path or the report is
  // empty.
  void SaveLog(const std::string& path) const;

 private:
  mutable absl::Mutex mutex_;
  std::map<std::string, TimerEntry, std::less<>> timers_
      ABSL_GUARDED_BY(mutex_);
  std::vector<const TimerEntry*> creation_order_ ABSL_GUARDED_BY(mutex_);
  // Starts less stops.
  int32_t depth_ ABSL_GUARDED_BY(mutex_) = 0;
  const bool enabled_;
};

// Times the scope that it lives in.
class ScopedTimer {
 public:
  explicit ScopedTimer(absl::string_view name,
                       NamedTimers* timers = NamedTimers::Instance())
      : name_(name), timers_(timers) {
    timers_->Start(name_);
  }
  ScopedTimer(const ScopedTimer&) = delete;
  ScopedTimer& operator=(const ScopedTimer&) = delete;
  ~ScopedTimer() { timers_->Stop(name_); }

 private:
  const std::string name_;
  NamedTimers* const timers_;
};

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_NAMED_TIMERS_H_
