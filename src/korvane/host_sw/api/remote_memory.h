#ifndef KORVANE_HOST_SW_API_REMOTE_MEMORY_H_
#define KORVANE_HOST_SW_API_REMOTE_MEMORY_H_

#include <cstddef>
#include <cstdint>
#include <memory>

#include "korvane/host_sw/api/device_memory.h"
#include "korvane/host_sw/buffer/remote_buffer.h"
#include "korvane/host_sw/command/queue/command_queue.h"

namespace imx_internal {

// Memory on the chip of the image processor, with a copy for the host that has
// the same size. Commands move the contents.
class RemoteMemory final : public DeviceMemory {
 public:
  // Null if there is not enough on either side. The queue must live longer.
  static std::unique_ptr<RemoteMemory> Create(ipu::CommandQueue* queue,
                                              size_t size);
  ~RemoteMemory() override;

  const char* type_name() const override { return "remote"; }
  bool IsRemote() const override { return true; }
  uint8_t* Map() override { return host_copy_->Map(); }
  int32_t share_handle() const override { return buffer_->handle(); }

  int32_t CopyToHost(void* data, imx_hal::HalInterface* hal) override;
  int32_t StartCopyFromHost(const void* data,
                            imx_hal::HalInterface* hal) override;
  int32_t WaitForCopyFromHost(absl::Duration timeout) override;

 private:
  RemoteMemory(std::unique_ptr<HeapMemory> host_copy,
               std::unique_ptr<ipu::RemoteBuffer> buffer);

  const std::unique_ptr<HeapMemory> host_copy_;
  const std::unique_ptr<ipu::RemoteBuffer> buffer_;
  std::unique_ptr<ipu::Command> copy_;  // The one that was started.
};

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_REMOTE_MEMORY_H_
