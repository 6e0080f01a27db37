#include "korvane/common/end_point/ion_tracker.h"

#include <iterator>

#include "base/log.h"
#include "base/vlog.h"

namespace korvane {

IonTracker& IonTracker::GetInstance() {
  static auto* const tracker = new IonTracker;
  return *tracker;
}

IonTracker::Allocations::const_iterator IonTracker::Find(
    const void* address) const {
  const auto place = reinterpret_cast<uintptr_t>(address);
  const auto next = allocations_.upper_bound(place);
  if (next == allocations_.begin()) return allocations_.end();
  const auto found = std::prev(next);
  return place - found->first < found->second.num_bytes ? found
                                                        : allocations_.end();
}

void IonTracker::RegisterAllocation(const void* address, size_t num_bytes,
                                    int fd, LockableBuffer* buffer) {
  VLOG(1) << "RegisterAllocation: vaddr=" << address
          << ", num_bytes=" << num_bytes << ", ion_fd=" << fd;
  absl::MutexLock lock(&mutex_);
  const bool is_new =
      allocations_
          .insert_or_assign(reinterpret_cast<uintptr_t>(address),
                            Allocation{num_bytes, fd, buffer})
          .second;
  if (!is_new) LOG(WARNING) << "Overwriting Ion map for vaddr=" << address;
}

void IonTracker::UnregisterAllocation(const void* address) {
  absl::MutexLock lock(&mutex_);
  const auto found = Find(address);
  if (found == allocations_.end()) {
    LOG(ERROR) << "vaddr was not registered";
    return;
  }
  VLOG(1) << "Unregistered Ion allocation with fd=" << found->second.fd;
  allocations_.erase(found);
}

IonTracker::Location IonTracker::Lookup(const void* address) const {
  absl::MutexLock lock(&mutex_);
  const auto found = Find(address);
  if (found == allocations_.end()) return {};
  return {found->second.fd,
          static_cast<int64_t>(reinterpret_cast<uintptr_t>(address) -
                               found->first)};
}

void IonTracker::Lock(const void* address, uint64_t usage) {
  absl::MutexLock lock(&mutex_);
  const auto found = Find(address);
  if (found == allocations_.end()) {
    LOG(ERROR) << "Unable to lock Ion vaddr=" << address
               << ": buffer not registered";
  } else if (found->second.buffer != nullptr) {
    found->second.buffer->Lock(usage);
  }
}

void IonTracker::Unlock(const void* address) {
  absl::MutexLock lock(&mutex_);
  const auto found = Find(address);
  if (found == allocations_.end()) {
    LOG(ERROR) << "Unable to unlock Ion vaddr=" << address
               << ": buffer not registered";
  } else if (found->second.buffer != nullptr) {
    found->second.buffer->Unlock();
  }
}

}  // namespace korvane
