#include "korvane/host_sw/api/device_buffer.h"

#include <utility>

#include "absl/strings/str_cat.h"
#include "base/check.h"
#include "base/log.h"
#include "base/vlog.h"
#include "korvane/host_sw/api/session.h"
#include "korvane/host_sw/command/queue/command_recorder.h"
#include "korvane/host_sw/profile/profiler.h"

using imx_internal::DeviceMemory;
using korvane::ScopedProfileRecord;
using profiler::KorvaneTimeslice;

namespace {

// Bytes that have to be there sooner or later.
constexpr absl::Duration kCopyTimeout = absl::Seconds(1000);

ImxError ToError(int32_t error) {
  return error == 0 ? IMX_SUCCESS : IMX_FAILURE;
}

// Of the buffers on another chip, for replays. Null if nobody records.
ipu::CommandRecorder* GetRecorder(const DeviceMemory& memory) {
  if (!memory.IsRemote()) return nullptr;
  ipu::CommandRecorder& recorder =
      imx_internal::Session::GetInstance().command_recorder();
  return recorder.IsEnabled() ? &recorder : nullptr;
}

uint32_t SizeOf(const DeviceMemory& memory) {
  return static_cast<uint32_t>(memory.size());
}

void RecordWrite(const void* data, DeviceMemory* memory) {
  if (ipu::CommandRecorder* const recorder = GetRecorder(*memory)) {
    recorder->RecordBufferWrite(memory->share_handle(), 0, SizeOf(*memory),
                                data != nullptr ? data : memory->Map());
  }
}

}  // namespace

ImxDeviceBuffer::ImxDeviceBuffer(std::unique_ptr<DeviceMemory> memory)
    : size_(memory->size()),
      share_handle_(memory->share_handle()),
      memory_(std::move(memory)) {
  if (ipu::CommandRecorder* const recorder = GetRecorder(*memory_)) {
    recorder->RecordBufferAlloc(
        SizeOf(*memory_), imx_internal::kDeviceMemoryAlignment, share_handle_);
  }
}

ImxDeviceBuffer::~ImxDeviceBuffer() {
  if (ipu::CommandRecorder* const recorder = GetRecorder(*memory_)) {
    recorder->RecordBufferFree(share_handle_);
  }
}

const char* ImxDeviceBuffer::type_name() const {
  absl::MutexLock lock(&mutex_);
  return memory_->type_name();
}

uint8_t* ImxDeviceBuffer::Map() {
  absl::MutexLock lock(&mutex_);
  return memory_->Map();
}

ImxError ImxDeviceBuffer::Lock(void** address) {
  uint8_t* const mapping = Map();
  if (mapping == nullptr) return IMX_FAILURE;
  *address = mapping;
  is_locked_ = true;
  return IMX_SUCCESS;
}

ImxError ImxDeviceBuffer::Unlock() {
  absl::MutexLock lock(&mutex_);
  is_locked_ = false;
  return ToError(memory_->Flush());
}

ImxError ImxDeviceBuffer::CopyToHost(void* data, Hal* hal) {
  absl::MutexLock lock(&mutex_);
  const ScopedProfileRecord record(
      {KorvaneTimeslice::IMX_BUFFER_COPY_DEVICE_TO_HOST,
       absl::StrCat("Imx Buffer Copy Device-to-Host; size: ", size_)});
  if (memory_->CopyToHost(data, hal) != 0) return IMX_FAILURE;
  if (ipu::CommandRecorder* const recorder = GetRecorder(*memory_)) {
    recorder->RecordBufferRead(share_handle_, 0, SizeOf(*memory_),
                               data != nullptr ? data : memory_->Map());
  }
  return IMX_SUCCESS;
}

void ImxDeviceBuffer::CheckNoActiveCopy() const {
  CHECK(copy_ != Copy::kActive)
      << "Buffer copy (from host-to-device) already active";
}

ImxError ImxDeviceBuffer::CopyFromHost(const void* data, Hal* hal) {
  absl::MutexLock lock(&mutex_);
  CheckNoActiveCopy();
  const ScopedProfileRecord record(
      {KorvaneTimeslice::IMX_BUFFER_COPY_HOST_TO_DEVICE,
       absl::StrCat("Imx Buffer Copy Host-to-Device; size: ", size_)});
  if (memory_->StartCopyFromHost(data, hal) != 0 ||
      memory_->WaitForCopyFromHost(kCopyTimeout) != 0) {
    return IMX_FAILURE;
  }
  is_on_device_ = true;
  RecordWrite(data, memory_.get());
  return IMX_SUCCESS;
}

