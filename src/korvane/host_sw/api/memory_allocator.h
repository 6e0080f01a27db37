#ifndef KORVANE_HOST_SW_API_MEMORY_ALLOCATOR_H_
#define KORVANE_HOST_SW_API_MEMORY_ALLOCATOR_H_

#include <cstdint>
#include <memory>

#include "korvane/host_sw/api/device_memory.h"
#include "korvane/host_sw/api/ion_memory.h"
#include "korvane/host_sw/command/queue/command_issuer.h"
#include "korvane/host_sw/command/queue/command_queue.h"

namespace imx_internal {

// Gets the memory of device buffers from where the image processor sees it. Any
// thread may call. It must live longer than all memory that it gave.
class MemoryAllocator {
 public:
  // The one for the image processor of this session. Chosen at the first call
  // that succeeds, for the rest of the process. Null if there is none.
  static MemoryAllocator* GetInstance();

  // Only the host sees it.
  static std::unique_ptr<MemoryAllocator> CreateForHeap();
  // These are null if that cannot be reached.
  static std::unique_ptr<MemoryAllocator> CreateForKernel();
  static std::unique_ptr<MemoryAllocator> CreateForOtherChip(
      ipu::CommandIssuer* issuer);

  bool UsesHeap() const { return heaps_ == nullptr && queue_ == nullptr; }

  // Null if there is not enough, or the size is 4 GiB or more. The kernel alone
  // cares for the options.
  std::unique_ptr<DeviceMemory> Allocate(
      uint64_t size, const SharedMemoryOptions& options) const;

 private:
  MemoryAllocator() = default;

  // One of them, or none for the heap.
  std::unique_ptr<IonHeaps> heaps_;
  std::unique_ptr<ipu::CommandQueue> queue_;
};

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_MEMORY_ALLOCATOR_H_
