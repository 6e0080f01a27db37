#include <cstdint>

#include "base/check.h"
#include "base/log.h"
#include "base/vlog.h"
#include "korvane/host_sw/api/device.h"
#include "korvane/host_sw/api/device_buffer.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/api/imx_flags.h"
#include "korvane/host_sw/api/memory_allocator.h"
#include "korvane/host_sw/api/session.h"
#include "korvane/host_sw/profile/profiler.h"

using imx_internal::MemoryAllocator;
using imx_internal::Session;

// The buffers that callers of the host API have.

namespace {

// Smaller ones are not worth a descriptor.
constexpr uint64_t kMaxHeapSize = 1024;

bool NeedsSharedMemory(uint64_t size) {
  return Session::GetInstance().UsesCommandQueues() ||
         (size > kMaxHeapSize && FlagValue(FLAGS_ion_device_buffer_hack));
}

bool AreFlagsKnown(const ImxCopyDeviceBufferInfo& info) {
  if (info.flags == 0) return true;
  LOG(ERROR) << "Unknown flags for copying a device buffer: " << info.flags;
  return false;
}

}  // namespace

ImxError ImxCreateDeviceBuffer(uint64_t size_bytes, uint32_t flags,
                               ImxDeviceBuffer** buffer) {
  static const MemoryAllocator* const heap =
      MemoryAllocator::CreateForHeap().release();
  const MemoryAllocator* allocator = heap;
  if (NeedsSharedMemory(size_bytes)) {
    allocator = MemoryAllocator::GetInstance();
    if (allocator == nullptr) return IMX_OUT_OF_MEMORY;
  } else if (flags != 0) {
    LOG(ERROR) << "Invalid flag passed to ImxTavikCreateDeviceBufferSimple";
    return IMX_INVALID_ARGUMENT;
  }
  auto new_buffer =
      imx_internal::CreateDeviceBuffer(*allocator, size_bytes, {});
  if (new_buffer == nullptr) return IMX_OUT_OF_MEMORY;
  *buffer = new_buffer.release();
  return IMX_SUCCESS;
}

ImxError ImxDeleteDeviceBuffer(ImxDeviceBuffer* buffer) {
  return imx_internal::DeleteDeviceBuffer(buffer);
}

ImxError ImxDeleteDeviceBufferAsync(ImxDeviceBuffer* buffer,
                                    ImxDevice* device) {
  CHECK(Session::GetInstance().UntrackDeviceBuffer(buffer))
      << "Double Async deletion; buffer: " << buffer;
  VLOG(1) << "Deleting device buffer (async): type " << buffer->type_name()
          << ", handle " << buffer << ", size " << buffer->size();
  device->job_queue().EnqueueCleanUp([buffer] {
    const ImxError error = buffer->Release();
    delete buffer;
    return error;
  });
  return IMX_SUCCESS;
}

ImxError ImxLockDeviceBuffer(ImxDeviceBuffer* buffer, void** vaddr) {
  return buffer->Lock(vaddr);
}

ImxError ImxUnlockDeviceBuffer(ImxDeviceBuffer* buffer) {
  return buffer->Unlock();
}

ImxError ImxDefaultCopyDeviceBufferInfo(ImxCopyDeviceBufferInfo* copy_info) {
  *copy_info = {};
  return IMX_SUCCESS;
}

ImxError ImxCopyDeviceBufferToHostVaddr(
    ImxDevice* device, const ImxCopyDeviceBufferInfo* copy_info,
    ImxDeviceBuffer* buffer, void* host_vaddr) {
  if (!AreFlagsKnown(*copy_info)) return IMX_INVALID_ARGUMENT;
  const korvane::ScopedProfileRecord record(
      {profiler::KorvaneTimeslice::AP_READ, ""});
  return buffer->CopyToHost(host_vaddr, device->hal());
}

ImxError ImxCopyDeviceBufferFromHostVaddrDeferred(
    ImxDevice* device, const ImxCopyDeviceBufferInfo* copy_info,
    const void* host_vaddr, ImxDeviceBuffer* buffer) {
  if (!AreFlagsKnown(*copy_info)) return IMX_INVALID_ARGUMENT;
  return buffer->DeferCopyFromHost(host_vaddr, device->hal());
}