ImxError ImxDeviceBuffer::DeferCopyFromHost(const void* data, Hal* hal) {
  absl::MutexLock lock(&mutex_);
  CheckNoActiveCopy();
  // Where both see the same memory, there is nothing to gain by waiting.
  if (!memory_->IsRemote()) {
    if (memory_->StartCopyFromHost(data, hal) != 0) return IMX_FAILURE;
    data = nullptr;
  }
  copy_ = Copy::kDeferred;
  copy_hal_ = hal;
  deferred_data_ = data;
  return IMX_SUCCESS;
}

bool ImxDeviceBuffer::HasDeferredCopy(Hal* hal) const {
  absl::MutexLock lock(&mutex_);
  if (copy_ != Copy::kDeferred) return false;
  CHECK(copy_hal_ == hal) << "The buffer is copied to another device";
  return true;
}

ImxError ImxDeviceBuffer::StartDeferredCopy(Hal* hal) {
  absl::MutexLock lock(&mutex_);
  CheckNoActiveCopy();
  if (memory_->StartCopyFromHost(deferred_data_, hal) != 0) return IMX_FAILURE;
  RecordWrite(deferred_data_, memory_.get());
  copy_ = Copy::kActive;
  copy_hal_ = hal;
  return IMX_SUCCESS;
}

ImxError ImxDeviceBuffer::WaitForCopy(Hal* hal, absl::Duration timeout) {
  absl::MutexLock lock(&mutex_);
  if (copy_ == Copy::kNone) return IMX_SUCCESS;
  CHECK(copy_hal_ == hal) << "The buffer is copied to another device";
  if (copy_ == Copy::kDeferred &&
      memory_->StartCopyFromHost(deferred_data_, hal) != 0) {
    return IMX_FAILURE;
  }
  copy_ = Copy::kNone;
  copy_hal_ = nullptr;
  deferred_data_ = nullptr;
  if (memory_->WaitForCopyFromHost(timeout) != 0) return IMX_FAILURE;
  is_on_device_ = true;
  return IMX_SUCCESS;
}

void ImxDeviceBuffer::SetIsOnDevice(bool is_on_device) {
  absl::MutexLock lock(&mutex_);
  is_on_device_ = is_on_device;
}

bool ImxDeviceBuffer::IsOnDevice() const {
  absl::MutexLock lock(&mutex_);
  return is_on_device_;
}

ImxError ImxDeviceBuffer::Release() {
  absl::MutexLock lock(&mutex_);
  return memory_->Close() ? IMX_SUCCESS : IMX_FAILURE;
}

namespace imx_internal {

void DeviceBufferDeleter::operator()(ImxDeviceBuffer* buffer) const {
  DeleteDeviceBuffer(buffer);
}

DeviceBufferPtr CreateDeviceBuffer(const MemoryAllocator& allocator,
                                   uint64_t size,
                                   const SharedMemoryOptions& options) {
  std::unique_ptr<DeviceMemory> memory = allocator.Allocate(size, options);
  if (memory == nullptr) {
    LOG(WARNING) << "allocate DeviceBufferManaged failed; size: " << size
                 << " (Note: In async mode, retry allocation may succeed!)";
    return nullptr;
  }
  DeviceBufferPtr buffer(new ImxDeviceBuffer(std::move(memory)));
  VLOG(1) << "Allocated device buffer: type " << buffer->type_name()
          << ", handle " << buffer.get() << ", size " << size;
  Session::GetInstance().TrackDeviceBuffer(buffer.get());
  return buffer;
}

ImxError DeleteDeviceBuffer(ImxDeviceBuffer* buffer) {
  // Notices if it was deleted before.
  Session::GetInstance().UntrackDeviceBuffer(buffer);
  VLOG(1) << "Deleting device buffer: handle " << buffer << ", size "
          << buffer->size();
  const ImxError result = buffer->Release();
  delete buffer;
  return result;
}

}  // namespace imx_internal
