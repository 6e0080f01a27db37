#ifndef KORVANE_HOST_SW_API_DEVICE_MEMORY_H_
#define KORVANE_HOST_SW_API_DEVICE_MEMORY_H_

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>

#include "absl/time/time.h"
#include "korvane/host_sw/hal/hal_interface.h"
#include "korvane/host_sw/profile/profiler.h"

namespace imx_internal {

// Where buffers begin, whatever kind they are.
constexpr uint32_t kDeviceMemoryAlignment = 64;

// The memory behind a device buffer, which may be of several kinds. This one is
// in the host's memory, where the image processor reads and writes it, too. So
// copying to the device only fills it.
//
// Numbers that are returned are 0 or negative error codes. One thread at a
// time.
class DeviceMemory {
 public:
  explicit DeviceMemory(size_t size) : size_(size) {}
  virtual ~DeviceMemory() = default;
  DeviceMemory(const DeviceMemory&) = delete;
  DeviceMemory& operator=(const DeviceMemory&) = delete;

  size_t size() const { return size_; }
  virtual const char* type_name() const = 0;
  // On another chip. Then what the host maps is a copy.
  virtual bool IsRemote() const { return false; }

  // Always the same address, until the end. Null if that fails.
  virtual uint8_t* Map() = 0;
  // The host has finished with it for now.
  virtual int32_t Flush() { return 0; }
  // By which the image processor knows it: a descriptor of this process, or a
  // handle on the other chip. -1 if it cannot.
  virtual int32_t share_handle() const { return -1; }

  // Copies move everything. Without an address, that of Map() counts.
  virtual int32_t CopyToHost(void* data, imx_hal::HalInterface* hal);
  // Remote memory reads the data until the copy is over.
  virtual int32_t StartCopyFromHost(const void* data,
                                    imx_hal::HalInterface* hal);
  // If none was started, copies from Map().
  virtual int32_t WaitForCopyFromHost(absl::Duration /*timeout*/) { return 0; }

  // Last of all. Whether everything could be given back.
  virtual bool Close() { return true; }

 private:
  const size_t size_;
};

// Tells developers how much memory of a kind is in use, while it lives.
class MemoryRecord {
 public:
  // The total of its kind.
  MemoryRecord(std::atomic<uint64_t>* total, size_t size,
               korvane::Profiler::EventType type, const char* type_name);
  ~MemoryRecord();
  MemoryRecord(const MemoryRecord&) = delete;
  MemoryRecord& operator=(const MemoryRecord&) = delete;

 private:
  std::atomic<uint64_t>& total_;
  const size_t size_;
  const korvane::Profiler::EventType type_;
  const char* const type_name_;
};

// From the heap. Only the host can use it.
class HeapMemory final : public DeviceMemory {
 public:
  // Null if there is not enough.
  static std::unique_ptr<HeapMemory> Create(size_t size);
  ~HeapMemory() override;

  const char* type_name() const override { return "malloc"; }
  uint8_t* Map() override { return data_; }

 private:
  HeapMemory(size_t size, uint8_t* data);

  uint8_t* const data_;
  const MemoryRecord record_;
};

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_DEVICE_MEMORY_H_
