#ifndef WIRELESS_ANDROID_CAMERA_COMMON_RING_BUFFER_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_RING_BUFFER_H_

#include <algorithm>
#include <cstdint>
#include <vector>

#include "absl/synchronization/mutex.h"
#include "base/check.h"
#include "base/log.h"
#include "base/vlog.h"

namespace wireless_android_camera {
namespace common {

// The newest elements of a history, oldest first. Once full, each new element
// replaces the oldest:
//
//   RingBuffer<GyroSample> samples(10000);
//   samples.PushIfNewer(sample);
//   const int i = samples.LowerBound(key, 0, samples.Size() - 1);
//
// Threads may push at the same time. Reading beside a push, and the comparison
// in PushIfNewer, need a lock of the owner's.
template <typename T>
class RingBuffer {
 public:
  explicit RingBuffer(int32_t capacity) : capacity_(std::max(capacity, 0)) {
    buffer_.reserve(capacity_);
  }

  int32_t Size() const { return static_cast<int32_t>(buffer_.size()); }

  // Index 0 is the oldest element.
  const T& At(int32_t index) const {
    const int32_t size = Size();
    CHECK(index >= 0 && index < size);
    const int32_t num_to_end = size - start_;
    return buffer_[index < num_to_end ? start_ + index : index - num_to_end];
  }

  const T& Back() const {
    const int32_t size = Size();
    CHECK(size > 0);
    return At(size - 1);
  }

  void Push(const T& element) {
    absl::MutexLock lock(&mutex_);
    if (Size() < capacity_) {
      buffer_.push_back(element);
    } else if (start_ >= Size()) {
      // Nothing fits into a buffer of capacity 0.
      LOG(ERROR) << "Failed ot push new data to buffer, due to the current "
                    "buffer size exceeds buffer capacity ("
                 << Size() << ").";
    } else {
      buffer_[start_] = element;
      start_ = (start_ + 1) % capacity_;
    }
  }

  // Refuses an element whose `timestamp` is not later than that of the newest.
  bool PushIfNewer(const T& element) {
    if (Size() > 0 && Back().timestamp >= element.timestamp) {
      VLOG(1) << "new data is less than or equal to last element";
      return false;
    }
    Push(element);
    return true;
  }

  // The index of the first element from `begin` to `end`, both included, whose
  // `timestamp` is not earlier than the key's: end + 1 if all are earlier, -1
  // if the buffer is empty. Timestamps must ascend.
  int32_t LowerBound(const T& key, uint32_t begin, uint32_t end) const {
    if (buffer_.empty()) return -1;
    CHECK_LT(end, Size());
    CHECK_LE(begin, end);
    if (At(end).timestamp < key.timestamp) return end + 1;
    if (At(begin).timestamp >= key.timestamp) return begin;
    // The element at `begin` stays earlier than the key, the one at `end` not.
    while (end - begin > 1) {
      const uint32_t middle = (begin + end) / 2;
      (At(middle).timestamp < key.timestamp ? begin : end) = middle;
    }
    return end;
  }

  void Clear() {
    absl::MutexLock lock(&mutex_);
    buffer_.clear();
    start_ = 0;
  }

 private:
  std::vector<T> buffer_;
  absl::Mutex mutex_;  // Taken by whoever changes the buffer.
  const int32_t capacity_;
  int32_t start_ = 0;  // Of the oldest element, once the buffer is full.
};

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_RING_BUFFER_H_
