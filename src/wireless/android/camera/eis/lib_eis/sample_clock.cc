/*
 * Lets threads sleep until a stream of samples reaches an instant: Advance records the newest
 * time, and WaitUntil blocks on a condition over it that absl::Mutex evaluates again as the lock
 * is released.
 */
#include "wireless/android/camera/eis/lib_eis/sample_clock.h"

#include "absl/time/time.h"

namespace wireless_android_camera {
namespace eis {

void SampleClock::Advance(int64_t newest_timestamp_ns) {
  absl::MutexLock lock(&mutex_);
  started_ = true;
  newest_ns_ = newest_timestamp_ns;
}

bool SampleClock::WaitUntil(int64_t timestamp_ns, int64_t timeout_ms) {
  const auto covered = [this, timestamp_ns]()
                           ABSL_SHARED_LOCKS_REQUIRED(mutex_) {
                             // Without started_, the initial 0 would satisfy a wait for any
                             // timestamp up to 0 before a sample has come.
                             return started_ && newest_ns_ >= timestamp_ns;
                           };
  absl::MutexLock lock(&mutex_);
  return mutex_.AwaitWithTimeout(absl::Condition(&covered),
                                 absl::Milliseconds(timeout_ms));
}

}  // namespace eis
}  // namespace wireless_android_camera
