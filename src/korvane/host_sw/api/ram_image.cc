/*
 * Creates the memory that DMA reads when processors are loaded, and describes it for the hardware.
 * A RamImage owns a device buffer that the host fills between Lock and Unlock and then passes on
 * with CopyToDevice. A VectorRamImage adds a second view of the same bytes, arranged by lanes and
 * entries, for those who write them.
 */
#include "korvane/host_sw/api/ram_image.h"

#include <fstream>
#include <utility>

#include "absl/memory/memory.h"
#include "base/log.h"
#include "korvane/host_sw/profile/profiler.h"

namespace imx_internal {
namespace {

using common::software::BufferDescription;

constexpr size_t kWordBytes = 16;
// Programs are uploaded in pairs of words.
constexpr size_t kProgramUnit = 2 * kWordBytes;
// Of the kernel: heaps that are one piece, and a cache that we flush.
constexpr SharedMemoryOptions kMemoryOptions = {2, 2};

// Matches the stripe height that processor_upload.cc sets for its DMA channel.
constexpr int64_t kRows = 4;

// Presents the buffer as 16-bit values in four rows, whatever it contains: 64 bytes are 32 values,
// hence 8 x 4. A negative share handle means that the buffer cannot be shared.
BufferDescription DescribeBuffer(const ImxDeviceBuffer& buffer) {
  const auto values = static_cast<int64_t>(buffer.size() / 2);
  BufferDescription description((values + kRows - 1) / kRows, kRows, 1, 16);
  description.shareable = buffer.share_handle() >= 0;
  description.share_fd = buffer.share_handle();
  return description;
}

}  // namespace

std::unique_ptr<RamImage> RamImage::Create(const MemoryAllocator& allocator,
                                           uint64_t size) {
  DeviceBufferPtr buffer = CreateDeviceBuffer(allocator, size, kMemoryOptions);
  if (buffer == nullptr) return nullptr;
  return absl::WrapUnique(new RamImage(std::move(buffer)));
}

// Rounds the size up to whole units, so 40 bytes become 64, and returns null if the memory cannot
// be had or locked.
std::unique_ptr<RamImage> RamImage::CreateForProgram(
    const MemoryAllocator& allocator, absl::Span<const uint8_t> program) {
  const size_t size =
      (program.size() + kProgramUnit - 1) / kProgramUnit * kProgramUnit;
  std::unique_ptr<RamImage> image = Create(allocator, size);
  if (image == nullptr || image->Lock() != IMX_SUCCESS) return nullptr;
  const absl::Span<uint8_t> bytes = image->bytes();
  // What is missing at the end repeats the beginning.
  for (size_t i = 0; i < size; ++i) {
    // The exclusive or reverses the bytes within each word of 16: byte 0 comes from 15, byte 17
    // from 30. For a program of 40 bytes, byte 32 would come from 47, which wraps around to 7.
    bytes[i] = program[(i ^ (kWordBytes - 1)) % program.size()];
  }
  image->Unlock();
  return image;
}

// The file needs at least size bytes; a shorter one sets the stream's error state and gives null.
// Anything beyond size is ignored.
std::unique_ptr<RamImage> RamImage::CreateFromFile(
    const MemoryAllocator& allocator, const std::string& path, size_t size) {
  std::unique_ptr<RamImage> image = Create(allocator, size);
  if (image == nullptr || image->Lock() != IMX_SUCCESS) return nullptr;
  std::ifstream file(path, std::ios::binary);
  file.read(reinterpret_cast<char*>(image->bytes().data()),
            static_cast<std::streamsize>(size));
  image->Unlock();
  if (file.good()) return image;
  LOG(ERROR) << "Error reading: " << path << " " << size;
  return nullptr;
}

// The description is made from buffer_, not from the parameter that was moved away, so buffer_ has
// to be declared before description_.
RamImage::RamImage(DeviceBufferPtr buffer)
    : buffer_(std::move(buffer)), description_(DescribeBuffer(*buffer_)) {}

// Makes bytes() usable and enters the host address into the description. A failure changes
// neither.
ImxError RamImage::Lock() {
  void* address = nullptr;
  const ImxError error = buffer_->Lock(&address);
  if (error != IMX_SUCCESS) return error;
  bytes_ = static_cast<uint8_t*>(address);
  description_.base_address =
      static_cast<int64_t>(reinterpret_cast<uintptr_t>(address));
  description_.memory_space = common::software::BUFFER_MEMORY_SPACE_HOST;
  return IMX_SUCCESS;
}

void RamImage::Unlock() {
  buffer_->Unlock();
  bytes_ = nullptr;
}

// Does nothing for a buffer that is already on the device; otherwise the copy is recorded in the
// profile.
ImxError RamImage::CopyToDevice(imx_hal::HalInterface* hal) {
  if (buffer_->IsOnDevice()) return IMX_SUCCESS;
  const korvane::ScopedProfileRecord record(
      {profiler::KorvaneTimeslice::AP_JOB_WRITE, ""});
  return buffer_->CopyFromHost(nullptr, hal);
}

// The tiled layout has a plane for each entry of the lanes' memory, and its computed size decides
// how much is allocated.
std::unique_ptr<VectorRamImage> VectorRamImage::Create(
    const MemoryAllocator& allocator,
    const common::hardware::StencilProcessorDescription& stp) {
  const BufferDescription layout(
      common::software::BUFFER_LAYOUT_TILED, stp.simd_width, stp.simd_height,
      stp.private_memory_entries, 16, /*components_per_plane=*/1);
  std::unique_ptr<RamImage> ram =
      RamImage::Create(allocator, static_cast<uint64_t>(layout.ComputeSize()));
  if (ram == nullptr) return nullptr;
  return absl::WrapUnique(new VectorRamImage(std::move(ram), layout));
}

// Combines the lane layout with the current address of the memory, which is known only once ram_
// has been locked.
BufferDescription VectorRamImage::GetHostDescription() const {
  BufferDescription description = layout_;
  description.base_address = ram_->description().base_address;
  description.memory_space = ram_->description().memory_space;
  return description;
}

}  // namespace imx_internal
