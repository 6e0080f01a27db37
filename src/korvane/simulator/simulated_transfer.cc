/*
 * Carries out one DMA transfer between memory and a line buffer or the memories of a processor.
 * The constructor adapts the image description, Start gets hold of the memory and points the
 * description at it, and Run then moves everything in one go. Run returns false if the line buffer
 * is not ready, having moved nothing, so it can be tried again. User memory that is not shared is
 * worked on as a copy, which ReadBack hands over afterwards.
 */
#include "korvane/simulator/simulated_transfer.h"

#include <sys/mman.h>
#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <cstring>
#include <vector>

#include "korvane/base/integer_math.h"

namespace korvane {
namespace {

using common::hardware::DMA_CHANNEL_TERMINAL_DRAM;
using common::hardware::DMA_CHANNEL_TERMINAL_LBP;
using common::hardware::DMA_CHANNEL_TERMINAL_STP;
using common::hardware::DmaChannelConfig;
using common::hardware::IpuMemoryType;
using common::software::BUFFER_ENCODING_ARGB2101010;
using common::software::BUFFER_ENCODING_RGBA1010102;
using common::software::BUFFER_LAYOUT_LINEAR;
using common::software::BUFFER_LAYOUT_TILED;
using common::software::BUFFER_MEMORY_SPACE_HOST;
using common::software::BufferDescription;

// Pixels of 10 bits are signed in line buffers.
uint16_t Widen(int64_t value, int64_t bits) {
  // Ten bits with the top one set become negative: 512 turns into -512, stored as 0xfe00. Values
  // of other widths are stored as they are.
  return static_cast<uint16_t>(bits == 10 ? base::ExtendBits(value, 10, true)
                                          : value);
}

// The low bits, as many as the component has.
int64_t Narrow(uint16_t value, const BufferDescription& image, int64_t c) {
  // In these two encodings bits_per_component does not hold for alpha, which has 2 bits. A stored
  // 0xffff becomes 3 as alpha and 1023 as a 10-bit color.
  const bool is_alpha =
      c == 3 && (image.encoding == BUFFER_ENCODING_RGBA1010102 ||
                 image.encoding == BUFFER_ENCODING_ARGB2101010);
  const int64_t bits = is_alpha ? 2 : image.bits_per_component;
  return base::ExtendBits(value, static_cast<int32_t>(bits), false);
}

// Where the pixels of an image lie in a line buffer, along one axis: a transfer
// starts at a column of the whole image, of which the buffer holds a part.
struct PixelMap {
  int64_t first_pixel;   // Of the image in memory.
  int64_t first_stored;  // In the line buffer.

  // If pixel 0 goes to column 4 of the line buffer, pixel 3 goes to column 7.
  int64_t ToLineBuffer(int64_t pixel) const {
    return pixel - first_pixel + first_stored;
  }
};

// One that starts before the image moves nothing until it gets there.
PixelMap MapPixels(int64_t image_offset, int64_t line_buffer_offset,
                   int64_t stored_offset) {
  // The second value is the column in the buffer, but at least 0. With a stored offset of 2, a
  // line buffer offset of 3 gives 3 + 2 = 5, and one of -4 gives -2 + 2 = 0.
  return {std::max<int64_t>(image_offset, 0),
          std::max(-stored_offset, line_buffer_offset) + stored_offset};
}

// Calls visit(x, y, component, &value) for what both have.
template <typename Visit>
void ForEachCommonValue(const DmaChannelConfig& config,
                        const BufferDescription& image,
                        SimulatedLineBuffer* line_buffer, const Visit& visit) {
  const auto& stored_offset = line_buffer->config.image_offset;
  const PixelMap columns = MapPixels(
      config.image_offset.x, config.line_buffer_offset.x, stored_offset.x);
  const PixelMap rows = MapPixels(config.image_offset.y,
                                  config.line_buffer_offset.y, stored_offset.y);
  SimulatedImage& stored = line_buffer->image;
  for (int64_t c = 0; c < image.GetTotalComponents(); ++c) {
    for (int64_t y = rows.first_pixel; y < image.height; ++y) {
      for (int64_t x = columns.first_pixel; x < image.width; ++x) {
        const int64_t stored_x = columns.ToLineBuffer(x);
        const int64_t stored_y = rows.ToLineBuffer(y);
        // The loops run over the image in memory, and this skips what the line buffer does not
        // hold. Neither has to cover the other.
        if (stored.Contains(stored_x, stored_y, c)) {
          visit(x, y, c, &stored.At(stored_x, stored_y, c));
        }
      }
    }
  }
}

// Words of programs are stored backwards.
void ReverseWords(std::vector<uint8_t>* program) {
  // A rest shorter than a word is left as it is: of 40 bytes, the first two words are each turned
  // round and the last 8 bytes stay.
  constexpr size_t kWordBytes = 16;
  for (size_t end = kWordBytes; end <= program->size(); end += kWordBytes) {
    const auto last = program->begin() + static_cast<std::ptrdiff_t>(end);
    std::reverse(last - kWordBytes, last);
  }
}

}  // namespace

// Holds either a copy or a mapping. bytes_ and size_ describe the usable part in both cases, so
// callers need not tell them apart.
class SimulatedTransfer::Memory {
 public:
  // A copy of the user's own.
  Memory(const void* data, size_t size)
      : copy_(static_cast<const uint8_t*>(data),
              static_cast<const uint8_t*>(data) + size),
        bytes_(copy_.data()),
        size_(size) {}

