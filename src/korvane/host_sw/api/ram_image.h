#ifndef KORVANE_HOST_SW_API_RAM_IMAGE_H_
#define KORVANE_HOST_SW_API_RAM_IMAGE_H_

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

#include "absl/types/span.h"
#include "korvane/host_sw/api/device_buffer.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/api/memory_allocator.h"
#include "korvane/host_sw/hal/hal_interface.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "korvane/interfaces/software/buffer_description.h"

namespace imx_internal {

// What one of a stencil processor's memories is to hold, in a buffer from where
// a DMA channel fetches it.
class RamImage {
 public:
  // Null if there is not enough memory.
  static std::unique_ptr<RamImage> Create(const MemoryAllocator& allocator,
                                          uint64_t size);
  // A program. In the buffer, the bytes of each word run backwards.
  static std::unique_ptr<RamImage> CreateForProgram(
      const MemoryAllocator& allocator, absl::Span<const uint8_t> program);
  // As many bytes of a file as they are. Also null if there are fewer.
  static std::unique_ptr<RamImage> CreateFromFile(
      const MemoryAllocator& allocator, const std::string& path, size_t size);

  ImxDeviceBuffer* buffer() const { return buffer_.get(); }
  // As DMA channels see it: four rows of 16-bit values.
  const common::software::BufferDescription& description() const {
    return description_;
  }

  // Between these two, the host may write its bytes.
  ImxError Lock();
  void Unlock();
  // Unless it is there already.
  ImxError CopyToDevice(imx_hal::HalInterface* hal);
  bool IsLocked() const { return bytes_ != nullptr; }
  absl::Span<uint8_t> bytes() const { return {bytes_, buffer_->size()}; }

 private:
  explicit RamImage(DeviceBufferPtr buffer);

  const DeviceBufferPtr buffer_;
  common::software::BufferDescription description_;
  uint8_t* bytes_ = nullptr;  // While it is locked.
};

// What the lanes of a processor find in their own memories when a job begins.
// In the buffer, a plane for each entry has the values of all lanes, in tiles.
class VectorRamImage {
 public:
  // Null if there is not enough memory.
  static std::unique_ptr<VectorRamImage> Create(
      const MemoryAllocator& allocator,
      const common::hardware::StencilProcessorDescription& stp);

  RamImage& ram() const { return *ram_; }
  // As the host sees it while it is locked.
  common::software::BufferDescription GetHostDescription() const;

 private:
  VectorRamImage(std::unique_ptr<RamImage> ram,
                 const common::software::BufferDescription& layout)
      : ram_(std::move(ram)), layout_(layout) {}

  const std::unique_ptr<RamImage> ram_;
  const common::software::BufferDescription layout_;
};

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_RAM_IMAGE_H_
