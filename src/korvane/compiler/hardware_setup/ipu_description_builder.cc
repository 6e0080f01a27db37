/*
 * Checks a hardware configuration and derives the description of the whole chip from it: registers
 * and memories, network, camera interfaces and interrupt numbers. BuildIpuDescription validates
 * first and returns the error if there is one, so the functions that describe the parts can
 * calculate without checks of their own. Validation uses the same helpers for camera streams and
 * interrupts as the description does, so the limits apply to the very numbers that end up in the
 * result. A chip without cameras takes the same path with zero streams.
 */
#include "korvane/compiler/hardware_setup/ipu_description_builder.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <vector>

#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/isa_enums.h"
#include "util/task/status_builder.h"

namespace korvane {
namespace {

using common::hardware::BidirRingNocDescription;
using common::hardware::HwConfig;
using common::hardware::InterruptDescription;
using common::hardware::IpuDescription;
using common::hardware::kMaxInterrupts;
using common::hardware::MipiConfig;
using common::hardware::MipiDescription;
using common::hardware::MipiInterfaceDescription;
using common::hardware::NocDescription;
using common::hardware::SheetGeneratorConfig;
using common::hardware::StencilProcessorConfig;
using common::hardware::StencilProcessorDescription;
using common::hardware::WideMeshNocDescription;

StencilProcessorDescription DescribeStencilProcessor(const HwConfig& config) {
  const StencilProcessorConfig& stp = config.stencil_processor_config;
  const SheetGeneratorConfig& sheets = stp.sheet_generator_config;
  StencilProcessorDescription result;

  auto& registers = result.number_of_register;
  registers[OPERAND_REGISTER_Temp] = stp.num_temp_registers;
  registers[OPERAND_REGISTER_Shift] = stp.num_shift_registers;
  // One predicate for each vector register of either kind: 16 temporary and 8 shift registers make
  // 24. The scalar side has no shift registers, so there the temporary registers alone decide.
  registers[OPERAND_REGISTER_Predicate] =
      stp.num_temp_registers + stp.num_shift_registers;
  registers[OPERAND_REGISTER_ScalarTemp] = stp.num_scalar_temp_registers;
  registers[OPERAND_REGISTER_ScalarPredicate] = stp.num_scalar_temp_registers;
  registers[OPERAND_REGISTER_Interlock] = stp.num_interlock_registers;
  // Private memory is split in two: the halo entries count as Sheet registers below and the rest
  // can take spilled values. Of 128 entries with 32 for the halo, 96 are left here. Scalar memory
  // has no such part and counts in full.
  registers[OPERAND_REGISTER_Spill] =
      stp.private_memory_entries - stp.private_memory_halo_entries;
  registers[OPERAND_REGISTER_ScalarSpill] = stp.scalar_memory_entries;
  registers[OPERAND_REGISTER_Sheet] = stp.private_memory_halo_entries;
  registers[OPERAND_REGISTER_SheetGenerator] =
      sheets.num_sheet_generator_registers;

  result.scalar_memory_entries = stp.scalar_memory_entries;
  result.const_memory_entries = stp.const_memory_entries;
  result.private_memory_entries = stp.private_memory_entries;
  result.private_memory_halo_entries = stp.private_memory_halo_entries;
  result.instruction_memory_entries = stp.instruction_memory_entries;
  result.instruction_width_in_words = stp.instruction_width_in_words;

  result.lane_group_width = stp.group_width;
  result.lane_group_height = stp.group_height;
  result.simd_width = stp.alu_array_width;
  result.simd_height = stp.alu_array_height;
  result.halo_width = stp.halo_width;
  result.halo_height = stp.halo_height;
  result.max_shift_x = stp.max_shift_x;
  result.max_shift_y = stp.max_shift_y;

  result.num_channels = stp.num_channels;
  result.max_outstanding_reads = stp.max_outstanding_reads;
  result.max_outstanding_writes = stp.max_outstanding_writes;
  result.request_throttle_rate = stp.request_throttle_rate;
  result.request_throttle_window =
      static_cast<int32_t>(stp.request_throttle_window);
  result.line_buffer_latency = config.compiler_config.linebuffer_latency;

  result.transaction_register_base = sheets.transaction_register_base;
  result.sheet_request_delay = sheets.sheet_request_delay;
  result.lbp_spanning_supported = sheets.lbp_spanning_supported;
  result.padding_supported = sheets.padding_supported;
  result.flip_scale_supported = sheets.flip_scale_supported;
  result.check_unimplemented_fields = sheets.check_unimplemented_fields;

  result.vote_delay_cycles = stp.vote_delay_cycles;
  // The same version that BuildIpuDescription gives the chip, so the two agree.
  result.isa_version = config.isa_version;
  return result;
}

std::unique_ptr<NocDescription> DescribeNoc(const HwConfig& config) {
  // Enough nodes for the processors and one more, or for the line-buffer pools if they are more: 8
  // processors and 4 pools need 9 nodes, 4 processors and 8 pools need 8.
  const int32_t nodes =
      std::max(config.num_stencil_processors + 1, config.num_line_buffer_pools);
  // A type that is not known here gives a ring as well, without an error.
  if (config.noc_config.type == "wide_mesh") {
    return std::make_unique<WideMeshNocDescription>(nodes);
  }
  return std::make_unique<BidirRingNocDescription>(nodes);
}

// The camera streams of one direction.
struct MipiStreams {
  int32_t Count() const { return num_interfaces * num_streams_per_interface; }
  // Interfaces that share use the same channels, so only the streams of one count. Two interfaces
  // with four streams each need 4 channels if they share and 8 if not. Count() and with it the
  // number of interrupts stays 8 in both cases.
  int32_t CountDmaChannels() const {
    return share_dma_channels ? num_streams_per_interface : Count();
  }

