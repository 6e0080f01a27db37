#ifndef KORVANE_COMPILER_COMMON_LINE_BUFFER_UTIL_H_
#define KORVANE_COMPILER_COMMON_LINE_BUFFER_UTIL_H_

#include <cstdint>

#include "korvane/base/buffer_padding.h"
#include "korvane/base/image_region.h"
#include "korvane/base/range.h"
#include "korvane/interfaces/hardware/dma_channel_config.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "korvane/interfaces/hardware/line_buffer_address.h"
#include "korvane/interfaces/hardware/line_buffer_config.h"
#include "korvane/interfaces/hardware/line_buffer_size.h"
#include "util/task/status.h"
#include "util/task/statusor.h"

// From what a stage needs of an image to what a line buffer and its transfers
// are told. Sizes come from hosts and stored applications, so what the hardware
// cannot do is refused.
namespace korvane {

// Line buffers start at multiples of this many bytes.
constexpr int32_t kLineBufferAlignment = 32;

// The room in a pool for a part of an image. The region must be valid, the
// components at least one.
int64_t LineBufferSizeInBytes(const common::hardware::LineBufferSize& size,
                              const base::ImageRegion& region,
                              const base::Range& components);
// A sliding buffer has two parts, one behind the other: whole rows, and the
// window.
int64_t SlidingBufferFbSizeInBytes(const common::hardware::LineBufferSize& size,
                                   const base::ImageRegion& region,
                                   const base::Range& components);
int64_t SlidingBufferSbSizeInBytes(const common::hardware::LineBufferSize& size,
                                   const base::Range& components);

// A buffer, or the slice of one that is in a single pool, with its place there.
struct PlacedLineBuffer {
  common::hardware::LineBufferSize size;
  base::ImageRegion region;
  base::Range components;
  int32_t num_consumers = 0;
  common::hardware::BufferPadding padding;
  common::hardware::LineBufferAddressMode address_mode =
      common::hardware::LineBufferAddressMode::ABSTRACT;
  int32_t fb_base_address = 0;
};

// Paddings that only programs can do become constants of 0.
util::StatusOr<common::hardware::LineBufferConfig> MakeLineBufferConfig(
    const PlacedLineBuffer& buffer);

// Whether the hardware can do this.
util::Status CheckLineBufferConfig(
    const common::hardware::LineBufferConfig& config);

// Newer pools chain a line buffer with an even number to the next one if it has
// more consumers than read pointers. Turns a pointer beyond the first buffer's
// into one of the second.
util::StatusOr<common::hardware::LineBufferAddress> SplitLineBufferAddress(
    const common::hardware::LineBufferPoolDescription& pool,
    const common::hardware::LineBufferAddress& address);

// Whether a transfer starts where the DMA unit can start one.
util::Status CheckDmaChannelConfigAlignment(
    const common::hardware::DmaChannelConfig& config,
    const common::hardware::DmaDescription& dma);

}  // namespace korvane

#endif  // KORVANE_COMPILER_COMMON_LINE_BUFFER_UTIL_H_
