/*
 * Allocates buffers that host and image processor share from the kernel's ION heaps. IonHeaps
 * opens ION and reads its heaps once; IonMemory::Create() picks heaps by type and gets a file
 * descriptor for the buffer. Map() maps that descriptor, while the optional legacy handle serves
 * only Flush(). Close() undoes all three and also runs in the destructor.
 */
#include "korvane/host_sw/api/ion_memory.h"

#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <utility>

#include "absl/memory/memory.h"
#include "base/log.h"

namespace imx_internal {
namespace {

constexpr int kMaxHeaps = 32;  // Masks have a bit for each.
constexpr uint32_t kDefaultHeapTypes = 1 << 2;
constexpr uint32_t kUncachedHeapTypes = 1 << 4;
constexpr uint32_t kCached = 1 << 0;
constexpr uint32_t kUserLooksAfterCache = 1 << 1;

std::atomic<uint64_t> ion_bytes = 0;

}  // namespace

std::unique_ptr<IonHeaps> IonHeaps::Open() {
  const int fd = korvane::ion_open();
  if (fd < 0) return nullptr;
  int count = 0;
  std::vector<korvane::ion_heap_data> heaps;
  const char* query = "heap query for count";
  int error = korvane::ion_query_heap_cnt(fd, &count);
  count = std::min(count, kMaxHeaps);
  if (error >= 0 && count > 0) {
    heaps.resize(static_cast<size_t>(count));
    query = "heap query";
    error = korvane::ion_query_get_heaps(fd, count, heaps.data());
  }
  // Covers both queries. A count of 0 without an error goes on with an empty list, for which
  // FindHeaps() returns 0.
  if (error < 0) {
    LOG(ERROR) << query << " failed, fd " << fd << ", error " << error;
    korvane::ion_close(fd);
    return nullptr;
  }
  return absl::WrapUnique(new IonHeaps(fd, std::move(heaps)));
}

IonHeaps::IonHeaps(int fd, std::vector<korvane::ion_heap_data> heaps)
    : fd_(fd), heaps_(std::move(heaps)) {}

IonHeaps::~IonHeaps() { korvane::ion_close(fd_); }

uint32_t IonHeaps::FindHeaps(uint32_t types) const {
  uint32_t ids = 0;
  for (const korvane::ion_heap_data& heap : heaps_) {
    // Types and ids from 32 up have no bit in a mask, and shifting by them would be undefined.
    // With types 0x4, a heap of type 2 and id 5 adds 0x20.
    if (heap.type < 32 && heap.heap_id < 32 && (types >> heap.type & 1) != 0) {
      ids |= uint32_t{1} << heap.heap_id;
    }
  }
  return ids;
}

std::unique_ptr<IonMemory> IonMemory::Create(
    const IonHeaps* heaps, size_t size, const SharedMemoryOptions& options) {
  const uint32_t types =
      options.heap_types != 0 ? options.heap_types : kDefaultHeapTypes;
  uint32_t flags = options.flags;
  // Uncached only if that is the sole type wanted; 0x14 still gets the cached flag.
  if (types != kUncachedHeapTypes) flags |= kCached;
  if (!korvane::ion_is_legacy(heaps->fd())) {
    LOG(WARNING) << "Userspace cache management is not supported with this ION "
                    "version, defaulting to ION cache";
    // Without this bit the constructor imports no handle, so Flush() does nothing.
    flags &= ~kUserLooksAfterCache;
  }
  int buffer_fd = -1;
  // An empty buffer still takes one byte, as mmap() refuses a length of 0. Map() and Close() round
  // up the same way, so that munmap() gets the length that was mapped.
  const int error = korvane::ion_alloc_fd(
      heaps->fd(), std::max<size_t>(size, 1), kDeviceMemoryAlignment,
      heaps->FindHeaps(types), flags, &buffer_fd);
  if (error < 0) return nullptr;
  return absl::WrapUnique(new IonMemory(heaps, size, buffer_fd, flags));
}

IonMemory::IonMemory(const IonHeaps* heaps, size_t size, int buffer_fd,
                     uint32_t flags)
    : DeviceMemory(size),
      heaps_(*heaps),
      record_(&ion_bytes, size, profiler::KorvaneTimeslice::BUFFER_ION, "ion"),
      buffer_fd_(buffer_fd) {
  constexpr uint32_t kNeedsFlush = kCached | kUserLooksAfterCache;
  if ((flags & kNeedsFlush) == kNeedsFlush) {
    korvane::ion_import(heaps_.fd(), buffer_fd_, &cached_handle_);
  }
}

IonMemory::~IonMemory() { Close(); }

uint8_t* IonMemory::Map() {
  if (mapping_ != nullptr) return mapping_;
  void* const mapping = mmap(nullptr, std::max<size_t>(size(), 1),
                             PROT_READ | PROT_WRITE, MAP_SHARED, buffer_fd_, 0);
  if (mapping == MAP_FAILED) {
    PLOG(ERROR) << "Cannot map a device buffer of " << size() << " bytes";
    return nullptr;
  }
  mapping_ = static_cast<uint8_t*>(mapping);
  return mapping_;
}

int32_t IonMemory::Flush() {
  if (cached_handle_ == 0) return 0;
  // Positive results become 0; only negative errors get through.
  return std::min(0,
                  korvane::ion_flush_invalidate(heaps_.fd(), cached_handle_));
}

bool IonMemory::Close() {
  if (mapping_ != nullptr) munmap(mapping_, std::max<size_t>(size(), 1));
  mapping_ = nullptr;
  if (cached_handle_ != 0) korvane::ion_free(heaps_.fd(), cached_handle_);
  cached_handle_ = 0;
  // Leaves -1 behind, so that a second Close() succeeds without closing a number that may belong
  // to another file by then.
  const int fd = std::exchange(buffer_fd_, -1);
  if (fd < 0 || close(fd) == 0) return true;
  LOG(ERROR)
      << "Closing shared file-descriptor for DeviceBuffer failed; errno: "
      << -errno;
  return false;
}

}  // namespace imx_internal
