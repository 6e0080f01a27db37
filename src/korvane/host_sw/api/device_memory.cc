/*
 * Implements what kinds of device memory share: copies through the HAL, which default to the
 * mapping as the host's side, and a running total of bytes for the profiler. Heap memory builds on
 * both, and its record lives exactly as long as the object.
 */
#include "korvane/host_sw/api/device_memory.h"

#include <cerrno>
#include <cstdlib>
#include <limits>

#include "absl/memory/memory.h"
#include "base/log.h"

namespace imx_internal {
namespace {

std::atomic<uint64_t> heap_bytes = 0;

}  // namespace

int32_t DeviceMemory::CopyToHost(void* data, imx_hal::HalInterface* hal) {
  uint8_t* const mapping = Map();
  if (mapping == nullptr) return -ENOMEM;
  // Without data, the mapping is both source and target.
  const int32_t error =
      hal->ReadFromBuffer(mapping, size_, data != nullptr ? data : mapping);
  if (error != 0) {
    LOG(ERROR) << "Failure to read from device buffer via hal->ReadFromBuffer "
                  "command; error: "
               << error;
  }
  return error;
}

int32_t DeviceMemory::StartCopyFromHost(const void* data,
                                        imx_hal::HalInterface* hal) {
  uint8_t* const mapping = Map();
  if (mapping == nullptr) return -ENOMEM;
  const int32_t error =
      hal->WriteToBuffer(mapping, size_, data != nullptr ? data : mapping);
  if (error != 0) {
    LOG(ERROR) << "Failure to write to device buffer via hal->WriteToBuffer "
                  "command; error: "
               << error;
  }
  return error;
}

MemoryRecord::MemoryRecord(std::atomic<uint64_t>* total, size_t size,
                           korvane::Profiler::EventType type,
                           const char* type_name)
    : total_(*total), size_(size), type_(type), type_name_(type_name) {
  // The atomic addition returns the new total, so no other thread's change can slip in between
  // adding and reading.
  const uint64_t now = total_ += size_;
  korvane::Profiler::GetInstance().RecordBuffer(
      type_, now, static_cast<int64_t>(size_), type_name_);
}

MemoryRecord::~MemoryRecord() {
  const uint64_t now = total_ -= size_;
  korvane::Profiler::GetInstance().RecordBuffer(
      type_, now, -static_cast<int64_t>(size_), type_name_);
}

std::unique_ptr<HeapMemory> HeapMemory::Create(size_t size) {
  // Without this check the rounding below could wrap around to 0. It always adds a block or part
  // of one: 5000 becomes 79 * 64 = 5056, 128 becomes 192, and 0 becomes 64.
  if (size > std::numeric_limits<size_t>::max() - kDeviceMemoryAlignment) {
    return nullptr;
  }
  // DMA channels read tables in whole blocks, also at their ends.
  const size_t whole_blocks =
      (size / kDeviceMemoryAlignment + 1) * kDeviceMemoryAlignment;
  void* data = nullptr;
  if (posix_memalign(&data, kDeviceMemoryAlignment, whole_blocks) != 0) {
    return nullptr;
  }
  return absl::WrapUnique(new HeapMemory(size, static_cast<uint8_t*>(data)));
}

// The base class and the record get the size asked for, not the rounded one.
HeapMemory::HeapMemory(size_t size, uint8_t* data)
    : DeviceMemory(size),
      data_(data),
      record_(&heap_bytes, size, profiler::KorvaneTimeslice::BUFFER_MALLOC,
              "malloc") {}

HeapMemory::~HeapMemory() { std::free(data_); }

}  // namespace imx_internal
