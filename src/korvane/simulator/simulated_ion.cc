/*
 * Answers the requests made to a simulated "/dev/ion" with buffers that are files in memory. Every
 * open makes a File that points back to its SimulatedIon, whose lock Ioctl holds while it looks
 * for an injected error, answers a heap query or passes the record to the older or newer
 * interface. Both get new buffers from Allocate; the newer one hands the descriptor to the caller,
 * while the older one keeps it in handles_ under a number.
 */
#include "korvane/simulator/simulated_ion.h"

#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <iterator>
#include <memory>

#include "korvane/simulator/driver_record.h"

namespace korvane {
namespace {

struct Heap {
  const char* name;
  uint32_t type;
  uint32_t id;
};
constexpr Heap kHeaps[] = {
    {"system", 0, 0}, {"contiguous", 1, 3}, {"carveout", 2, 5}};
constexpr size_t kHeapRecordBytes = 52;

bool HasHeap(uint32_t ids) {
  return std::any_of(std::begin(kHeaps), std::end(kHeaps),
                     [ids](const Heap& heap) { return ids >> heap.id & 1; });
}

// A caller can pass no array to learn the count and then ask again. The count written back is the
// full one in either case: with room for 2 records, 2 are filled in and the count becomes 3.
int QueryHeaps(const Record& record) {
  const auto heaps = record.Get<uint64_t>(8);
  for (size_t i = 0;
       heaps != 0 && i < std::size(kHeaps) && i < record.Get<uint32_t>(0);
       ++i) {
    const auto address = static_cast<uintptr_t>(heaps) + i * kHeapRecordBytes;
    // The type follows at offset 32, so a name and its final zero must fit in 32 bytes.
    std::strcpy(reinterpret_cast<char*>(address), kHeaps[i].name);
    const Record heap(address);
    heap.Set(32, kHeaps[i].type);
    heap.Set(36, kHeaps[i].id);
  }
  record.Set(0, static_cast<uint32_t>(std::size(kHeaps)));
  return 0;
}

}  // namespace

class SimulatedIon::File : public platform::SimulatedFile {
 public:
  explicit File(SimulatedIon* ion) : ion_(ion) {}

  int Ioctl(uint32_t request, uintptr_t argument) override {
    absl::MutexLock lock(&ion_->mutex_);
    const auto error = ion_->errors_.find(request);
    if (error != ion_->errors_.end() && error->second != 0)
      return Fail(error->second);
    const Record record(argument);
    if (request == 0xC0184908) return QueryHeaps(record);
    return ion_->is_legacy_ ? HandleLegacy(request, record)
                            : HandleNewer(request, record);
  }

 private:
  int Allocate(uint64_t length, uint32_t heaps)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(ion_->mutex_) {
    if (!HasHeap(heaps)) return Fail(ENODEV);
    // The limit applies to each request alone and before rounding. After rounding, 1 byte takes
    // 4096 and 4097 bytes take 8192.
    if (length > ion_->limit_) return Fail(ENOMEM);
    constexpr uint64_t kPageSize = 4096;
    const uint64_t whole_pages =
        (length + kPageSize - 1) / kPageSize * kPageSize;
    const int fd = memfd_create("simulated_ion", MFD_CLOEXEC);
    if (fd >= 0 && ftruncate(fd, static_cast<off_t>(whole_pages)) != 0) {
      close(fd);
      return -1;
    }
    return fd;
  }

  int HandleNewer(uint32_t request, const Record& record)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(ion_->mutex_) {
    if (request != 0xC0184900) return Fail(ENOTTY);
    const int fd = Allocate(record.Get<uint64_t>(0), record.Get<uint32_t>(8));
    if (fd < 0) return fd;
    record.Set(16, fd);
    return 0;
  }

  int AddHandle(const Record& record, size_t offset, int fd)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(ion_->mutex_) {
    // A failed Allocate or dup passes through here and uses up no handle number.
    if (fd < 0) return fd;
    record.Set(offset, ion_->next_handle_);
    ion_->handles_[ion_->next_handle_++] = fd;
    return 0;
  }

  int HandleLegacy(uint32_t request, const Record& record)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(ion_->mutex_) {
    if (request == 0xC0144900) {
      return AddHandle(
          record, 16,
          Allocate(record.Get<uint32_t>(0), record.Get<uint32_t>(8)));
    }
    if (request == 0xC0084905) return AddHandle(record, 0, dup(record.Int(4)));
    if (request == 0xC0084906) {
      if (record.Get<uint32_t>(0) != 0x40084505) return Fail(EINVAL);
      const int32_t handle =
          Record(record.Get<uintptr_t>(sizeof(void*))).Int(0);
      if (ion_->handles_.count(handle) == 0) return Fail(EINVAL);
      ++ion_->flushes_;
      return 0;
    }
    // The requests handled from here on name their handle in the first field. It is looked up
    // before the request is checked, so an unknown request with an unknown handle gives EINVAL,
    // not ENOTTY.
    const auto found = ion_->handles_.find(record.Int(0));
    if (found == ion_->handles_.end()) return Fail(EINVAL);
    if (request == 0xC0084904) {
      record.Set(4, dup(found->second));
      return 0;
    }
    if (request != 0xC0044901) return Fail(ENOTTY);
    // Closes only the handle's own descriptor. Duplicates given out earlier, and mappings, keep
    // the memory alive.
    close(found->second);
    ion_->handles_.erase(found);
    return 0;
  }

  SimulatedIon* const ion_;
};

SimulatedIon::SimulatedIon(bool is_legacy)
    : is_legacy_(is_legacy),
      node_("/dev/ion", [this](int) { return std::make_shared<File>(this); }) {}

SimulatedIon& SimulatedIon::GetInstance() {
  static auto* const ion = new SimulatedIon(/*is_legacy=*/false);
  return *ion;
}

void SimulatedIon::Fail(uint32_t request, int error) {
  absl::MutexLock lock(&mutex_);
  errors_[request] = error;
}

void SimulatedIon::SetLimit(uint64_t bytes) {
  absl::MutexLock lock(&mutex_);
  limit_ = bytes;
}

int SimulatedIon::CountHandles() const {
  absl::MutexLock lock(&mutex_);
  return static_cast<int>(handles_.size());
}

int SimulatedIon::CountFlushes() const {
  absl::MutexLock lock(&mutex_);
  return flushes_;
}

}  // namespace korvane
