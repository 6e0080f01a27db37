/*
 * Keeps one block of memory usable from two sides, the host and the image processor. A copy to the
 * device goes in one step or is deferred, started and awaited; copy_ remembers how far it came,
 * and FinishCopy() makes up for steps still due, also before contents are read back. The copying
 * methods hold mutex_ while they wait, so others who need it block as long. The functions at the
 * end create and delete buffers and tell the session, whose recorder also logs what happens to
 * remote memory.
 */
#include "korvane/host_sw/api/device_buffer.h"

#include <atomic>
#include <cstring>
#include <utility>

#include "absl/strings/str_cat.h"
#include "base/check.h"
#include "base/log.h"
#include "base/vlog.h"
#include "korvane/host_sw/api/execution_platform.h"
#include "korvane/host_sw/api/session.h"
#include "korvane/host_sw/command/queue/command_recorder.h"
#include "korvane/host_sw/profile/profiler.h"

using imx_internal::DeviceMemory;
using imx_internal::GetJobTimeout;
using korvane::ScopedProfileRecord;
using profiler::KorvaneTimeslice;

namespace {

// For logs.
std::atomic<int32_t> num_copies_to_host = 0;
std::atomic<int32_t> num_copies_to_device = 0;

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

// The recorder is given 32 bits, so larger sizes would lose their upper part: (1 << 32) + 64 would
// become 64. The tests expect CreateDeviceBuffer() to refuse that size.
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

// size_ is declared before memory_ and so is set before the move empties the parameter. In the
// opposite order this would read through a null pointer.
ImxDeviceBuffer::ImxDeviceBuffer(std::unique_ptr<DeviceMemory> memory)
    : size_(memory->size()), memory_(std::move(memory)) {
  if (ipu::CommandRecorder* const recorder = GetRecorder(*memory_)) {
    recorder->RecordBufferAlloc(SizeOf(*memory_),
                                imx_internal::kDeviceMemoryAlignment,
                                memory_->share_handle());
  }
}

ImxDeviceBuffer::~ImxDeviceBuffer() {
  if (ipu::CommandRecorder* const recorder = GetRecorder(*memory_)) {
    recorder->RecordBufferFree(memory_->share_handle());
  }
}

const char* ImxDeviceBuffer::type_name() const {
  absl::MutexLock lock(&mutex_);
  return memory_->type_name();
}

int32_t ImxDeviceBuffer::share_handle() const {
  absl::MutexLock lock(&mutex_);
  return memory_->share_handle();
}

uint8_t* ImxDeviceBuffer::Map() {
  absl::MutexLock lock(&mutex_);
  return memory_->Map();
}

// Map() takes mutex_ itself, and absl::Mutex is not reentrant, so it must not be held here. The
// mark is only informative: it keeps no copy from running.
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

// A copy to the device that is deferred or under way is finished first. Else this would fetch
// older contents and, without data, put them over the newer bytes in the mapping.
ImxError ImxDeviceBuffer::CopyToHost(void* data, Hal* hal) {
  absl::MutexLock lock(&mutex_);
  const ScopedProfileRecord record(
      {KorvaneTimeslice::IMX_BUFFER_COPY_DEVICE_TO_HOST,
       absl::StrCat("Imx Buffer Copy Device-to-Host; size: ", size_)});
  const int32_t number = ++num_copies_to_host;
  VLOG(2) << "ImxDeviceBuffer::CopyDeviceToHost #" << number
          << "; host_vaddr: " << data << " size: " << size_;
  // The host's bytes are newer.
  if (FinishCopy(hal, GetJobTimeout()) != IMX_SUCCESS ||
      memory_->CopyToHost(data, hal) != 0) {
    return IMX_FAILURE;
  }
  is_on_host_ = true;
  if (ipu::CommandRecorder* const recorder = GetRecorder(*memory_)) {
    recorder->RecordBufferRead(memory_->share_handle(), 0, SizeOf(*memory_),
                               data != nullptr ? data : memory_->Map());
  }
  return IMX_SUCCESS;
}

ImxError ImxDeviceBuffer::CopyFromHost(const void* data, Hal* hal) {
  absl::MutexLock lock(&mutex_);
  const ScopedProfileRecord record(
      {KorvaneTimeslice::IMX_BUFFER_COPY_HOST_TO_DEVICE,
       absl::StrCat("Imx Buffer Copy Host-to-Device; size: ", size_)});
  const int32_t number = ++num_copies_to_device;
  VLOG(2) << "ImxDeviceBuffer::CopyHostToDevice #" << number
          << "; host_vaddr: " << data << " size: " << size_;
  // This copy replaces the whole buffer, so an earlier one that is still pending is forgotten. If
  // it were finished later, it would count as due although its contents are outdated.
  copy_ = Copy::kNone;
  if (memory_->StartCopyFromHost(data, hal) != 0 ||
      memory_->WaitForCopyFromHost(GetJobTimeout()) != 0) {
    return IMX_FAILURE;
  }
  is_on_device_ = true;
  RecordWrite(data, memory_.get());
  return IMX_SUCCESS;
}

// For remote memory this sends nothing yet: the bytes are kept in the mapping, from where the
// later steps take them, so the caller's data is not needed after this call.
ImxError ImxDeviceBuffer::DeferCopyFromHost(const void* data, Hal* hal) {
  absl::MutexLock lock(&mutex_);
  VLOG(2) << "CopyHostToDeviceDeferred; host_vaddr: " << data
          << " size: " << size_;
  if (!memory_->IsRemote()) {
    // Where both see the same memory, there is nothing to gain by waiting.
    if (memory_->StartCopyFromHost(data, hal) != 0) return IMX_FAILURE;
  } else if (data != nullptr) {
    std::memcpy(memory_->Map(), data, size_);
  }
  // Also for local memory, whose bytes are already written, so that jobs take the same steps for
  // both kinds.
  copy_ = Copy::kDeferred;
  return IMX_SUCCESS;
}

bool ImxDeviceBuffer::HasDeferredCopy() const {
  absl::MutexLock lock(&mutex_);
  return copy_ == Copy::kDeferred;
}

ImxError ImxDeviceBuffer::StartDeferredCopy(Hal* hal) {
  absl::MutexLock lock(&mutex_);
  VLOG(2) << "CopyHostToDeviceAsync; host_vaddr: "
          << static_cast<void*>(memory_->Map()) << " size: " << size_;
  // A failure leaves copy_ as it was, so a deferred copy can still be started later.
  if (memory_->StartCopyFromHost(nullptr, hal) != 0) return IMX_FAILURE;
  RecordWrite(nullptr, memory_.get());
  copy_ = Copy::kActive;
  return IMX_SUCCESS;
}

ImxError ImxDeviceBuffer::WaitForCopy(Hal* hal, absl::Duration timeout) {
  absl::MutexLock lock(&mutex_);
  return FinishCopy(hal, timeout);
}

ImxError ImxDeviceBuffer::FinishCopy(Hal* hal, absl::Duration timeout) {
  if (copy_ == Copy::kNone) return IMX_SUCCESS;
  // Set to kDeferred before trying, so that both failures below leave the copy to be repeated in
  // full. A started copy needs only the wait. If that times out, kActive has become kDeferred, and
  // the next call sends the mapping again before it waits.
  const Copy state = std::exchange(copy_, Copy::kDeferred);
  if ((state != Copy::kActive &&
       memory_->StartCopyFromHost(nullptr, hal) != 0) ||
      memory_->WaitForCopyFromHost(timeout) != 0) {
    return IMX_FAILURE;
  }
  copy_ = Copy::kNone;
  is_on_device_ = true;
  return IMX_SUCCESS;
}

// Unlike a copy, after which both flags can be true, this makes the other side stale. A pending
// copy stays pending.
void ImxDeviceBuffer::SetPlace(bool is_on_device) {
  absl::MutexLock lock(&mutex_);
  is_on_device_ = is_on_device;
  is_on_host_ = !is_on_device;
}

bool ImxDeviceBuffer::IsOnHost() const {
  absl::MutexLock lock(&mutex_);
  return is_on_host_;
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

// A deleter cannot return anything, so whether the memory could be given back is lost here.
void DeviceBufferDeleter::operator()(ImxDeviceBuffer* buffer) const {
  DeleteDeviceBuffer(buffer);
}

DeviceBufferPtr CreateDeviceBuffer(const MemoryAllocator& allocator,
                                   uint64_t size,
                                   const SharedMemoryOptions& options) {
  std::unique_ptr<DeviceMemory> memory = allocator.Allocate(size, options);
  if (memory == nullptr) {
    LOG(WARNING) << "allocate DeviceBuffer"
                 << (allocator.UsesHeap() ? "Simple" : "Managed")
                 << " failed; size: " << size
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
  // Comes before anything reads the buffer, because after an earlier deletion the pointer dangles.
  // The object is deleted below even if its memory could not be released.
  CHECK(Session::GetInstance().UntrackDeviceBuffer(buffer))
      << "Double deletion (after an earlier async delete); buffer: " << buffer;
  VLOG(1) << "Deleting device buffer: type " << buffer->type_name()
          << ", handle " << buffer << ", size " << buffer->size();
  const ImxError result = buffer->Release();
  delete buffer;
  return result;
}

}  // namespace imx_internal