  // Shared memory. Without any bytes if that fails.
  Memory(int fd, size_t offset) {
    // The size comes from the file itself. An offset at or behind its end leaves no bytes, which
    // Start reports as EFAULT if the image needs some.
    struct stat status;
    if (fstat(fd, &status) != 0) return;
    const auto size = static_cast<size_t>(status.st_size);
    if (size <= offset) return;
    // Maps from the start of the file, since mmap wants an offset of whole pages and the image's
    // may be any number.
    void* const mapping =
        mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, fd, 0);
    if (mapping == MAP_FAILED) return;
    mapping_ = mapping;
    bytes_ = static_cast<uint8_t*>(mapping) + offset;
    size_ = size - offset;
  }

  ~Memory() {
    // Gives back the full length: with a file of 4096 bytes and an offset of 100, size_ is 3996
    // and the sum is 4096 again.
    if (mapping_ != nullptr) munmap(mapping_, bytes_ + size_ - mapping_start());
  }
  Memory(const Memory&) = delete;
  Memory& operator=(const Memory&) = delete;

  uint8_t* bytes() const { return bytes_; }
  size_t size() const { return size_; }
  bool is_copy() const { return mapping_ == nullptr; }

 private:
  uint8_t* mapping_start() const { return static_cast<uint8_t*>(mapping_); }

  // Must stay declared before bytes_: members are initialized in this order, and bytes_ takes its
  // value from copy_.data().
  std::vector<uint8_t> copy_;
  void* mapping_ = nullptr;
  uint8_t* bytes_ = nullptr;
  size_t size_ = 0;
};

SimulatedTransfer::SimulatedTransfer(const DmaChannelConfig& config)
    : config_(config), image_(config.buffer_description) {
  // Width and height follow from the strides, which must not be 0. Rows of 64 bytes with one pixel
  // per 16 bits are 8 * 64 * 1 / 16 = 32 pixels wide, and a plane of 2048 bytes then has 2048 / 64
  // = 32 rows.
  if (WantsPlaces()) {
    // It was told how much to fetch. The image ends with its rows and planes.
    image_.width = 8 * image_.row_stride_in_bytes *
                   image_.pixelgroup_size_in_pixels /
                   image_.pixelgroup_stride_in_bits;
    image_.height = image_.plane_stride_in_bytes / image_.row_stride_in_bytes;
    return;
  }
  // Memory has nothing of what comes before the image.
  image_.width += std::min(config.image_offset.x, 0);
  // An offset of -2 with a height of 10 leaves 8 rows in memory. Positive offsets change nothing
  // here.
  image_.height += std::min(config.image_offset.y, 0);
}

