#ifndef KORVANE_COMMON_END_POINT_ION_TRACKER_H_
#define KORVANE_COMMON_END_POINT_ION_TRACKER_H_

#include <cstddef>
#include <cstdint>
#include <map>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"

namespace korvane {

// Knows which of the process's memory is in ION buffers, so that it can travel
// to other chips as those, without a copy:
//
//   const auto [fd, offset] = IonTracker::GetInstance().Lookup(address);
//
// Any address inside an allocation stands for all of it. Any thread may call.
class IonTracker {
 public:
  // A buffer that must be told when the processor uses its memory.
  class LockableBuffer {
   public:
    virtual ~LockableBuffer() = default;
    virtual void Lock(uint64_t usage) = 0;
    virtual void Unlock() = 0;
  };

  struct Location {
    int fd = -1;  // If the address is in no ION buffer.
    int64_t offset = 0;
  };

  static IonTracker& GetInstance();

  // The buffer may be null. It must outlive the registration, and so must the
  // descriptor. Allocations do not overlap; one at the same address is
  // replaced.
  void RegisterAllocation(const void* address, size_t num_bytes, int fd,
                          LockableBuffer* buffer);
  void UnregisterAllocation(const void* address);

  Location Lookup(const void* address) const;
  // Nothing happens to memory that has no buffer to tell.
  void Lock(const void* address, uint64_t usage);
  void Unlock(const void* address);

 private:
  struct Allocation {
    size_t num_bytes;
    int fd;
    LockableBuffer* buffer;
  };
  using Allocations = std::map<uintptr_t, Allocation>;  // By address.

  Allocations::const_iterator Find(const void* address) const
      ABSL_SHARED_LOCKS_REQUIRED(mutex_);

  mutable absl::Mutex mutex_;
  Allocations allocations_ ABSL_GUARDED_BY(mutex_);
};

}  // namespace korvane

#endif  // KORVANE_COMMON_END_POINT_ION_TRACKER_H_
