#include "korvane/host_sw/api/remote_memory.h"

#include <cerrno>
#include <cstring>
#include <utility>

#include "absl/memory/memory.h"
#include "base/log.h"

namespace imx_internal {
namespace {

// Afterwards, nobody touches the host's memory any more.
int32_t Finish(ipu::Command* copy, absl::Duration timeout,
               const char* direction) {
  if (!copy->Wait(timeout)) {
    copy->Cancel();
    LOG(ERROR) << direction << " copy timed out.";
    return -1;
  }
  if (copy->GetResult() != ipu::CommandResult::kSuccess) {
    LOG(ERROR) << direction << " copy failed.";
    return -1;
  }
  return 0;
}

}  // namespace

std::unique_ptr<RemoteMemory> RemoteMemory::Create(ipu::CommandQueue* queue,
                                                   size_t size) {
  std::unique_ptr<HeapMemory> host_copy = HeapMemory::Create(size);
  if (host_copy == nullptr) {
    LOG(ERROR) << "Failed to allocate host buffer. Error: "
               << std::strerror(ENOMEM);
    return nullptr;
  }
  std::unique_ptr<ipu::RemoteBuffer> buffer = ipu::RemoteBuffer::Create(
      queue, static_cast<uint32_t>(size), kDeviceMemoryAlignment);
  if (buffer == nullptr) return nullptr;
  return absl::WrapUnique(
      new RemoteMemory(std::move(host_copy), std::move(buffer)));
}

RemoteMemory::RemoteMemory(std::unique_ptr<HeapMemory> host_copy,
                           std::unique_ptr<ipu::RemoteBuffer> buffer)
    : DeviceMemory(host_copy->size()),
      host_copy_(std::move(host_copy)),
      buffer_(std::move(buffer)) {}

RemoteMemory::~RemoteMemory() {
  if (copy_ != nullptr) copy_->Cancel();
}

int32_t RemoteMemory::CopyToHost(void* data, imx_hal::HalInterface*) {
  const std::unique_ptr<ipu::Command> copy =
      buffer_->StartRead(data != nullptr ? data : Map());
  if (copy == nullptr) {
    LOG(ERROR) << "Failed to start device-to-host copy.";
    return -1;
  }
  return Finish(copy.get(), absl::Seconds(10), "Device-to-host");
}

int32_t RemoteMemory::StartCopyFromHost(const void* data,
                                        imx_hal::HalInterface*) {
  if (copy_ != nullptr) copy_->Cancel();
  copy_ = buffer_->StartWrite(data != nullptr ? data : Map());
  if (copy_ != nullptr) return 0;
  LOG(ERROR) << "Failed to start host-to-device copy.";
  return -1;
}

int32_t RemoteMemory::WaitForCopyFromHost(absl::Duration timeout) {
  if (copy_ == nullptr && StartCopyFromHost(nullptr, nullptr) != 0) return -1;
  const std::unique_ptr<ipu::Command> copy = std::move(copy_);
  return Finish(copy.get(), timeout, "Host-to-device");
}

}  // namespace imx_internal