// Has to succeed before Run may touch memory. Returns 0 or an errno value.
int SimulatedTransfer::Start() {
  if (config_.src_terminal != DMA_CHANNEL_TERMINAL_DRAM &&
      config_.dst_terminal != DMA_CHANNEL_TERMINAL_DRAM) {
    return 0;  // From or to a camera link.
  }
  const auto needed = static_cast<size_t>(image_.ComputeUsedSize());
  memory_ =
      image_.shareable
          ? std::make_shared<Memory>(
                image_.share_fd, static_cast<size_t>(image_.share_offset_bytes))
          : std::make_shared<Memory>(image_.GetBaseAddressAsPointer(), needed);
  if (memory_->size() < needed) return EFAULT;
  // As many whole planes as the memory holds: 5000 bytes with planes of 2048 make 2. Gather relies
  // on this to tell which planes exist.
  if (WantsPlaces()) {
    image_.planes =
        static_cast<int64_t>(memory_->size()) / image_.plane_stride_in_bytes;
  }
  // From here on, reading and writing components through image_ goes to memory_, which therefore
  // has to stay alive.
  image_.memory_space = BUFFER_MEMORY_SPACE_HOST;
  image_.base_address =
      static_cast<int64_t>(reinterpret_cast<uintptr_t>(memory_->bytes()));
  return 0;
}

bool SimulatedTransfer::Run(SimulatedUnits* units) {
  auto& address = config_.line_buffer_address;
  // Decided first, because pool_id is then the number of a processor and there is no line buffer
  // to look up.
  if (config_.dst_terminal == DMA_CHANNEL_TERMINAL_STP) {
    FillProcessor(&units->processor(address.pool_id));
    return true;
  }
  // Gets pointers into config_, so what it changes stays changed, and ReadLineBuffer takes its
  // read pointer from there.
  units->FollowChain(address.pool_id, &address.lb_id, &address.ptr_id);
  SimulatedLineBuffer* const line_buffer =
      units->FindLineBuffer(address.pool_id, address.lb_id);
  if (config_.src_terminal == DMA_CHANNEL_TERMINAL_DRAM &&
      config_.dst_terminal == DMA_CHANNEL_TERMINAL_LBP) {
    return FillLineBuffer(line_buffer);
  }
  if (config_.src_terminal == DMA_CHANNEL_TERMINAL_LBP &&
      config_.dst_terminal == DMA_CHANNEL_TERMINAL_DRAM) {
    return ReadLineBuffer(line_buffer);
  }
  return false;  // No camera is connected.
}

// SetFilled comes last in both branches, since it opens the image to readers.
bool SimulatedTransfer::FillLineBuffer(SimulatedLineBuffer* line_buffer) {
  if (!line_buffer->CanBeFilled()) return false;
  if (config_.gather_mode) {
    Gather(&line_buffer->image);
    line_buffer->SetFilled();
    return true;
  }
  ForEachCommonValue(config_, image_, line_buffer,
                     [this](int64_t x, int64_t y, int64_t c, uint16_t* stored) {
                       *stored = Widen(image_.ReadComponent(x, y, c),
                                       image_.bits_per_component);
                     });
  line_buffer->SetFilled();
  return true;
}

// The direction matters too, as gather_mode can also be set on a transfer that reads a line
// buffer, where ReadLineBuffer keeps the image as places_.
bool SimulatedTransfer::WantsPlaces() const {
  return config_.gather_mode &&
         config_.dst_terminal == DMA_CHANNEL_TERMINAL_LBP;
}

// Around the image, there is 0.
void SimulatedTransfer::Gather(SimulatedImage* stored) {
  // A sheet has four rows of one column in places_: x, y and plane of its source, and a row that
  // is not used here. With sheets of 16 by 16, pixel (35, 20) finds its place in column 2, rows 4
  // to 6, and adds 3 to x and 4 to y.
  constexpr int32_t kRowsForSheet = 4;
  const auto& sheet = config_.sheet_size;
  for (int32_t y = 0; y < stored->height(); ++y) {
    for (int32_t x = 0; x < stored->width(); ++x) {
      const int32_t sheet_x = x / sheet.x;
      const int32_t sheet_y = y / sheet.y * kRowsForSheet;
      // Looks at the last of the four rows, so the others are there too. Pixels of a sheet without
      // a place keep their value.
      if (!places_.Contains(sheet_x, sheet_y + kRowsForSheet - 1, 0)) continue;
      const auto place = [&](int32_t row) {
        // Places are signed: 0xffff means -1, which lies outside the image and gives 0.
        return static_cast<int16_t>(places_.At(sheet_x, sheet_y + row, 0));
      };
      const int64_t from_x = place(0) + x % sheet.x;
      const int64_t from_y = place(1) + y % sheet.y;
      stored->At(x, y, 0) =
          image_.AreCoordinatesInBounds(from_x, from_y, place(2))
              ? Widen(image_.ReadComponent(from_x, from_y, place(2)),
                      image_.bits_per_component)
              : 0;
    }
  }
}

