#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_SAMPLE_CLOCK_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_SAMPLE_CLOCK_H_

#include <cstdint>
#include <optional>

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

// Keeps a sample with an impossible time from ending a stream, which takes only
// samples that are newer than the last. One that lies far from the last is held
// back until the next one tells which of both was right:
//
//   switch (guard.Judge(buffer.Back().timestamp, sample)) {
//     case JumpGuard<Sample>::kFollows: return Push(sample);
//     case JumpGuard<Sample>::kRefused: return;
//     case JumpGuard<Sample>::kBeginsAnew:  // The clock has jumped.
//       buffer.Clear();
//       Push(guard.first());
//       Push(sample);
//   }
template <typename Sample>
class JumpGuard {
 public:
  enum Verdict { kFollows, kRefused, kBeginsAnew };

  Verdict Judge(int64_t newest_ns, const Sample& sample) {
    const int64_t time_ns = sample.timestamp;
    if (Follows(newest_ns, time_ns)) {
      first_.reset();
      return kFollows;
    }
    // What was sent twice or is late says nothing about the clock.
    if (time_ns <= newest_ns &&
        NanosecondsBetween(time_ns, newest_ns) <= kLongestGapNs) {
      return kRefused;
    }
    if (first_.has_value() && Follows(first_->timestamp, time_ns)) {
      return kBeginsAnew;
    }
    first_ = sample;
    return kRefused;
  }

  // The sample that came before the one with which the stream begins anew.
  const Sample& first() const { return *first_; }

 private:
  static constexpr float kLongestGapNs = 10e9f;

  static bool Follows(int64_t from_ns, int64_t to_ns) {
    return to_ns > from_ns &&
           NanosecondsBetween(from_ns, to_ns) <= kLongestGapNs;
  }

  std::optional<Sample> first_;
};

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_SAMPLE_CLOCK_H_
