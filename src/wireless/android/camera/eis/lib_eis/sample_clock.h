#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_SAMPLE_CLOCK_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_SAMPLE_CLOCK_H_

#include <cstdint>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"

namespace wireless_android_camera {
namespace eis {

// How far a stream of samples has come, for threads that wait until it covers
// an instant. Any thread may call anything.
class SampleClock {
 public:
  void Advance(int64_t newest_timestamp_ns);

  // False if no sample at or after the timestamp came in time.
  bool WaitUntil(int64_t timestamp_ns, int64_t timeout_ms);

 private:
  absl::Mutex mutex_;
  bool started_ ABSL_GUARDED_BY(mutex_) = false;
  int64_t newest_ns_ ABSL_GUARDED_BY(mutex_) = 0;
};

// Nanoseconds from one timestamp to a later one. Unlike a plain difference, it
// has room for whatever timestamps a host may send.
inline float NanosecondsBetween(int64_t from_ns, int64_t to_ns) {
  return static_cast<float>(static_cast<uint64_t>(to_ns) -
                            static_cast<uint64_t>(from_ns));
}

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_SAMPLE_CLOCK_H_