bool SimulatedTransfer::ReadLineBuffer(SimulatedLineBuffer* line_buffer) {
  const int32_t read_pointer = config_.line_buffer_address.ptr_id;
  if (!line_buffer->CanBeRead(read_pointer)) return false;
  // A copy, because the line buffer may be filled again after SetRead.
  if (config_.gather_mode) places_ = line_buffer->image;
  ForEachCommonValue(
      config_, image_, line_buffer,
      [this](int64_t x, int64_t y, int64_t c, const uint16_t* stored) {
        image_.WriteComponent(x, y, c, Narrow(*stored, image_, c));
      });
  // Comes after the pixels were copied, as it gives the image free for this read pointer.
  line_buffer->SetRead(read_pointer);
  return true;
}

// The place in the processor's memory is hidden in the offset: x counts units
// of 8 bytes, y is four times the memory. What does not fit is dropped.
void SimulatedTransfer::FillProcessor(SimulatedProcessor* processor) {
  // A y of 4 * n selects memory n, and an x of 3 means byte 24.
  const auto memory =
      static_cast<IpuMemoryType>(config_.line_buffer_offset.y / 4);
  const size_t offset = size_t{8} * config_.line_buffer_offset.x;
  if (memory == common::hardware::STP_VECTOR_MEMORY ||
      memory == common::hardware::STP_SHEET_MEMORY) {
    return FillLanes(memory == common::hardware::STP_SHEET_MEMORY, offset,
                     processor);
  }
  const auto size = static_cast<size_t>(image_.ComputeUsedSize());
  if (memory == common::hardware::STP_INSTRUCTION_MEMORY) {
    // Reversed in a copy, since the memory may be shared with the user. The offset plays no part
    // for programs.
    std::vector<uint8_t> program(memory_->bytes(), memory_->bytes() + size);
    ReverseWords(&program);
    processor->SetProgram(program.data(), program.size());
    return;
  }
  std::vector<uint8_t>& bytes = processor->memories[memory];
  // Without this the subtraction below would wrap around for an offset behind the end.
  if (offset >= bytes.size()) return;
  std::memcpy(&bytes[offset], memory_->bytes(),
              std::min(size, bytes.size() - offset));
}

// Lanes come entry by entry, in tiles.
void SimulatedTransfer::FillLanes(bool has_halo, size_t offset,
                                  SimulatedProcessor* processor) {
  const auto& stp = processor->description;
  BufferDescription lanes(BUFFER_LAYOUT_TILED, stp.GetSheetWidth(has_halo),
                          stp.GetSheetHeight(has_halo), 1, 16, 1);
  // Rounds down to a whole entry: if an entry takes 512 bytes, offset 1024 is entry 2. The number
  // of entries is then limited both by the bytes there are and by the room behind the first one.
  // If there is no room it is 0 or less, and the loop does not run.
  const int64_t first_entry = offset / lanes.plane_stride_in_bytes;
  lanes.planes =
      std::min<int64_t>(memory_->size() / lanes.plane_stride_in_bytes,
                        processor->lane_memory.planes() - first_entry);
  lanes.memory_space = BUFFER_MEMORY_SPACE_HOST;
  lanes.base_address = image_.base_address;
  for (int64_t entry = 0; entry < lanes.planes; ++entry) {
    for (int64_t y = 0; y < lanes.height; ++y) {
      for (int64_t x = 0; x < lanes.width; ++x) {
        processor->lane_memory.At(x, y, first_entry + entry) =
            static_cast<uint16_t>(lanes.ReadComponent(x, y, entry));
      }
    }
  }
}

// Shared memory is mapped with MAP_SHARED, so the user sees what was written there. Results in a
// copy still have to be handed over.
bool SimulatedTransfer::HasReadBack() const {
  return memory_->is_copy() &&
         config_.dst_terminal == DMA_CHANNEL_TERMINAL_DRAM;
}

void SimulatedTransfer::ReadBack(void* data, size_t size) const {
  // Copies the smaller of both sizes, so neither side is overrun.
  std::memcpy(data, memory_->bytes(), std::min(size, memory_->size()));
}

}  // namespace korvane
