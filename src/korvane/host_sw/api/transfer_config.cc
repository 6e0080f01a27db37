/*
 * Translates what a compiled pipeline knows of a DMA channel, together with a host's image, into
 * the settings for that channel. MakeTransferConfig copies the image's description and lets the
 * helpers change it step by step: cut to the region, unpack, move the address, fold tables, split
 * wide values and drop planes. The order matters, since each step works with the sizes and strides
 * that the one before has left. CheckTransfer needs no image: it builds just enough of a config to
 * check its layout and alignment.
 */
#include "korvane/host_sw/api/transfer_config.h"

#include <algorithm>
#include <cstdint>

#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/common/line_buffer_util.h"
#include "korvane/host_sw/api/node.h"
#include "korvane/host_sw/api/parameter_type.h"
#include "korvane/interfaces/hardware/processor_features.h"
#include "util/task/status_builder.h"

namespace imx_internal {
namespace {

using common::hardware::DMA_CHANNEL_TERMINAL_DRAM;
using common::hardware::DMA_CHANNEL_TERMINAL_LBP;
using common::hardware::DMA_CHANNEL_TERMINAL_MIPI;
using common::hardware::DmaChannelConfig;
using common::software::BufferDescription;
using korvane::DmaChannelInfo;

// The part of the image that the channel's region covers. Strides stay.
util::Status CutOut(const DmaChannelInfo& channel, BufferDescription* image) {
  // Bounds are inclusive, and the region may reach past the image, where nothing is to be moved.
  // Columns 636 to 1283 are 648, but an image of 1280 columns has only 1280 - 636 = 644 left from
  // there. A region that begins at or past the edge leaves 0 or less and is refused.
  const auto& [left, right, top, bottom] = channel.image_region;
  image->width =
      std::min(right + 1 - left, image->width - channel.image_offset.x);
  image->height =
      std::min(bottom + 1 - top, image->height - channel.image_offset.y);
  if (image->width > 0 && image->height > 0) return util::OkStatus();
  return util::MakeInvalidArgumentStatus()
         << "Nothing at " << channel.image_region << " of " << *image;
}

// Camera links pack pixels themselves.
util::Status Unpack(BufferDescription* image) {
  if (image->encoding != common::software::BUFFER_ENCODING_RAW10 &&
      image->encoding != common::software::BUFFER_ENCODING_RAW12) {
    return util::MakeInvalidArgumentStatus()
           << "Camera links do not carry " << *image;
  }
  image->encoding = common::software::BUFFER_ENCODING_FLAT;
  // The strides were those of packed rows, and both MoveOffsetIntoAddress and ComputeSize use them
  // next.
  image->ComputeStrides();
  return util::OkStatus();
}

// Constants fill whole blocks.
util::Status FoldTable(BufferDescription* table) {
  if (table->bits_per_component != 8 && table->bits_per_component != 16 &&
      table->bits_per_component != 32) {
    return util::MakeInvalidArgumentStatus()
           << "Invalid bits_pre_component in table buffer config!";
  }
  // A value of 32 bits counts as two of 16, so SplitWideValues finds nothing left to do
  // afterwards.
  if (table->bits_per_component == 32) {
    table->width *= 2;
    table->bits_per_component = 16;
  }
  // The values are dealt out to 4 rows, whose width is rounded up to a multiple of 4: 100 values
  // need 25 columns, which become 28. The height from before is not looked at, so a table is taken
  // to be a single row.
  table->width =
      base::RoundUpToCongruent(base::CeilOfRatio(table->width, 4), 4, 0);
  table->height = 4;
  table->ComputeStrides();
  return util::OkStatus();
}

// Line buffers have 16 bits for each value: the low half of a wide one is a
// component, and the high half the next.
util::Status SplitWideValues(BufferDescription* image) {
  if (image->bits_per_component != 32) return util::OkStatus();
  if (image->layout != common::software::BUFFER_LAYOUT_LINEAR) {
    return util::MakeInvalidArgumentStatus()
           << "Non linear buffer layout. Buffer decription: " << *image;
  }
  VLOG(3) << "Emulating 32bit I/O";
  // Twice the components with half the bits leave each pixel as many bytes as before, so the
  // strides stay right.
  image->components_per_plane *= 2;
  image->bits_per_component = 16;
  return util::OkStatus();
}

util::Status SelectComponents(const DmaChannelInfo& channel,
                              BufferDescription* image) {
  const base::Range& wanted = channel.component_range;
  // A range that is as long as the image's components or longer changes nothing, wherever it
  // starts.
  if (wanted.GetLength() >= image->GetTotalComponents()) {
    return util::OkStatus();
  }
  VLOG(1) << "DMA channel component range mismatch: dma buffer range "
          << wanted.GetLength() << ", inferred range "
          << image->GetTotalComponents()
          << ", reducing buffer component range.";
  // Only the number of planes is reduced below, so the range must be made of whole planes. With 2
  // components in each, a length of 4 gives 2 planes, and a length of 3 is refused.
  if (wanted.GetLength() % image->components_per_plane != 0 ||
      wanted.GetLength() < 1) {
    return util::MakeInvalidArgumentStatus()
           << "Only one component per frame supported if dma_num_components > "
              "inferred_num_components. dma_num_components: "
           << wanted.GetLength()
           << " inferred_num_components: " << image->GetTotalComponents();
  }
  // The address is not moved to a later plane, so the planes that are kept are the first ones.
  if (wanted.start != 0) {
    return util::MakeInvalidArgumentStatus()
           << "Non zero based subset in dma component range config: "
           << wanted.start;
  }
  image->planes = wanted.GetLength() / image->components_per_plane;
  return util::OkStatus();
}

// Lets the image begin where the transfer does.
util::Status MoveOffsetIntoAddress(DmaChannelConfig* config) {
  BufferDescription& image = config->buffer_description;
  // Only offsets into the image can become part of the address. A negative one, such as -3, means
  // a start before the image; it gives 0 here and stays in image_offset.
  const int32_t x = std::max(config->image_offset.x, 0);
  const int32_t y = std::max(config->image_offset.y, 0);
  // Within a group of pixels, a column need not begin at a whole byte, and an address cannot say
  // that.
  if (x % image.pixelgroup_size_in_pixels != 0) {
    return util::MakeInvalidArgumentStatus()
           << "Column " << x << " shares bytes with others in " << image;
  }
  // With 16 bits for each pixel and rows 2560 bytes apart, (636, 4) is 4 * 2560 + 636 * 2 = 11512
  // bytes from the start.
  const int64_t distance = image.GetBitOffset(x, y, 0) / 8;
  VLOG(1) << "Adjusting image offset by (" << x << ", " << y
          << "), base address diff " << distance << " for " << *config;
  image.base_address += distance;
  // The offset in the shared memory has to name the same byte as the address.
  image.share_offset_bytes += distance;
  config->image_offset.x -= x;
  config->image_offset.y -= y;
  return util::OkStatus();
}

}  // namespace

util::StatusOr<DmaChannelConfig> MakeTransferConfig(
    const ImxCompiledGraph::TransferNode& node, const DmaChannelInfo& channel,
    const BufferDescription& image, bool emulate_32bit_io) {
  if (channel.channel_id < 0 || !channel.image_region.IsValid()) {
    return util::MakeInvalidArgumentStatus()
           << "Invalid image region in DMA channel configuration";
  }
  DmaChannelConfig config;
  config.src_terminal = node.source;
  config.dst_terminal = node.destination;
  if (node.is_gather && channel.channel_id % 2 == 0) {
    // The first channel of the two takes out the places from which to read.
    config.src_terminal = DMA_CHANNEL_TERMINAL_LBP;
    config.dst_terminal = DMA_CHANNEL_TERMINAL_DRAM;
    VLOG(2) << "Patch dma direction for channel " << channel.channel_id;
  }
  config.line_buffer_address = channel.line_buffer_address;
  config.line_buffer_offset = channel.line_buffer_offset;
  config.image_offset = channel.image_offset;
  config.sheet_size = channel.sheet_size;
  config.stripe_height = channel.stripe_height;
  config.gather_mode = channel.gather_mode;
  config.noc_outstanding = channel.noc_outstanding;
  config.retry_interval = channel.retry_interval;

  // A reference, so whatever the helpers do to it ends up in the config that is returned.
  BufferDescription& part = config.buffer_description;
  part = image;
  // What is gathered has no fixed place in the image, so the shape comes from the region alone and
  // is not cut to the image.
  if (node.is_gather) {
    if (channel.image_offset.x != 0 || channel.image_offset.y != 0) {
      return util::MakeInvalidArgumentStatus()
             << "Dma Gather channels require START_X/Y == 0; Stripe "
                "configuration is wrong! image_offset="
             << channel.image_offset.x << ":" << channel.image_offset.y
             << " lb_offset=" << channel.line_buffer_offset.x << ":"
             << channel.line_buffer_offset.y;
    }
    part.width = channel.image_region.GetWidth();
    part.height = channel.image_region.GetHeight();
    part.planes = 1;
    VLOG(2) << "Static Gather: Patch channel=" << channel.channel_id
            << " shape using width=" << part.width
            << ", height=" << part.height;
    // The places have one component each and lie row by row, whatever the layout of the image, so
    // the strides are computed anew.
    if (config.src_terminal == DMA_CHANNEL_TERMINAL_LBP) {
      part.components_per_plane = 1;
      part.layout = common::software::BUFFER_LAYOUT_LINEAR;
      part.ComputeStrides();
    }
  } else {
    RETURN_IF_ERROR(CutOut(channel, &part));
  }
  // A camera's image must be RAW10 or RAW12, or Unpack fails. The exception is a flat image that
  // goes from the camera straight to DRAM, which is left as it is.
  const bool has_camera = config.src_terminal == DMA_CHANNEL_TERMINAL_MIPI ||
                          config.dst_terminal == DMA_CHANNEL_TERMINAL_MIPI;
  // Past the line buffers, pixels can also pass as bytes.
  const bool is_direct =
      has_camera && config.dst_terminal == DMA_CHANNEL_TERMINAL_DRAM;
  if (has_camera &&
      !(is_direct && part.encoding == common::software::BUFFER_ENCODING_FLAT)) {
    RETURN_IF_ERROR(Unpack(&part));
  }
  // This must come before FoldTable, whose new strides are no longer those of the host's image in
  // which the offset counts.
  RETURN_IF_ERROR(MoveOffsetIntoAddress(&config));
  if (channel.is_table) RETURN_IF_ERROR(FoldTable(&part));
  if (emulate_32bit_io) RETURN_IF_ERROR(SplitWideValues(&part));
  // The channel's range counts components of 16 bits if wide values are split, so this has to
  // follow SplitWideValues.
  if (!is_direct) RETURN_IF_ERROR(SelectComponents(channel, &part));
  // Last, since nearly every step above can change the size.
  config.length_in_bytes = part.ComputeSize();
  return config;
}

util::Status CheckTransfer(const ImxCompiledGraph::TransferNode& node,
                           const DmaChannelInfo& channel,
                           const common::hardware::IpuDescription& ipu) {
  DmaChannelConfig config;
  config.gather_mode = channel.gather_mode;
  config.line_buffer_offset = channel.line_buffer_offset;
  // The rest is moved into the address of the image.
  config.image_offset = {std::min(channel.image_offset.x, 0),
                         std::min(channel.image_offset.y, 0)};
  // The limits on writing and on pixel size hold for tiles only; other layouts go straight to the
  // check of alignment.
  if (node.node->storage.layout == IMX_LAYOUT_TILED) {
    if (!node.node->is_input &&
        !common::hardware::FeaturesOf(ipu.isa_version).writes_tiles) {
      return util::MakeInvalidArgumentStatus()
             << "No tiles can be written: several stages can count 64 bins of "
                "a histogram each";
    }
    if (NumericTypeSizeInBytes(node.node->storage.element_type) > 2) {
      return util::MakeInvalidArgumentStatus()
             << "Tiles cannot have more than 16 bits for each pixel";
    }
    config.buffer_description.layout = common::software::BUFFER_LAYOUT_TILED;
  }
  return korvane::CheckDmaChannelConfigAlignment(config, ipu.dma_desc);
}

}  // namespace imx_internal
