#ifndef VIDEO_CONTENT_ANALYSIS_MOTION_STABILIZATION_UTIL_MEASURE_TIME_H_
#define VIDEO_CONTENT_ANALYSIS_MOTION_STABILIZATION_UTIL_MEASURE_TIME_H_

#include <cstdint>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "absl/time/time.h"

// Logs how long the rest of a scope takes, this time and on average:
//
//   bool Engine::Run() {
//     MEASURE_TIME("Run()");
//     ...
//   }
//
// Nothing is measured unless common::measure_time_enabled is set and
// common::measure_time_filter lets the source file through. Any thread may
// enter the scope.
#define MEASURE_TIME(name)                                                    \
  const ::motion_stabilization::MeasureTime MEASURE_TIME_VARIABLE(__LINE__)(  \
      name, __FILE__, __LINE__,                                               \
      []() -> ::motion_stabilization::MeasuredTimes* {                        \
        static auto* const times = new ::motion_stabilization::MeasuredTimes; \
        return times;                                                         \
      })
#define MEASURE_TIME_VARIABLE(line) MEASURE_TIME_JOIN(measure_time_, line)
#define MEASURE_TIME_JOIN(a, b) a##b

namespace motion_stabilization {

// What one scope took so far.
struct MeasuredTimes {
  absl::Mutex mutex;
  absl::Duration total ABSL_GUARDED_BY(mutex);
  int32_t count ABSL_GUARDED_BY(mutex) = 0;
};

class MeasureTime {
 public:
  // `times` is only called if the scope is measured.
  MeasureTime(const char* name, const char* file, int line,
              MeasuredTimes* (*times)());
  MeasureTime(const MeasureTime&) = delete;
  MeasureTime& operator=(const MeasureTime&) = delete;
  ~MeasureTime() {
    if (times_ != nullptr) Log();
  }

 private:
  void Log() const;

  const char* const name_;
  const char* const file_;
  const int line_;
  MeasuredTimes* times_ = nullptr;
  absl::Time start_;
};

}  // namespace motion_stabilization

#endif  // VIDEO_CONTENT_ANALYSIS_MOTION_STABILIZATION_UTIL_MEASURE_TIME_H_
