/*
 * Turns the size, region and components of a line buffer into byte counts and register values, and
 * checks read pointers and transfers against what the hardware can do. Sizes are counted in blocks
 * of 4 x 4 pixels, rounded up, and only then turned into bytes. MakeLineBufferConfig first makes
 * sure that the numbers fit, then fills the registers, has them checked for faults, and last
 * places the window behind the whole rows. It reports bad input as a status, whereas the size
 * functions stop the program if they need a region or components and get none.
 */
#include "korvane/compiler/common/line_buffer_util.h"

#include <limits>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/base/ipu_memory.h"
#include "util/task/status_builder.h"

namespace korvane {
namespace {

using base::ImageRegion;
using base::Range;
using common::hardware::BufferPadding;
using common::hardware::DmaChannelConfig;
using common::hardware::DmaDescription;
using common::hardware::kNocDataBlockHeight;
using common::hardware::kNocDataBlockWidth;
using common::hardware::LbpVersion;
using common::hardware::LineBufferAddress;
using common::hardware::LineBufferConfig;
using common::hardware::LineBufferPoolDescription;
using common::hardware::LineBufferSize;
using common::hardware::PaddingMethod;

// What the fields of a line buffer's registers can hold.
constexpr int32_t kMaxReuseRows = 255;
// FindFault refuses a value that reaches one of these three limits, while 255 reuse rows still
// pass.
constexpr int32_t kMaxBufferRows = 4096;
constexpr int32_t kMaxTotalRows = 32768;
constexpr int32_t kMaxTotalColumns = 32768;

constexpr int32_t kConstantBufferHeight = 256;

// Counts rows as well, which works because blocks are as high as they are wide. A part of a block
// takes a whole one, so 10 pixels make 3 blocks.
int64_t CountBlocks(int64_t pixels) {
  return base::CeilOfRatio(pixels, kNocDataBlockWidth);
}

int64_t BlocksToBytes(int64_t num_blocks) {
  const int64_t bytes = num_blocks * kNocDataBlockWidth * kNocDataBlockHeight *
                        MemoryWordSizeInBytes(common::hardware::LBP_MEMORY);
  return base::RoundUpToCongruent(bytes, kLineBufferAlignment, 0);
}

// Constants fill blocks, so four of them share a column.
int64_t CountConstantColumns(const LineBufferSize& size) {
  return CountBlocks(size.cb_num_entries);
}

// Ranges include both ends, so {0, 1} is two components.
int64_t CountComponents(const Range& components) {
  CHECK(!components.IsEmpty());
  return components.GetLength();
}

int64_t CountColumns(const ImageRegion& region) {
  CHECK(region.IsValid()) << region;
  return region.GetWidth();
}

// Works for negative offsets too, since C++ gives a remainder of 0 for any multiple: -8 passes and
// -3 does not.
bool IsAlignedToNoc(int64_t pixels) { return pixels % kNocDataBlockWidth == 0; }

// Only the method and its value are replaced, and the rest of the padding stays as it was. A
// period of 0 cannot repeat anything, so it ends up as a constant too.
BufferPadding ToHardwarePadding(BufferPadding padding) {
  switch (padding.method) {
    case PaddingMethod::CONSTANT:
    case PaddingMethod::SYMMETRIC:
    case PaddingMethod::REPEAT_IMAGE:
      return padding;
    case PaddingMethod::PERIODIC:
      if (padding.value_or_period != 0) return padding;
      break;
    case PaddingMethod::DO_NOT_PAD:
    case PaddingMethod::MIRROR_IMAGE:
    case PaddingMethod::MIRROR_INTERIOR:
      break;
  }
  padding.method = PaddingMethod::CONSTANT;
  padding.value_or_period = 0;
  return padding;
}

void SetSize(const LineBufferSize& size, LineBufferConfig* config) {
  switch (size.type) {
    case common::hardware::MAPPING_UNKNOWN:
      break;
    case common::hardware::MAPPING_FULLWIDTH:
      config->fb_rows = size.fb_rows;
      config->num_reuse_rows = size.reuse_rows;
      break;
    case common::hardware::MAPPING_SLIDING:
      config->fb_rows = size.fb_rows;
      config->num_reuse_rows = size.reuse_rows;
      config->sb_enable = true;
      config->sb_rows = size.sb_rows;
      config->sb_cols = size.sb_cols;
      config->fb_offset = size.fb_offset;
      break;
    case common::hardware::MAPPING_CONSTANT:
      // Replaces the size taken from the region, so this must run after that one is set. 100
      // entries make 25 columns, these make 7 blocks, and the width becomes 28.
      config->image_width = static_cast<int32_t>(
          kNocDataBlockWidth * CountBlocks(CountConstantColumns(size)));
      config->image_height = kConstantBufferHeight;
      config->num_components = 1;
      config->fb_rows = kNocDataBlockHeight;
      break;
  }
}

// Why the hardware cannot do this, or null.
const char* FindFault(const LineBufferConfig& config) {
  // Negative multiples of 4, such as -4, would pass the test for whole blocks below, so they are
  // caught here.
  if (config.fb_rows < 0 || config.sb_rows < 0 || config.num_reuse_rows < 0) {
    return "Negative number of rows";
  }
  if (config.num_reuse_rows > kMaxReuseRows) {
    return "A program reads pixels more than 255 rows apart";
  }
  if (config.fb_base_address % kLineBufferAlignment != 0) {
    return "Address is not aligned";
  }
  if (!IsAlignedToNoc(config.fb_rows) || !IsAlignedToNoc(config.sb_rows) ||
      !IsAlignedToNoc(config.fb_offset) || !IsAlignedToNoc(config.sb_cols)) {
    return "Rows or columns are not whole blocks, which "
           "align_linebuffer_params=1 ensures";
  }
  if (!IsAlignedToNoc(config.image_offset.x) ||
      !IsAlignedToNoc(config.image_offset.y)) {
    return "Image does not start at a block";
  }
  // 0 columns count as whole blocks, so the test above lets them through.
  if (config.sb_enable && config.sb_cols <= 0) return "Window has no columns";
  // A sliding buffer counts its whole rows twice: 2044 of them and 8 window rows make 8 + 2 * 2044
  // = 4096, which is just too many. The sum is in 64 bits, as rows near the limit of int32_t would
  // overflow.
  const int64_t buffer_rows = config.sb_enable
                                  ? config.sb_rows + 2 * int64_t{config.fb_rows}
                                  : config.fb_rows;
  if (buffer_rows >= kMaxBufferRows ||
      buffer_rows + config.image_height >= kMaxTotalRows) {
    return "Too many rows";
  }
  if (int64_t{config.image_width} + config.sb_cols >= kMaxTotalColumns) {
    return "Too many columns";
  }
  return nullptr;
}

// With its negative.
bool FitsIntoInt32(int64_t number) {
  // Leaves out the lowest int32_t, whose negative does not fit, because offsets are stored as
  // negated edges.
  constexpr int64_t kMax = std::numeric_limits<int32_t>::max();
  return -kMax <= number && number <= kMax;
}

// The edges are tested as well as the size, because a region five pixels wide may still lie at
// 2^40.
bool FitsIntoRegisters(const ImageRegion& region) {
  return region.IsValid() && FitsIntoInt32(region.left) &&
         FitsIntoInt32(region.right) && FitsIntoInt32(region.top) &&
         FitsIntoInt32(region.bottom) && region.GetWidth() < kMaxTotalColumns &&
         region.GetHeight() < kMaxTotalRows;
}

}  // namespace

int64_t SlidingBufferFbSizeInBytes(const LineBufferSize& size,
                                   const ImageRegion& region,
                                   const Range& components) {
  CHECK_EQ(size.type, common::hardware::MAPPING_SLIDING);
  // Each row is longer than the image by the window's columns. With 640 columns and a window of 16
  // that is 160 + 4 blocks, so 8 rows of 2 components need 2 * 2 * 164 * 32 = 20992 bytes.
  return BlocksToBytes(
      CountComponents(components) * CountBlocks(size.fb_rows) *
      (CountBlocks(CountColumns(region)) + CountBlocks(size.sb_cols)));
}

int64_t SlidingBufferSbSizeInBytes(const LineBufferSize& size,
                                   const Range& components) {
  CHECK_EQ(size.type, common::hardware::MAPPING_SLIDING);
  return BlocksToBytes(CountComponents(components) * CountBlocks(size.sb_rows) *
                       CountBlocks(size.sb_cols));
}

int64_t LineBufferSizeInBytes(const LineBufferSize& size,
                              const ImageRegion& region,
                              const Range& components) {
  switch (size.type) {
    case common::hardware::MAPPING_UNKNOWN:
      return 0;
    case common::hardware::MAPPING_FULLWIDTH:
      return BlocksToBytes(CountComponents(components) *
                           CountBlocks(size.fb_rows) *
                           CountBlocks(CountColumns(region)));
    case common::hardware::MAPPING_SLIDING:
      return SlidingBufferFbSizeInBytes(size, region, components) +
             SlidingBufferSbSizeInBytes(size, components);
    case common::hardware::MAPPING_CONSTANT:
      // Neither the region nor the components are read here, so both may be empty.
      return BlocksToBytes(CountBlocks(CountConstantColumns(size)));
  }
  LOG(FATAL) << "Unreachable code " << size.type;
  return 0;
}

util::StatusOr<LineBufferConfig> MakeLineBufferConfig(
    const PlacedLineBuffer& buffer) {
  const ImageRegion& region = buffer.region;
  const bool is_constant =
      buffer.size.type == common::hardware::MAPPING_CONSTANT;
  // Comes before the casts and negations below, which would spoil larger numbers. Constants do not
  // use the range of components, so theirs may be empty.
  if (!FitsIntoRegisters(region) || !FitsIntoInt32(buffer.components.start) ||
      (!is_constant && !buffer.components.IsValid())) {
    return util::MakeInvalidArgumentStatus()
           << "No line buffer holds the region " << region
           << " of the components " << buffer.components;
  }
  LineBufferConfig config;
  config.image_width = static_cast<int32_t>(region.GetWidth());
  config.image_height = static_cast<int32_t>(region.GetHeight());
  // Moves the first pixel and component of the region to 0. A left edge of -4 gives an offset of
  // 4.
  config.image_offset = {static_cast<int32_t>(-region.left),
                         static_cast<int32_t>(-region.top),
                         -buffer.components.start};
  if (!is_constant) {
    config.num_components = static_cast<int32_t>(buffer.components.GetLength());
  }
  config.num_consumers = buffer.num_consumers;
  config.padding = ToHardwarePadding(buffer.padding);
  config.address_mode = buffer.address_mode;
  config.fb_base_address = buffer.fb_base_address;
  SetSize(buffer.size, &config);
  // Must come before the window is placed, as that multiplies rows and window columns which
  // nothing has bounded until now. FindFault does not look at sb_base_address, so it may still be
  // unset.
  const util::Status status = CheckLineBufferConfig(config);
  if (!status.ok()) return status;
  if (config.sb_enable) {
    const int64_t window =
        buffer.fb_base_address +
        SlidingBufferFbSizeInBytes(buffer.size, region, buffer.components);
    if (!FitsIntoInt32(window)) {
      return util::MakeInvalidArgumentStatus() << "Too large:" << config;
    }
    config.sb_base_address = static_cast<int32_t>(window);
  }
  return config;
}

util::Status CheckLineBufferConfig(const LineBufferConfig& config) {
  if (const char* const fault = FindFault(config)) {
    return util::MakeInvalidArgumentStatus() << fault << ":" << config;
  }
  return util::OkStatus();
}

util::StatusOr<LineBufferAddress> SplitLineBufferAddress(
    const LineBufferPoolDescription& pool, const LineBufferAddress& address) {
  const int32_t num_pointers = pool.max_num_line_buffer_consumers;
  LineBufferAddress result = address;
  // With 8 pointers for each buffer, pointer 11 of buffer 2 becomes pointer 3 of buffer 3. An odd
  // buffer is the second of its pair and has none to pass pointers on to.
  if (pool.lbp_version >= LbpVersion::MIRLOX &&
      address.ptr_id >= num_pointers && address.lb_id % 2 == 0) {
    result.ptr_id -= num_pointers;
    ++result.lb_id;
  }
  // Also catches a pointer beyond the second buffer, as 16 - 8 = 8 is still too high.
  if (result.ptr_id < 0 || result.ptr_id >= num_pointers) {
    return util::MakeInvalidArgumentStatus()
           << "No read pointer " << address << " with " << num_pointers
           << " for each line buffer";
  }
  return result;
}

util::Status CheckDmaChannelConfigAlignment(const DmaChannelConfig& config,
                                            const DmaDescription& dma) {
  const DmaChannelConfig::Pixels& image = config.image_offset;
  const DmaChannelConfig::Pixels& line_buffer = config.line_buffer_offset;
  // Terminals are compared by their numbers, so MIPI and those numbered after it count, at either
  // end of the transfer.
  const bool needs_whole_blocks =
      dma.aligned_offsets || config.gather_mode ||
      config.buffer_description.layout ==
          common::software::BUFFER_LAYOUT_TILED ||
      config.src_terminal >= common::hardware::DMA_CHANNEL_TERMINAL_MIPI ||
      config.dst_terminal >= common::hardware::DMA_CHANNEL_TERMINAL_MIPI;
  if (needs_whole_blocks &&
      !(IsAlignedToNoc(image.x) && IsAlignedToNoc(image.y) &&
        IsAlignedToNoc(line_buffer.x) && IsAlignedToNoc(line_buffer.y))) {
    return util::MakeInvalidArgumentStatus()
           << "Transfer between image (" << image.x << "," << image.y
           << ") and line buffer (" << line_buffer.x << "," << line_buffer.y
           << ") does not start at whole blocks of 4 x 4 pixels";
  }
  // Whole blocks do not settle this, since 4 pixels of 1 bit are half a byte. At 10 bits, an
  // offset of 4 is 40 bits and passes, while 3 is 30 bits and does not.
  if (image.x * config.buffer_description.bits_per_component % 8 != 0) {
    return util::MakeInvalidArgumentStatus()
           << "Image offset must align to byte boundary: " << image.x;
  }
  return util::OkStatus();
}

}  // namespace korvane
