#ifndef KORVANE_HOST_SW_API_DEVICE_BUFFER_H_
#define KORVANE_HOST_SW_API_DEVICE_BUFFER_H_

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "absl/time/time.h"
#include "korvane/host_sw/api/device_memory.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/api/memory_allocator.h"
#include "korvane/host_sw/hal/hal_interface.h"

// Memory that jobs read and write. The host may see it at another place than
// the image processor, so it says when to copy. A device is known here by its
// HAL, which may be null if the image processor is on another chip.
//
// Any thread may call. Who deletes a buffer makes sure that nobody uses it.
class ImxDeviceBuffer {
 public:
  using Hal = imx_hal::HalInterface;

  explicit ImxDeviceBuffer(std::unique_ptr<imx_internal::DeviceMemory> memory);
  ~ImxDeviceBuffer();
  ImxDeviceBuffer(const ImxDeviceBuffer&) = delete;
  ImxDeviceBuffer& operator=(const ImxDeviceBuffer&) = delete;

  size_t size() const { return size_; }
  const char* type_name() const;
  // By which image processors know it, or -1.
  int32_t share_handle() const;

  // What the host sees. The address never changes. Null if that fails.
  uint8_t* Map();
  // Between these two, jobs had better not use it.
  ImxError Lock(void** address);
  ImxError Unlock();
  bool IsLocked() const { return is_locked_; }

  // Copy everything. Without data, what the host maps is one side.
  ImxError CopyToHost(void* data, Hal* hal);
  ImxError CopyFromHost(const void* data, Hal* hal);

  // The same in three steps, so that a job can wait for several buffers. If it
  // never runs, or the copy fails, the next job goes on, also on another
  // device.
  ImxError DeferCopyFromHost(const void* data, Hal* hal);
  bool HasDeferredCopy() const;
  ImxError StartDeferredCopy(Hal* hal);
  // Also successful if there is none.
  ImxError WaitForCopy(Hal* hal, absl::Duration timeout);

  // Who has the newest contents: both after a copy.
  void MarkOnHost() { SetPlace(/*is_on_device=*/false); }
  void MarkOnDevice() { SetPlace(/*is_on_device=*/true); }
  bool IsOnDevice() const;
  bool IsOnHost() const;

  // Closes the memory. Whether all of it could be given back.
  ImxError Release();

 private:
  enum class Copy { kNone, kDeferred, kActive };

  void SetPlace(bool is_on_device);
  ImxError FinishCopy(Hal* hal, absl::Duration timeout)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);

  const size_t size_;
  std::atomic<bool> is_locked_ = false;

  mutable absl::Mutex mutex_;
  const std::unique_ptr<imx_internal::DeviceMemory> memory_
      ABSL_PT_GUARDED_BY(mutex_);
  bool is_on_device_ ABSL_GUARDED_BY(mutex_) = false;
  bool is_on_host_ ABSL_GUARDED_BY(mutex_) = true;
  Copy copy_ ABSL_GUARDED_BY(mutex_) = Copy::kNone;  // Of what the host maps.
};

namespace imx_internal {

// Buffers as they are handed out: DeleteDeviceBuffer() ends them.
struct DeviceBufferDeleter {
  void operator()(ImxDeviceBuffer* buffer) const;
};
using DeviceBufferPtr = std::unique_ptr<ImxDeviceBuffer, DeviceBufferDeleter>;

// Null if there is not enough memory.
DeviceBufferPtr CreateDeviceBuffer(const MemoryAllocator& allocator,
                                   uint64_t size,
                                   const SharedMemoryOptions& options);
ImxError DeleteDeviceBuffer(ImxDeviceBuffer* buffer);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_DEVICE_BUFFER_H_
