/*
 * Translates DMA and line buffer configurations into the records that the driver reads. For a DMA
 * channel, FindFault must come first: MakeDmaChannelRecord takes the transfer's kind for granted
 * and narrows numbers by plain casts. It builds the image and both terminals from the one
 * configuration, and the type of terminal selects the older or newer layout through overloads. For
 * a line buffer there is no separate question, as MakeLineBufferRecord checks ids, counts and
 * image size itself and returns nothing if one does not fit. No state is kept between calls.
 */
#include "korvane/host_sw/hal/driver_records.h"

#include <algorithm>
#include <limits>

#include "korvane/interfaces/hardware/processor_features.h"

namespace imx_hal {
namespace {

using common::hardware::DmaChannelConfig;
using common::hardware::DmaChannelTerminal;
using common::hardware::IpuDescription;
using common::hardware::LineBufferConfig;
using common::software::BufferDescription;

using Address = uintptr_t;

// Negative numbers are refused before the cast, since -1 would become the largest 64-bit number
// and pass for uint64_t. For uint8_t, 255 fits and 256 does not.
template <typename T>
bool Fits(int64_t number) {
  return 0 <= number &&
         static_cast<uint64_t>(number) <= std::numeric_limits<T>::max();
}

// Direction matters: LBP to DRAM and DRAM to LBP are different kinds. Pairs outside the table,
// such as DRAM to DRAM or anything that starts at an STP, give no kind.
std::optional<driver::TransferKind> KindOf(const DmaChannelConfig& config) {
  using namespace common::hardware;
  struct Row {
    DmaChannelTerminal source, destination;
    driver::TransferKind kind;
  };
  static constexpr Row kRows[] = {
      {DMA_CHANNEL_TERMINAL_LBP, DMA_CHANNEL_TERMINAL_DRAM, driver::kLbpToDram},
      {DMA_CHANNEL_TERMINAL_LBP, DMA_CHANNEL_TERMINAL_MIPI, driver::kLbpToMipi},
      {DMA_CHANNEL_TERMINAL_DRAM, DMA_CHANNEL_TERMINAL_LBP, driver::kDramToLbp},
      {DMA_CHANNEL_TERMINAL_DRAM, DMA_CHANNEL_TERMINAL_STP, driver::kDramToStp},
      {DMA_CHANNEL_TERMINAL_MIPI, DMA_CHANNEL_TERMINAL_LBP, driver::kMipiToLbp},
      {DMA_CHANNEL_TERMINAL_MIPI, DMA_CHANNEL_TERMINAL_DRAM,
       driver::kMipiToDram}};
  for (const Row& row : kRows) {
    if (row.source == config.src_terminal &&
        row.destination == config.dst_terminal) {
      return row.kind;
    }
  }
  return std::nullopt;
}

// Guards the casts in MakeImage. The computed size must fit into 32 bits too, although the length
// in a DRAM terminal has 64.
bool FitsIntoRecord(const BufferDescription& image) {
  return Fits<uint32_t>(image.width) && Fits<uint32_t>(image.height) &&
         Fits<uint32_t>(image.row_stride_in_bytes) &&
         Fits<uint64_t>(image.plane_stride_in_bytes) &&
         Fits<uint8_t>(image.bits_per_component) &&
         Fits<uint8_t>(image.planes) &&
         Fits<uint8_t>(image.components_per_plane) &&
         Fits<uint32_t>(image.ComputeSize());
}

driver::Image MakeImage(const DmaChannelConfig& config) {
  const BufferDescription& image = config.buffer_description;
  const bool is_tiled = image.layout == common::software::BUFFER_LAYOUT_TILED;
  auto record = driver::Image();
  record.plane_stride = image.plane_stride_in_bytes;
  record.width = static_cast<uint32_t>(image.width);
  record.height = static_cast<uint32_t>(image.height);
  record.offset_x = config.image_offset.x;
  record.offset_y = config.image_offset.y;
  record.row_stride = static_cast<uint32_t>(image.row_stride_in_bytes);
  record.rgba_packing = image.rgba_packing;
  record.bits_per_component = static_cast<uint8_t>(image.bits_per_component);
  record.planes = static_cast<uint8_t>(image.planes);
  // Tiled images are announced with one component per plane whatever the description says: 4 stays
  // 4 for a linear image but becomes 1 for a tiled one.
  record.components_per_plane =
      is_tiled ? 1 : static_cast<uint8_t>(image.components_per_plane);
  record.is_tiled = is_tiled;
  record.is_raw_packing = image.is_raw_packing;
  return record;
}

driver::DramTerminal<Address> MakeDramTerminal(const DmaChannelConfig& config) {
  const BufferDescription& image = config.buffer_description;
  auto record = driver::DramTerminal<Address>();
  // A shared buffer goes by descriptor and offset, and its base address is ignored. Otherwise the
  // address is used and the offset stays zero.
  if (image.shareable) {
    record.kind = driver::kSharedMemory;
    record.address_or_fd = image.share_fd;
    record.share_offset = static_cast<uint32_t>(image.share_offset_bytes);
  } else {
    record.kind = driver::kAddress;
    record.address_or_fd = static_cast<Address>(image.base_address);
  }
  // A length of zero stands for the whole image.
  record.length = config.length_in_bytes != 0 ? config.length_in_bytes
                                              : image.ComputeSize();
  return record;
}

driver::LbpTerminal MakeLbpTerminal(const DmaChannelConfig& config) {
  const auto& address = config.line_buffer_address;
  // The values follow the order of the fields in LbpTerminal; a change there must be repeated
  // here.
  return {address.pool_id,
          address.lb_id,
          address.ptr_id,
          config.line_buffer_offset.x,
          config.line_buffer_offset.y,
          config.gather_mode};
}

// The row says which memory is meant. The last two are both the lanes'.
driver::StpTerminal MakeStpTerminal(const DmaChannelConfig& config) {
  // FindFault admits the rows 0, 4, 8, 12 and 16, which give 0 to 4 here. The record counts from 1
  // and stops at 4: row 8 becomes memory 3, row 12 becomes 4, and row 16 becomes 4 as well, but
  // with the halo. The pool's id serves as the processor's.
  const auto memory = static_cast<uint32_t>(config.line_buffer_offset.y / 4);
  return {std::min(memory, 3u) + 1, config.line_buffer_address.pool_id,
          config.line_buffer_offset.x, memory == 4};
}

void SetLbp(const DmaChannelConfig& config,
            driver::FirstTerminal<Address>* record) {
  record->lbp = MakeLbpTerminal(config);
}
void SetLbp(const DmaChannelConfig& config,
            driver::SecondTerminal<Address>* record) {
  // Only this layout has room for slices, which is why FindFault refuses a slice width other than
  // zero when there are none.
  record->lbp = {MakeLbpTerminal(config), config.noc_terminal_index,
                 config.line_buffer_address.slice_id_lsb,
                 config.line_buffer_address.slice_id_width};
}
void SetStp(const DmaChannelConfig& config,
            driver::FirstTerminal<Address>* record) {
  record->stp = MakeStpTerminal(config);
}
void SetStp(const DmaChannelConfig& config,
            driver::SecondTerminal<Address>* record) {
  record->stp = {MakeStpTerminal(config), config.noc_terminal_index};
}

// Fills the one union member that belongs to the terminal. Which SetLbp or SetStp runs is settled
// by the record's type while compiling.
template <typename Terminal>
Terminal MakeTerminal(DmaChannelTerminal terminal,
                      const DmaChannelConfig& config) {
  auto record = Terminal();
  switch (terminal) {
    case common::hardware::DMA_CHANNEL_TERMINAL_LBP:
      SetLbp(config, &record);
      break;
    case common::hardware::DMA_CHANNEL_TERMINAL_STP:
      SetStp(config, &record);
      break;
    case common::hardware::DMA_CHANNEL_TERMINAL_DRAM:
      record.dram = MakeDramTerminal(config);
      break;
    // The unions have no member for MIPI, so the record stays all zeros.
    case common::hardware::DMA_CHANNEL_TERMINAL_MIPI:
      break;
  }
  return record;
}

// Ids and counts may reach 255, and the image's sides 65535. Zero passes.
bool FitsIntoRecord(int32_t lbp_id, int32_t lb_id,
                    const LineBufferConfig& config) {
  return Fits<uint8_t>(lbp_id) && Fits<uint8_t>(lb_id) &&
         Fits<uint8_t>(config.num_consumers) &&
         Fits<uint8_t>(config.num_reuse_rows) &&
         Fits<uint8_t>(config.num_components) &&
         Fits<uint16_t>(config.image_width) &&
         Fits<uint16_t>(config.image_height);
}

}  // namespace

// Returns the text for the first rule that is broken, or null if the record can be made. The texts
// are literals, so nobody has to free them. The order decides which reason is reported when
// several apply.
const char* FindFault(const DmaChannelConfig& config, const IpuDescription& ipu,
                      bool has_slices) {
  const BufferDescription& image = config.buffer_description;
  const bool fills_dram =
      config.dst_terminal == common::hardware::DMA_CHANNEL_TERMINAL_DRAM;
  const bool fills_stp =
      config.dst_terminal == common::hardware::DMA_CHANNEL_TERMINAL_STP;
  if (!KindOf(config).has_value()) return "Unsupported DMA configuration";
  if (image.layout != common::software::BUFFER_LAYOUT_LINEAR &&
      image.layout != common::software::BUFFER_LAYOUT_TILED) {
    return "Invalid layout";
  }
  // Writing tiles takes both slices and a processor version with that feature. Reading tiled
  // images from DRAM is not restricted here.
  if (fills_dram && image.layout == common::software::BUFFER_LAYOUT_TILED &&
      (!has_slices || !FeaturesOf(ipu.isa_version).writes_tiles)) {
    return "TILED_4x4 layout is not supported for DRAM writes";
  }
  if (!has_slices && config.line_buffer_address.slice_id_width != 0) {
    return "LBP spanning not supported for DMA";
  }
  const int32_t memory = config.line_buffer_offset.y;
  // Only for an STP does the row choose a memory. For other destinations it is an ordinary offset,
  // and any value passes.
  if (fills_stp && (memory % 4 != 0 || memory < 0 || memory > 16)) {
    return "Invalid STP SRAM type";
  }
  // Matters only if DRAM is at one end, and then only for buffers given by address; shared ones
  // are found by their descriptor.
  if (!image.shareable &&
      image.memory_space == common::software::BUFFER_MEMORY_SPACE_NONE &&
      (fills_dram ||
       config.src_terminal == common::hardware::DMA_CHANNEL_TERMINAL_DRAM)) {
    return "Invalid memory space";
  }
  // MakeImage copies this number as it is, so anything above the last accepted packing must stop
  // here.
  if (image.rgba_packing > common::software::BUFFER_RGBA_PACKING_ARGB) {
    return "Invalid packing format";
  }
  // Applies to transfers without DRAM as well, because every record contains the image.
  if (!FitsIntoRecord(image)) return "Image is too large";
  if (config.sheet_size.x <= 0 || config.sheet_size.y <= 0 ||
      config.stripe_height <= 0) {
    return "No sheet size or stripe height";
  }
  // Outstanding requests may range from 1 up to and including the processor's maximum.
  if (config.noc_outstanding <= 0 ||
      config.noc_outstanding > ipu.dma_desc.max_noc_outstanding ||
      config.retry_interval <= 0) {
    return "Impossible network settings";
  }
  return nullptr;
}

template <typename Terminal>
driver::DmaChannel<Terminal> MakeDmaChannelRecord(
    const DmaChannelConfig& config) {
  auto record = driver::DmaChannel<Terminal>();
  // There is no kind to take if FindFault would have objected to the terminals, so it must have
  // returned null before. The channel's id and both flags at the end stay zero here.
  record.transfer_kind = *KindOf(config);
  record.image = MakeImage(config);
  record.source = MakeTerminal<Terminal>(config.src_terminal, config);
  record.destination = MakeTerminal<Terminal>(config.dst_terminal, config);
  record.sheet_width = config.sheet_size.x;
  record.sheet_height = config.sheet_size.y;
  record.stripe_height = config.stripe_height;
  record.noc_outstanding = config.noc_outstanding;
  record.retry_interval = config.retry_interval;
  return record;
}

// The template's body is in this file, so other files can link only against the types instantiated
// here. A new terminal needs its own line, along with overloads of SetLbp and SetStp.
template driver::DmaChannel<driver::FirstTerminal<Address>>
MakeDmaChannelRecord(const DmaChannelConfig&);
template driver::DmaChannel<driver::SecondTerminal<Address>>
MakeDmaChannelRecord(const DmaChannelConfig&);

std::optional<driver::LineBuffer> MakeLineBufferRecord(
    int32_t lbp_id, int32_t lb_id, const LineBufferConfig& config) {
  // Comes before the casts, which would cut numbers silently: 300 consumers would turn into 44.
  if (!FitsIntoRecord(lbp_id, lb_id, config)) return std::nullopt;
  auto record = driver::LineBuffer();
  record.image_offset_x = config.image_offset.x;
  record.image_offset_y = config.image_offset.y;
  record.fb_offset = config.fb_offset;
  record.lbp_id = static_cast<uint8_t>(lbp_id);
  record.lb_id = static_cast<uint8_t>(lb_id);
  record.num_consumers = static_cast<uint8_t>(config.num_consumers);
  record.num_reuse_rows = static_cast<uint8_t>(config.num_reuse_rows);
  record.num_components = static_cast<uint8_t>(config.num_components);
  record.image_offset_z = static_cast<uint8_t>(config.image_offset.z);
  record.fb_rows = static_cast<uint16_t>(config.fb_rows);
  record.image_width = static_cast<uint16_t>(config.image_width);
  record.image_height = static_cast<uint16_t>(config.image_height);
  record.sb_rows = static_cast<uint16_t>(config.sb_rows);
  record.sb_cols = static_cast<uint16_t>(config.sb_cols);
  record.fb_base_address = config.fb_base_address;
  record.sb_base_address = config.sb_base_address;
  record.padding_method = static_cast<uint32_t>(config.padding.method);
  record.padding_value_or_period =
      static_cast<uint16_t>(config.padding.value_or_period);
  // Filled in for every processor. The older request counts only the 44 bytes before this part and
  // so leaves it out.
  record.second.enable_chaining = config.enable_chaining;
  record.second.has_physical_addresses =
      config.address_mode == common::hardware::LineBufferAddressMode::PHYSICAL;
  return record;
}

}  // namespace imx_hal