  int32_t num_interfaces = 0;
  int32_t num_streams_per_interface = 0;
  int32_t first_dma_channel_id = 0;
  bool share_dma_channels = false;
};

MipiStreams GetMipiInputs(const HwConfig& config) {
  // Empty streams need no special case later: they give no interfaces and no interrupts, and they
  // pass ValidateMipi.
  if (!config.has_mipi) return {};
  const MipiConfig& mipi = config.mipi_config;
  // In the order of the fields of MipiStreams. The first three have the same type, so the compiler
  // would not notice if two were swapped. Inputs never share channels, hence the false.
  return {mipi.num_mipi_input_interfaces,
          mipi.num_streams_per_mipi_input_interface,
          mipi.mipi_input_first_dma_channel_id, false};
}

MipiStreams GetMipiOutputs(const HwConfig& config) {
  if (!config.has_mipi) return {};
  const MipiConfig& mipi = config.mipi_config;
  return {mipi.num_mipi_output_interfaces,
          mipi.num_streams_per_mipi_output_interface,
          mipi.mipi_output_first_dma_channel_id,
          mipi.mipi_output_interfaces_share_dma_channels};
}

std::vector<MipiInterfaceDescription> DescribeInterfaces(
    const MipiStreams& streams) {
  std::vector<MipiInterfaceDescription> interfaces;
  for (int32_t id = 0; id < streams.num_interfaces; ++id) {
    // Streams are numbered on from one interface to the next. With three streams each and channel
    // 8 as the first, interface 2 begins at stream 6 and channel 14, or at channel 8 if the
    // channels are shared.
    const int32_t first_stream = id * streams.num_streams_per_interface;
    interfaces.push_back({id, streams.num_streams_per_interface, first_stream,
                          streams.first_dma_channel_id +
                              (streams.share_dma_channels ? 0 : first_stream)});
  }
  return interfaces;
}

MipiDescription DescribeMipi(const HwConfig& config) {
  if (!config.has_mipi) return {};
  const MipiConfig& mipi = config.mipi_config;
  return {mipi.max_row_length_pixels,
          mipi.max_num_mipi_input_interfaces_active,
          mipi.max_num_mipi_output_interfaces_active,
          mipi.mipi_output_interfaces_share_dma_channels,
          DescribeInterfaces(GetMipiInputs(config)),
          DescribeInterfaces(GetMipiOutputs(config))};
}

// Hands out interrupt numbers without gaps: DMA channels from 0 on, then the stencil processors,
// one each for bif and mmu, the camera inputs and the camera outputs. With 16 channels, 8
// processors, 4 input and 2 output streams, the processors begin at 16, bif is 24, mmu 25, the
// inputs begin at 26 and the outputs at 30, which makes 32 in all. Each base builds on the one
// before, so a new kind in the middle moves all that follow.
InterruptDescription DescribeInterrupts(const HwConfig& config) {
  const int32_t inputs = GetMipiInputs(config).Count();
  const int32_t outputs = GetMipiOutputs(config).Count();
  InterruptDescription interrupts;
  interrupts.stp_interrupt_base = config.dma_config.num_channels;
  interrupts.bif_interrupt =
      interrupts.stp_interrupt_base + config.num_stencil_processors;
  interrupts.mmu_interrupt = interrupts.bif_interrupt + 1;
  const int32_t first_input = interrupts.mmu_interrupt + 1;
  // A direction without streams keeps the default base, since the number here would belong to
  // something else or to nothing. With outputs only, inputs is 0 and they begin at first_input
  // themselves.
  if (inputs > 0) interrupts.mipi_input_interrupt_base = first_input;
  if (outputs > 0) interrupts.mipi_output_interrupt_base = first_input + inputs;
  interrupts.num_interrupts = first_input + inputs + outputs;
  return interrupts;
}

// No processor has more than this many of anything that is counted here, so the
// sums above cannot overflow.
bool IsCount(int32_t number) { return 0 <= number && number <= kMaxInterrupts; }

// Memory is shared out by the bits of a lane's place in its group.
bool IsDividedEvenly(int32_t num_lanes, int32_t group_size) {
  // No lanes at all need a test of their own, because 0 leaves no remainder. 16 lanes in groups of
  // 4 pass, 18 do not, and 18 in groups of 6 fail since 6 is not a power of two.
  return num_lanes > 0 && base::is_power_of_two(group_size) &&
         num_lanes % group_size == 0;
}

util::Status ValidateMipi(const MipiStreams& streams, int32_t num_channels) {
  // The single numbers are tested first, so that the product and the sum behind them are only
  // formed from bounded values. The range may end exactly at the last channel: 4 channels from 12
  // on fit into 16, from 13 on they do not.
  if (IsCount(streams.num_interfaces) &&
      IsCount(streams.num_streams_per_interface) &&
      IsCount(streams.first_dma_channel_id) &&
      streams.first_dma_channel_id + streams.CountDmaChannels() <=
          num_channels) {
    return util::OkStatus();
  }
  return util::MakeInvalidArgumentStatus()
         << streams.num_interfaces << " MIPI interfaces with "
         << streams.num_streams_per_interface << " streams from DMA channel "
         << streams.first_dma_channel_id << " on need more than "
         << num_channels << " channels";
}

util::Status Validate(const HwConfig& config) {
  const int32_t num_channels = config.dma_config.num_channels;
  for (const int32_t number : {config.num_stencil_processors,
                               config.num_line_buffer_pools, num_channels}) {
    // Zero is refused here although IsCount allows it, because a chip needs at least one of each.
    // Cameras are different: ValidateMipi accepts none.
    if (number == 0 || !IsCount(number)) {
      return util::MakeInvalidArgumentStatus()
             << config.num_stencil_processors << " stencil processors, "
             << config.num_line_buffer_pools << " line-buffer pools and "
             << num_channels << " DMA channels";
    }
  }
  const StencilProcessorConfig& stp = config.stencil_processor_config;
  if (!IsDividedEvenly(stp.alu_array_width, stp.group_width) ||
      !IsDividedEvenly(stp.alu_array_height, stp.group_height)) {
    return util::MakeInvalidArgumentStatus()
           << "Lane array of " << stp.alu_array_width << " x "
           << stp.alu_array_height << " in groups of " << stp.group_width
           << " x " << stp.group_height;
  }
  // Each direction is held against the full number of DMA channels on its own. That number has
  // passed the loop above by now.
  for (const MipiStreams& streams :
       {GetMipiInputs(config), GetMipiOutputs(config)}) {
    const util::Status status = ValidateMipi(streams, num_channels);
    if (!status.ok()) return status;
  }
  // Has to come last, as DescribeInterrupts adds up numbers that the checks above have bounded.
  // Those bounds hold for each number alone, so the total can still be too large and needs this
  // test.
  const int32_t num_interrupts = DescribeInterrupts(config).num_interrupts;
  if (num_interrupts > kMaxInterrupts) {
    return util::MakeInvalidArgumentStatus()
           << num_interrupts << " interrupts; only " << kMaxInterrupts
           << " can be waited for";
  }
  return util::OkStatus();
}

}  // namespace

util::StatusOr<IpuDescription> BuildIpuDescription(const HwConfig& config) {
  // Nothing is described before this has passed, because DescribeNoc and DescribeInterrupts do
  // their sums on the raw configuration.
  const util::Status status = Validate(config);
  if (!status.ok()) return status;
  IpuDescription ipu;
  ipu.hardware_id = config.hardware_id;
  ipu.isa_version = config.isa_version;
  ipu.hardware_version_major = config.hardware_version_major;
  ipu.hardware_version_minor = config.hardware_version_minor;
  ipu.hardware_version_increment = config.hardware_version_increment;
  ipu.num_stencil_processors = config.num_stencil_processors;
  ipu.num_line_buffer_pools = config.num_line_buffer_pools;
  ipu.stp_desc = DescribeStencilProcessor(config);
  // The line-buffer pools and the DMA unit are described by their configuration as it is; nothing
  // is derived for them.
  ipu.lbp_desc = config.line_buffer_pool_config;
  ipu.dma_desc = config.dma_config;
  ipu.noc_desc = DescribeNoc(config);
  ipu.mipi_desc = DescribeMipi(config);
  ipu.clock_period_ps = config.clock_period_ps;
  ipu.stp_clock_period_ps = config.stp_clock_period_ps;
  // Comes from the configuration of the controller, apart from the num_interrupts that
  // DescribeInterrupts counts up for the next field.
  ipu.controller_num_interrupts =
      config.interrupt_controller_config.num_interrupts;
  ipu.interrupt_desc = DescribeInterrupts(config);
  ipu.has_jqs = config.has_jqs;
  return ipu;
}

}  // namespace korvane
