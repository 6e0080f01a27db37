/*
 * Copies a hardware description between its protobuf message and plain structs. The Read overloads
 * fill a struct from a message, the Write overloads a message from a struct, and the type of the
 * arguments selects the one for each part. HardwareConfigFromProto and HardwareConfigToProto call
 * them part by part. The message can repeat stencil processors and line buffer pools, but HwConfig
 * has room for one description of each, so any other number is refused. Other values are copied as
 * they are, and enums go over by their number.
 */
#include "korvane/simulator/proto/hardware_config_converter.h"

namespace common::hardware {
namespace {

// What a message does not say has the same default in both.

void Read(const proto::SheetGeneratorConfig& message,
          SheetGeneratorConfig* config) {
  // A getter returns the default for a field that isn't set, so nothing here asks whether a field
  // is present. Every assignment overwrites what the struct held before.
  config->transaction_register_base = message.transaction_register_base();
  config->sheet_request_delay = message.sheet_request_delay();
  config->lbp_spanning_supported = message.lbp_spanning_supported();
  config->flip_scale_supported = message.flip_scale_supported();
  config->padding_supported = message.padding_supported();
  config->check_unimplemented_fields = message.check_unimplemented_fields();
}

// The overload for the sheet generator has to be declared above this one, as this one calls it. If
// the message has no sheet generator, the getter returns a default instance and not null, so the
// nested struct gets the defaults.
void Read(const proto::StencilProcessorConfig& message,
          StencilProcessorConfig* config) {
  config->name = message.name();
  config->type = message.type();
  Read(message.sheet_generator_config(), &config->sheet_generator_config);
  config->alu_array_width = message.alu_array_width();
  config->alu_array_height = message.alu_array_height();
  config->halo_width = message.halo_width();
  config->halo_height = message.halo_height();
  config->max_shift_x = message.max_shift_x();
  config->max_shift_y = message.max_shift_y();
  config->group_width = message.group_width();
  config->group_height = message.group_height();
  config->num_temp_registers = message.num_temp_registers();
  config->num_shift_registers = message.num_shift_registers();
  config->private_memory_entries = message.private_memory_entries();
  config->private_memory_halo_entries = message.private_memory_halo_entries();
  config->scalar_memory_entries = message.scalar_memory_entries();
  config->const_memory_entries = message.const_memory_entries();
  config->instruction_memory_entries = message.instruction_memory_entries();
  config->num_interlock_registers = message.num_interlock_registers();
  config->num_scalar_temp_registers = message.num_scalar_temp_registers();
  config->num_channels = message.num_channels();
  config->max_outstanding_reads = message.max_outstanding_reads();
  config->max_outstanding_writes = message.max_outstanding_writes();
  config->request_throttle_rate = message.request_throttle_rate();
  config->request_throttle_window = message.request_throttle_window();
}

// Describes one pool. How many there are is not said here but in num_line_buffer_pools of the
// whole configuration.
void Read(const proto::LineBufferPoolConfig& message,
          LineBufferPoolConfig* config) {
  config->name = message.name();
  config->type = message.type();
  config->size_kbytes = message.size_kbytes();
  config->max_num_line_buffers = message.max_num_line_buffers();
  config->max_num_line_buffer_consumers =
      message.max_num_line_buffer_consumers();
  config->max_num_line_buffer_channels = message.max_num_line_buffer_channels();
  config->max_num_line_buffer_fb_rows = message.max_num_line_buffer_fb_rows();
}

void Read(const proto::NocConfig& message, NocConfig* config) {
  config->name = message.name();
  config->type = message.type();
}

// The field lbp_spanning_supported also exists for sheet generators. The two are independent: each
// is copied from its own message, and nothing here makes them agree.
void Read(const proto::DmaConfig& message, DmaConfig* config) {
  config->name = message.name();
  config->type = message.type();
  config->num_channels = message.num_channels();
  config->storage_enable = message.storage_enable();
  config->max_components_per_plane = message.max_components_per_plane();
  config->max_noc_outstanding = message.max_noc_outstanding();
  config->mipi_dma_retry_interval = message.mipi_dma_retry_interval();
  config->default_retry_interval = message.default_retry_interval();
  config->mipi_dma_sheet_height = message.mipi_dma_sheet_height();
  config->max_mipi_input_stripe_height = message.max_mipi_input_stripe_height();
  config->max_mipi_output_stripe_height =
      message.max_mipi_output_stripe_height();
  config->lbp_spanning_supported = message.lbp_spanning_supported();
  // The flags and limits are plain values, so the compiler won't notice when two of them are mixed
  // up. A new field needs its own line.
  config->aligned_offsets = message.aligned_offsets();
  config->max_planes = message.max_planes();
  config->enable_overfetch_read = message.enable_overfetch_read();
  config->enable_partial_write = message.enable_partial_write();
}

void Read(const proto::InterruptControllerConfig& message,
          InterruptControllerConfig* config) {
  config->name = message.name();
  config->type = message.type();
  config->num_interrupts = message.num_interrupts();
}

// The latency appears twice, in cycles and in picoseconds. Both are copied without converting one
// into the other, so a message that sets only one leaves the other at its default.
void Read(const proto::DramConfig& message, DramConfig* config) {
  config->name = message.name();
  config->type = message.type();
  config->burst_length_in_bytes = message.burst_length_in_bytes();
  config->latency_in_cycles = message.latency_in_cycles();
  config->requests_in_flight = message.requests_in_flight();
  config->enable_shadow_memory = message.enable_shadow_memory();
  config->latency_in_ps = message.latency_in_ps();
  config->bandwidth_in_gbytes_per_s = message.bandwidth_in_gbytes_per_s();
}

void Read(const proto::MmuConfig& message, MmuConfig* config) {
  config->name = message.name();
  config->type = message.type();
}

void Read(const proto::SystemInterconnectConfig& message,
          SystemInterconnectConfig* config) {
  config->name = message.name();
  config->type = message.type();
}

// The cast keeps the number and ignores the name: 1 in the message becomes whatever is 1 in
// TranslatorConfig. The two enums therefore have to be numbered alike, and a new value needs the
// same number in both.
void Read(const proto::CompilerConfig& message, CompilerConfig* config) {
  config->linebuffer_latency = message.linebuffer_latency();
  config->imx_api_translator_config =
      static_cast<TranslatorConfig>(message.imx_api_translator_config());
}

// Most fields come in pairs for input and output with the same type, so a mix-up compiles without
// complaint. The counts of interfaces and of those active at a time are not compared with each
// other.
void Read(const proto::MipiConfig& message, MipiConfig* config) {
  config->name = message.name();
  config->type = message.type();
  config->max_row_length_pixels = message.max_row_length_pixels();
  config->num_mipi_input_interfaces = message.num_mipi_input_interfaces();
  config->max_num_mipi_input_interfaces_active =
      message.max_num_mipi_input_interfaces_active();
  config->num_mipi_output_interfaces = message.num_mipi_output_interfaces();
  config->max_num_mipi_output_interfaces_active =
      message.max_num_mipi_output_interfaces_active();
  config->num_streams_per_mipi_input_interface =
      message.num_streams_per_mipi_input_interface();
  config->num_streams_per_mipi_output_interface =
      message.num_streams_per_mipi_output_interface();
  config->mipi_input_first_dma_channel_id =
      message.mipi_input_first_dma_channel_id();
  config->mipi_output_first_dma_channel_id =
      message.mipi_output_first_dma_channel_id();
  config->mipi_output_interfaces_share_dma_channels =
      message.mipi_output_interfaces_share_dma_channels();
}

// The size is in kilobytes but the line size in bytes. Neither is converted, so whoever computes
// the number of lines has to bring them to the same unit.
void Read(const proto::CacheConfig& message, CacheConfig* config) {
  config->name = message.name();
  config->type = message.type();
  config->num_ways = message.num_ways();
  config->cache_size_in_kilobytes = message.cache_size_in_kilobytes();
  config->cache_line_size_in_bytes = message.cache_line_size_in_bytes();
  config->cache_latency = message.cache_latency();
  config->max_cache_requests = message.max_cache_requests();
  config->max_simultaneous_cache_misses =
      message.max_simultaneous_cache_misses();
}

void Write(const SheetGeneratorConfig& config,
           proto::SheetGeneratorConfig* message) {
  message->set_transaction_register_base(config.transaction_register_base);
  message->set_sheet_request_delay(config.sheet_request_delay);
  message->set_lbp_spanning_supported(config.lbp_spanning_supported);
}

// Mirrors the Read overload for stencil processors: a field that is added there needs its setter
// here to get into the message.
void Write(const StencilProcessorConfig& config,
           proto::StencilProcessorConfig* message) {
  message->set_name(config.name);
  message->set_type(config.type);
  // The mutable getter creates the nested message if there is none, and the outer message owns it.
  // The sheet generator's part is therefore present afterwards, even if it says nothing but
  // defaults.
  Write(config.sheet_generator_config,
        message->mutable_sheet_generator_config());
  message->set_alu_array_width(config.alu_array_width);
  message->set_alu_array_height(config.alu_array_height);
  message->set_halo_width(config.halo_width);
  message->set_halo_height(config.halo_height);
  message->set_max_shift_x(config.max_shift_x);
  message->set_max_shift_y(config.max_shift_y);
  message->set_group_width(config.group_width);
  message->set_group_height(config.group_height);
  message->set_num_temp_registers(config.num_temp_registers);
  message->set_num_shift_registers(config.num_shift_registers);
  message->set_private_memory_entries(config.private_memory_entries);
  message->set_private_memory_halo_entries(config.private_memory_halo_entries);
  message->set_scalar_memory_entries(config.scalar_memory_entries);
  message->set_const_memory_entries(config.const_memory_entries);
  message->set_instruction_memory_entries(config.instruction_memory_entries);
  message->set_num_interlock_registers(config.num_interlock_registers);
  message->set_num_scalar_temp_registers(config.num_scalar_temp_registers);
  message->set_num_channels(config.num_channels);
  message->set_max_outstanding_reads(config.max_outstanding_reads);
  message->set_max_outstanding_writes(config.max_outstanding_writes);
  message->set_request_throttle_rate(config.request_throttle_rate);
  message->set_request_throttle_window(config.request_throttle_window);
}

// The names of pools and their types are strings or numbers to this code, which doesn't interpret
// them; they only have to come through unchanged.
void Write(const LineBufferPoolConfig& config,
           proto::LineBufferPoolConfig* message) {
  message->set_name(config.name);
  message->set_type(config.type);
  message->set_size_kbytes(config.size_kbytes);
  message->set_max_num_line_buffers(config.max_num_line_buffers);
  // Consumers, channels and rows are limits of a single line buffer pool's description, and their
  // setters differ in one word only.
  message->set_max_num_line_buffer_consumers(
      config.max_num_line_buffer_consumers);
  message->set_max_num_line_buffer_channels(
      config.max_num_line_buffer_channels);
  message->set_max_num_line_buffer_fb_rows(config.max_num_line_buffer_fb_rows);
}

void Write(const NocConfig& config, proto::NocConfig* message) {
  message->set_name(config.name);
  message->set_type(config.type);
}

void Write(const DmaConfig& config, proto::DmaConfig* message) {
  message->set_name(config.name);
  message->set_type(config.type);
  message->set_num_channels(config.num_channels);
  message->set_storage_enable(config.storage_enable);
  message->set_max_components_per_plane(config.max_components_per_plane);
  message->set_max_noc_outstanding(config.max_noc_outstanding);
  // The interval for MIPI and the default one are separate fields. Setting one has no influence on
  // the other.
  message->set_mipi_dma_retry_interval(config.mipi_dma_retry_interval);
  message->set_default_retry_interval(config.default_retry_interval);
  message->set_mipi_dma_sheet_height(config.mipi_dma_sheet_height);
  message->set_max_mipi_input_stripe_height(
      config.max_mipi_input_stripe_height);
  message->set_max_mipi_output_stripe_height(
      config.max_mipi_output_stripe_height);
  message->set_lbp_spanning_supported(config.lbp_spanning_supported);
  message->set_aligned_offsets(config.aligned_offsets);
  message->set_enable_overfetch_read(config.enable_overfetch_read);
  message->set_enable_partial_write(config.enable_partial_write);
}

void Write(const InterruptControllerConfig& config,
           proto::InterruptControllerConfig* message) {
  message->set_name(config.name);
  message->set_type(config.type);
  message->set_num_interrupts(config.num_interrupts);
}

void Write(const DramConfig& config, proto::DramConfig* message) {
  message->set_name(config.name);
  message->set_type(config.type);
  message->set_burst_length_in_bytes(config.burst_length_in_bytes);
  message->set_latency_in_cycles(config.latency_in_cycles);
  message->set_requests_in_flight(config.requests_in_flight);
  message->set_enable_shadow_memory(config.enable_shadow_memory);
}

void Write(const MmuConfig& config, proto::MmuConfig* message) {
  message->set_name(config.name);
  message->set_type(config.type);
}

void Write(const SystemInterconnectConfig& config,
           proto::SystemInterconnectConfig* message) {
  message->set_name(config.name);
  message->set_type(config.type);
}

// The opposite cast of the one in Read, under the same condition that both enums are numbered
// alike. The message's enum is nested in CompilerConfig, hence the longer name. The number has to
// be one that this enum knows.
void Write(const CompilerConfig& config, proto::CompilerConfig* message) {
  message->set_linebuffer_latency(config.linebuffer_latency);
  message->set_imx_api_translator_config(
      static_cast<proto::CompilerConfig::TranslatorConfig>(
          config.imx_api_translator_config));
}

// Written whether or not the hardware has such interfaces; has_mipi is a field of the whole
// configuration, and this function doesn't see it.
void Write(const MipiConfig& config, proto::MipiConfig* message) {
  message->set_name(config.name);
  message->set_type(config.type);
  message->set_max_row_length_pixels(config.max_row_length_pixels);
  message->set_num_mipi_input_interfaces(config.num_mipi_input_interfaces);
  message->set_max_num_mipi_input_interfaces_active(
      config.max_num_mipi_input_interfaces_active);
  message->set_num_mipi_output_interfaces(config.num_mipi_output_interfaces);
  message->set_max_num_mipi_output_interfaces_active(
      config.max_num_mipi_output_interfaces_active);
  message->set_num_streams_per_mipi_input_interface(
      config.num_streams_per_mipi_input_interface);
  message->set_num_streams_per_mipi_output_interface(
      config.num_streams_per_mipi_output_interface);
  // The first channels for input and output are numbers of DMA channels and no counts, so 0 is a
  // channel like others and doesn't mean that there is none.
  message->set_mipi_input_first_dma_channel_id(
      config.mipi_input_first_dma_channel_id);
  message->set_mipi_output_first_dma_channel_id(
      config.mipi_output_first_dma_channel_id);
  message->set_mipi_output_interfaces_share_dma_channels(
      config.mipi_output_interfaces_share_dma_channels);
}

}  // namespace

// Fails with an invalid argument if there isn't exactly one stencil processor description and one
// line buffer pool description: none is refused just like two. The text of the error is the
// condition that does not hold. All other parts may be missing and then have their defaults. As
// the checks come first, a caller gets either a complete configuration or an error, never a part
// of one.
util::StatusOr<HwConfig> HardwareConfigFromProto(
    const proto::HardwareConfig& message) {
  if (message.stencil_processor_config_size() != 1) {
    return util::InvalidArgumentError(
        "proto.stencil_processor_config_size() == 1");
  }
  if (message.line_buffer_pool_config_size() != 1) {
    return util::InvalidArgumentError(
        "proto.line_buffer_pool_config_size() == 1");
  }
  HwConfig config;
  // These counts are fields of their own and have nothing to do with the sizes checked above. A
  // message with 8 stencil processors and a single description passes; the description then has to
  // serve for all of them.
  config.num_stencil_processors = message.num_stencil_processors();
  config.num_line_buffer_pools = message.num_line_buffer_pools();
  Read(message.noc_config(), &config.noc_config);
  Read(message.dma_config(), &config.dma_config);
  Read(message.interrupt_controller_config(),
       &config.interrupt_controller_config);
  Read(message.dram_config(), &config.dram_config);
  Read(message.mmu_config(), &config.mmu_config);
  Read(message.system_interconnect_config(),
       &config.system_interconnect_config);
  Read(message.compiler_config(), &config.compiler_config);
  // There are two clock periods, one of them for the stencil processors. Both are in picoseconds,
  // and neither is derived from the other.
  config.clock_period_ps = message.clock_period_ps();
  config.stp_clock_period_ps = message.stp_clock_period_ps();
  config.hardware_id = message.hardware_id();
  config.has_mipi = message.has_mipi();
  // Read even if has_mipi is false. Code that uses the configuration has to look at has_mipi, as
  // the struct is filled in either case.
  Read(message.mipi_config(), &config.mipi_config);
  // As for the compiler's enum, only the number goes over. The enums for the version and for the
  // platform below must have the same numbers on both sides.
  config.isa_version = static_cast<IsaVersion>(message.isa_version());
  config.has_jqs = message.has_jqs();
  Read(message.cache_config(), &config.cache_config);
  config.execution_platform =
      static_cast<ExecutionPlatform>(message.execution_platform());
  // Index 0 exists only because the checks at the top have made sure of it. Without them, an empty
  // list would be read past its end.
  Read(message.stencil_processor_config(0), &config.stencil_processor_config);
  Read(message.line_buffer_pool_config(0), &config.line_buffer_pool_config);
  return config;
}

void HardwareConfigToProto(const HwConfig& config,
                           proto::HardwareConfig* message) {
  // The descriptions below are added to lists and don't replace anything. Without clearing, a
  // message that is used twice would end up with two stencil processors and two pools, and
  // HardwareConfigFromProto would refuse it. Whatever else the caller has put into the message is
  // lost as well.
  message->Clear();
  message->set_num_stencil_processors(config.num_stencil_processors);
  message->set_num_line_buffer_pools(config.num_line_buffer_pools);
  // Each mutable getter creates its part, so all parts written here are present in the message,
  // also those with nothing but defaults.
  Write(config.noc_config, message->mutable_noc_config());
  Write(config.dma_config, message->mutable_dma_config());
  Write(config.interrupt_controller_config,
        message->mutable_interrupt_controller_config());
  Write(config.dram_config, message->mutable_dram_config());
  Write(config.mmu_config, message->mutable_mmu_config());
  Write(config.system_interconnect_config,
        message->mutable_system_interconnect_config());
  Write(config.compiler_config, message->mutable_compiler_config());
  message->set_clock_period_ps(config.clock_period_ps);
  message->set_stp_clock_period_ps(config.stp_clock_period_ps);
  message->set_hardware_id(config.hardware_id);
  message->set_has_mipi(config.has_mipi);
  Write(config.mipi_config, message->mutable_mipi_config());
  // The setter wants the enum that is nested in the message, so the number is cast back to that
  // type.
  message->set_isa_version(
      static_cast<proto::HardwareConfig::IsaVersion>(config.isa_version));
  message->set_has_jqs(config.has_jqs);
  message->set_execution_platform(
      static_cast<proto::HardwareConfig::ExecutionPlatform>(
          config.execution_platform));
  // Adds exactly one description of each kind to the lists that were cleared above, which is the
  // number that HardwareConfigFromProto asks for.
  Write(config.stencil_processor_config,
        message->add_stencil_processor_config());
  Write(config.line_buffer_pool_config, message->add_line_buffer_pool_config());
}

}  // namespace common::hardware
