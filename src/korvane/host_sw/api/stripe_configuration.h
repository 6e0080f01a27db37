#ifndef KORVANE_HOST_SW_API_STRIPE_CONFIGURATION_H_
#define KORVANE_HOST_SW_API_STRIPE_CONFIGURATION_H_

#include <cstdint>
#include <map>
#include <ostream>
#include <string>
#include <utility>
#include <vector>

#include "korvane/base/image_region.h"
#include "korvane/base/range.h"
#include "korvane/compiler/mapping/compiled_application.h"
#include "korvane/interfaces/hardware/dma_channel_config.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "korvane/interfaces/hardware/line_buffer_address.h"
#include "korvane/interfaces/hardware/line_buffer_config.h"
#include "util/task/status.h"

namespace korvane {

// What one DMA channel moves of an image.
struct DmaChannelInfo {
  using Pixels = common::hardware::DmaChannelConfig::Pixels;

  int32_t channel_id = 0;
  common::hardware::LineBufferAddress line_buffer_address;
  Pixels line_buffer_offset;
  Pixels image_offset;
  base::ImageRegion image_region;
  base::Range component_range;
  Pixels sheet_size;
  int32_t stripe_height = 0;
  int32_t noc_outstanding = 0;
  int32_t retry_interval = 0;
  bool gather_mode = false;
  bool is_table = false;  // Constants: four share a line buffer's column.
};

std::ostream& operator<<(std::ostream& stream, const DmaChannelInfo& channel);

// Graphs process large images in stripes, from left to right. This is what
// differs from one to the next.
struct StripeConfig {
  // A value that goes into a job's data before the stripe runs.
  struct LateBoundSymbol {
    int64_t value;
    int32_t blob_id;  // In its application.
    int32_t entry;
  };
  using LineBufferId = std::pair<int32_t, int32_t>;  // Pool and line buffer.

  int32_t stripe_id = 0;
  // What the programs of stencil processors ask, by name, and where these
  // values go. Not every program has a place for all of them.
  std::map<int32_t, std::map<std::string, int64_t>> stp_configurations;
  std::vector<LateBoundSymbol> late_bound_symbols;
  std::map<LineBufferId, common::hardware::LineBufferConfig>
      linebuffer_configurations;
  std::map<int32_t, DmaChannelInfo> dma_channel_configurations;  // By channel.
};

std::ostream& operator<<(std::ostream& stream, const StripeConfig& config);

// Finds the places for what programs ask about their stripe. They count columns
// and rows with 16 bits.
util::Status ResolveLateBoundSymbols(
    const mapping::CompiledApplication& application, StripeConfig* config);

// Newer pools serve more readers than a line buffer has with the next one, too.
util::Status ChainLineBuffers(
    const common::hardware::LineBufferPoolDescription& pool,
    StripeConfig* config);

}  // namespace korvane

#endif  // KORVANE_HOST_SW_API_STRIPE_CONFIGURATION_H_
