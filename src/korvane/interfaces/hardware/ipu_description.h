#ifndef KORVANE_INTERFACES_HARDWARE_IPU_DESCRIPTION_H_
#define KORVANE_INTERFACES_HARDWARE_IPU_DESCRIPTION_H_

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "korvane/base/clone_ptr.h"
#include "korvane/interfaces/hardware/hw_config.h"
#include "korvane/interfaces/hardware/interrupt_description.h"
#include "korvane/interfaces/hardware/noc_description.h"

// One image processor, as the compiler, the hardware layer and the host
// software see it. Made once for a device, from its HwConfig, and then only
// read. The defaults describe the processor that code is compiled for when no
// other is known.
namespace common::hardware {

struct StencilProcessorDescription {
  int32_t lane_group_size() const {
    return lane_group_width * lane_group_height;
  }
  // A sheet has a value for each lane, and with a halo some around them.
  int32_t GetSheetWidth(bool has_halo) const {
    return simd_width + (has_halo ? 2 * halo_width : 0);
  }
  int32_t GetSheetHeight(bool has_halo) const {
    return simd_height + (has_halo ? 2 * halo_height : 0);
  }

  // By korvane::RegisterType.
  std::array<int32_t, 17> number_of_register = {0, 6,  4,   10, 14, 14, 0, 0, 0,
                                                8, 64, 128, 0,  64, 8,  0, 0};

  // Memories, in entries.
  int32_t scalar_memory_entries = 1024;
  int32_t const_memory_entries = 1024;
  int32_t private_memory_entries = 128;      // Of each lane; spills and sheets.
  int32_t private_memory_halo_entries = 64;  // The sheets among them.
  int32_t instruction_memory_entries = 2048;
  int32_t instruction_width_in_words = 8;

  // The lane array. Groups of lanes share memory; the halo around the array
  // stores what its lanes read from their neighbours.
  int32_t lane_group_width = 4;
  int32_t lane_group_height = 2;
  int32_t simd_width = 16;
  int32_t simd_height = 16;
  int32_t halo_width = 4;
  int32_t halo_height = 4;
  int32_t max_shift_x = 4;
  int32_t max_shift_y = 4;

  // Transfers.
  int32_t num_channels = 1;
  int32_t max_outstanding_reads = 2;
  int32_t max_outstanding_writes = 2;
  float request_throttle_rate = 1;
  int32_t request_throttle_window = 10;
  int32_t line_buffer_latency = 6;

  // The sheet generator, which moves lane arrays of pixels from and to line
  // buffers. Its registers start at this scalar address.
  int32_t transaction_register_base = 1024;
  int32_t sheet_request_delay = 0;
  bool lbp_spanning_supported = false;
  bool padding_supported = false;
  bool flip_scale_supported = false;
  bool check_unimplemented_fields = true;

  int32_t vote_delay_cycles = 6;
  IsaVersion isa_version = IsaVersion::TAVIK;
};

using LineBufferPoolDescription = LineBufferPoolConfig;
using DmaDescription = DmaConfig;

// A camera link that carries several streams, each through a DMA channel of its
// own. Streams are counted over all interfaces of one direction.
struct MipiInterfaceDescription {
  int32_t interface_id = 0;
  int32_t num_streams = 0;
  int32_t first_stream_id = 0;
  int32_t first_dma_channel_id = 0;
};

struct MipiDescription {
  int32_t max_row_length_pixels = 0;
  int32_t max_num_mipi_input_interfaces_active = 0;
  int32_t max_num_mipi_output_interfaces_active = 0;
  // All output interfaces then begin at the same channel.
  bool mipi_output_interfaces_share_dma_channels = false;
  std::vector<MipiInterfaceDescription> input_interfaces;
  std::vector<MipiInterfaceDescription> output_interfaces;
};

struct IpuDescription {
  int32_t hardware_id = -1;
  IsaVersion isa_version = IsaVersion::TAVIK;
  HardwareVersionMajor hardware_version_major =
      HardwareVersionMajor::TAVIK_MAJOR;
  int32_t hardware_version_minor = 0;
  int32_t hardware_version_increment = 0;

  int32_t num_stencil_processors = 1;
  int32_t num_line_buffer_pools = 1;
  StencilProcessorDescription stp_desc;
  LineBufferPoolDescription lbp_desc;
  DmaDescription dma_desc;
  base::clone_ptr<NocDescription> noc_desc =
      std::make_unique<BidirRingNocDescription>(0);
  MipiDescription mipi_desc;

  int32_t clock_period_ps = 2000;
  int32_t stp_clock_period_ps = 2000;
  int32_t controller_num_interrupts = 0;  // What its driver offers.
  InterruptDescription interrupt_desc;
  bool has_jqs = false;  // Job queues.
};

}  // namespace common::hardware

#endif  // KORVANE_INTERFACES_HARDWARE_IPU_DESCRIPTION_H_
