#ifndef KORVANE_HOST_SW_API_ION_MEMORY_H_
#define KORVANE_HOST_SW_API_ION_MEMORY_H_

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "korvane/host_sw/api/device_memory.h"
#include "korvane/host_sw/lib/ion/ion.h"

namespace imx_internal {

// How host and image processor share memory. The numbers are those of the
// kernel.
struct SharedMemoryOptions {
  // Any of these kinds of heaps will do, by bit; 0 leaves the choice to us.
  uint32_t heap_types = 0;
  uint32_t flags = 0;
};

// The kernel's heaps, open as long as this lives.
class IonHeaps {
 public:
  // Null if there are none.
  static std::unique_ptr<IonHeaps> Open();
  ~IonHeaps();
  IonHeaps(const IonHeaps&) = delete;
  IonHeaps& operator=(const IonHeaps&) = delete;

  int fd() const { return fd_; }
  // The heaps of these types, by the bits of their ids.
  uint32_t FindHeaps(uint32_t types) const;

 private:
  IonHeaps(int fd, std::vector<korvane::ion_heap_data> heaps);

  const int fd_;
  const std::vector<korvane::ion_heap_data> heaps_;
};

// Memory of the kernel's that the image processor reaches through its own
// driver.
class IonMemory final : public DeviceMemory {
 public:
  // Null if there is not enough. The heaps must live longer.
  static std::unique_ptr<IonMemory> Create(const IonHeaps* heaps, size_t size,
                                           const SharedMemoryOptions& options);
  ~IonMemory() override;

  const char* type_name() const override { return "ion"; }
  uint8_t* Map() override;
  int32_t Flush() override;
  int32_t share_handle() const override { return buffer_fd_; }
  bool Close() override;

 private:
  IonMemory(const IonHeaps* heaps, size_t size, int buffer_fd, uint32_t flags);

  const IonHeaps& heaps_;
  const MemoryRecord record_;
  int buffer_fd_;
  uint8_t* mapping_ = nullptr;
  // Of older kernels, for caches that the user has to look after; else 0.
  korvane::ion_user_handle_t cached_handle_ = 0;
};

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_ION_MEMORY_H_
