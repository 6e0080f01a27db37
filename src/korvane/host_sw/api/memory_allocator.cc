/*
 * Hands out device buffers from one of three places: the host's own heap, the kernel's ION heaps,
 * or another chip behind a command queue. GetInstance() makes one allocator for the whole process,
 * from the session's properties and a flag, and the Create functions set at most one of heaps_ and
 * queue_. No type is stored: Allocate() sees from the pointer that is set where the memory has to
 * come from.
 */
#include "korvane/host_sw/api/memory_allocator.h"

#include <cstdint>
#include <limits>

#include "absl/base/thread_annotations.h"
#include "absl/memory/memory.h"
#include "absl/synchronization/mutex.h"
#include "base/log.h"
#include "base/vlog.h"
#include "korvane/host_sw/api/imx_flags.h"
#include "korvane/host_sw/api/remote_memory.h"
#include "korvane/host_sw/api/session.h"

namespace imx_internal {
namespace {

// As logs number them.
enum MemoryType { kHeap = 1, kKernel = 2, kOtherChip = 4 };

std::unique_ptr<MemoryAllocator> CreateForSession() {
  const Session& session = Session::GetInstance();
  MemoryType type = session.UsesCommandQueues() ? kOtherChip : kKernel;
  // The flag overrides what the session asks for, so it has to be read second.
  if (FlagValue(FLAGS_imx_force_malloc)) {
    VLOG(1) << "Memory allocator forced to malloc";
    type = kHeap;
  }
  VLOG(1) << "Memory Allocator type: " << type;
  switch (type) {
    case kHeap:
      return MemoryAllocator::CreateForHeap();
    case kKernel:
      return MemoryAllocator::CreateForKernel();
    case kOtherChip:
      return MemoryAllocator::CreateForOtherChip(session.issuer());
  }
  return nullptr;
}

}  // namespace

MemoryAllocator* MemoryAllocator::GetInstance() {
  ABSL_CONST_INIT static absl::Mutex mutex(absl::kConstInit);
  // Buffers may be freed until the very end.
  static MemoryAllocator* instance ABSL_GUARDED_BY(mutex) = nullptr;
  absl::MutexLock lock(&mutex);
  // A failed creation leaves the pointer null, so the next call tries again. After a success
  // nothing deletes the allocator.
  if (instance == nullptr) instance = CreateForSession().release();
  if (instance == nullptr) {
    LOG(ERROR)
        << "ImxTavikGetMemoryAllocator failed to create memory allocator";
  }
  return instance;
}

std::unique_ptr<MemoryAllocator> MemoryAllocator::CreateForHeap() {
  return absl::WrapUnique(new MemoryAllocator);
}

std::unique_ptr<MemoryAllocator> MemoryAllocator::CreateForKernel() {
  auto allocator = CreateForHeap();
  allocator->heaps_ = IonHeaps::Open();
  // Without heaps the object would pass for a heap allocator in UsesHeap() and Allocate(), so a
  // failure gives null instead.
  return allocator->heaps_ != nullptr ? std::move(allocator) : nullptr;
}

std::unique_ptr<MemoryAllocator> MemoryAllocator::CreateForOtherChip(
    ipu::CommandIssuer* issuer) {
  auto allocator = CreateForHeap();
  allocator->queue_ = ipu::CommandQueue::Create(issuer);
  return allocator->queue_ != nullptr ? std::move(allocator) : nullptr;
}

std::unique_ptr<DeviceMemory> MemoryAllocator::Allocate(
    uint64_t size, const SharedMemoryOptions& options) const {
  // Drivers and commands count bytes in 32 bits.
  if (size > std::numeric_limits<uint32_t>::max()) {
    // 4294967295 bytes still pass, 4294967296 end up here.
    LOG(ERROR) << "Device buffers cannot have " << size << " bytes";
    return nullptr;
  }
  const auto bytes = static_cast<size_t>(size);
  if (queue_ != nullptr) return RemoteMemory::Create(queue_.get(), bytes);
  if (heaps_ != nullptr) return IonMemory::Create(heaps_.get(), bytes, options);
  return HeapMemory::Create(bytes);
}

}  // namespace imx_internal
