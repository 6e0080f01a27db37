/*
 * Nests a settings struct for each kind of unit in HwConfig, which adds counts, clocks, versions
 * and the memory range. Every field has a default, so a HwConfig made without arguments is
 * complete and can then be changed field by field. Keeping related fields consistent is left to
 * whoever fills them in. ipu_description.h takes two of these structs over under other names and
 * has its own structs for others, where some defaults and types differ.
 */
#ifndef KORVANE_INTERFACES_HARDWARE_HW_CONFIG_H_
#define KORVANE_INTERFACES_HARDWARE_HW_CONFIG_H_

#include <cstdint>
#include <string>

// The units of an image processor and their limits, as it would report them: a
// plain copy of proto::HardwareConfig, with the same names, numbers and
// defaults. All stencil processors are alike, and so are all line-buffer pools.
//
// What the library computes with is the IpuDescription that is made of it.
namespace common::hardware {

// The same name can have another number in the next enum: BORVELL is 2 here, 3 in IsaVersion and 7
// in TranslatorConfig. Convert by name, not with a cast from one enum to another.
enum class LbpVersion : int32_t {
  TAVIK = 0,
  MIRLOX = 1,
  BORVELL = 2,
};

enum class TranslatorConfig : int32_t {
  DEFAULT = 0,
  STANDARD = 1,
  RELEASE = 2,
  API_DEFAULT = 3,
  TAVIK = 4,
  HYBRID = 5,
  PELMAR = 6,
  BORVELL = 7,
};

enum class HardwareVersionMajor : int32_t {
  TAVIK_MAJOR = 0,
  PELMAR_MAJOR = 1,
  MIRLOX_MAJOR = 2,
  BORVELL_MAJOR = 3,
  TRAVINE_MAJOR = 4,
  OSTREL_MAJOR = 5,
  FENDRAKE_MAJOR = 6,
};

enum class IsaVersion : int32_t {
  TAVIK = 0,
  PELMAR = 1,
  MIRLOX = 2,
  BORVELL = 3,
};

// UNKNOWN is 0 and also the default in HwConfig, so a config that was not told its platform does
// not pass for a device.
enum class ExecutionPlatform : int32_t {
  UNKNOWN = 0,
  DIRECT_LINKED_SIMULATOR = 1,
  EMULATION = 2,
  FPGA = 3,
  DEVICE = 4,
};

struct SheetGeneratorConfig {
  // StencilProcessorDescription starts from 1024 for the field of this name, so the two defaults
  // are not interchangeable.
  int32_t transaction_register_base = 2048;
  int32_t sheet_request_delay = 0;
  int32_t num_sheet_generator_registers = 8;
  bool lbp_spanning_supported = false;
  bool flip_scale_supported = false;
  bool padding_supported = false;
  bool check_unimplemented_fields = true;
};

struct StencilProcessorConfig {
  std::string name = "STP";
  std::string type = "managed";
  SheetGeneratorConfig sheet_generator_config;
  int32_t alu_array_width = 16;
  int32_t alu_array_height = 16;
  // The halo lies on both sides of the array, so a sheet with it is 16 + 2 * 4 = 24 values wide,
  // and as many high.
  int32_t halo_width = 4;
  int32_t halo_height = 4;
  int32_t max_shift_x = 4;
  int32_t max_shift_y = 4;
  // Groups of 4 * 2 = 8 lanes divide the 16 by 16 array evenly into 32 groups.
  int32_t group_width = 4;
  int32_t group_height = 2;
  int32_t num_temp_registers = 6;
  int32_t num_shift_registers = 4;
  int32_t private_memory_entries = 128;
  // A part of the 128 private entries and not an addition to them, so it must not be the larger
  // number.
  int32_t private_memory_halo_entries = 64;
  int32_t scalar_memory_entries = 1024;
  int32_t const_memory_entries = 1024;
  int32_t instruction_memory_entries = 2048;
  int32_t instruction_width_in_words = 8;
  int32_t num_interlock_registers = 8;
  int32_t num_scalar_temp_registers = 14;
  int32_t vote_delay_cycles = 6;
  int32_t num_channels = 1;
  int32_t max_outstanding_reads = 2;
  int32_t max_outstanding_writes = 2;
  float request_throttle_rate = 1.0f;
  // An int32_t in StencilProcessorDescription, which cannot hold a fraction set here.
  float request_throttle_window = 10.0f;
};

// LineBufferPoolDescription is an alias of this struct, so a field changed here changes
// IpuDescription as well.
struct LineBufferPoolConfig {
  std::string name = "LBP";
  std::string type = "infinite";
  int32_t size_kbytes = 128;
  int32_t max_num_line_buffers = 15;
  int32_t max_num_line_buffer_consumers = 8;
  int32_t max_num_line_buffer_channels = 255;
  int32_t max_num_line_buffer_fb_rows = 4095;
  LbpVersion lbp_version = LbpVersion::MIRLOX;
};

struct NocConfig {
  std::string name = "NOC";
  std::string type = "simple";
};

// Part of IpuDescription too, through the alias DmaDescription; there is no second struct to keep
// in step.
struct DmaConfig {
  std::string name = "DMA";
  std::string type = "simple";
  int32_t num_channels = 16;
  bool storage_enable = true;
  bool supports_multiple_linebuffers = false;
  int32_t max_components_per_plane = 4;
  int32_t max_noc_outstanding = 8;
  int32_t mipi_dma_retry_interval = 5;
  int32_t default_retry_interval = 100;
  int32_t mipi_dma_sheet_height = 4;
  // 28 is seven times mipi_dma_sheet_height, and the output limit of 32 is eight times that
  // height.
  int32_t max_mipi_input_stripe_height = 28;
  int32_t max_mipi_output_stripe_height = 32;
  int32_t max_dram_input_stripe_height = 32;
  int32_t max_dram_output_stripe_height = 32;
  int32_t mipi_input_noc_outstanding = 2;
  bool lbp_spanning_supported = false;
  bool aligned_offsets = true;
  int32_t max_planes = 64;
  bool enable_overfetch_read = false;
  bool enable_partial_write = false;
};

struct DramConfig {
  std::string name = "DRAM";
  std::string type = "simple";
  int32_t burst_length_in_bytes = 64;
  int32_t latency_in_cycles = 128;
  int32_t requests_in_flight = 128;
  bool enable_shadow_memory = false;
  // Latency is kept in two units, and setting one leaves the other as it was: the defaults are 128
  // cycles and 0 ps.
  int32_t latency_in_ps = 0;
  // Zero until it is set, so it must be tested before anything is divided by it.
  float bandwidth_in_gbytes_per_s = 0;
};

struct MmuConfig {
  std::string name = "MMU";
  std::string type = "complex";
};

struct CacheConfig {
  std::string name = "Cache";
  std::string type = "bypass";
  int32_t num_ways = 4;
  // 1024 kilobytes in lines of 64 bytes make 16384 lines, which 4 ways divide into 4096 sets.
  int32_t cache_size_in_kilobytes = 1024;
  int32_t cache_line_size_in_bytes = 64;
  int32_t cache_latency = 1;
  int32_t max_cache_requests = 8;
  int32_t max_simultaneous_cache_misses = 32;
};

struct SystemInterconnectConfig {
  std::string name = "SYSTEM_INTERCONNECT";
  std::string type = "simple";
};

struct InterruptControllerConfig {
  std::string name = "interrupt controller";
  std::string type = "simple";
  // Must not go above kMaxInterrupts, which is 64, because sets of interrupts are masks with one
  // bit for each id.
  int32_t num_interrupts = 48;
};

struct MipiConfig {
  std::string name = "MIPI";
  std::string type = "simple";
  int32_t max_row_length_pixels = 16384;
  int32_t num_mipi_input_interfaces = 3;
  int32_t max_num_mipi_input_interfaces_active = 2;
  int32_t num_mipi_output_interfaces = 2;
  int32_t max_num_mipi_output_interfaces_active = 2;
  int32_t num_streams_per_mipi_input_interface = 4;
  int32_t num_streams_per_mipi_output_interface = 1;
  int32_t mipi_input_first_dma_channel_id = 0;
  // Three input interfaces of four streams need 12 channels, 0 to 11. Two output interfaces of one
  // stream need 14 and 15, the last of the 16 in DmaConfig. After a change to one of these counts,
  // see that the ranges still neither meet nor run past the end.
  int32_t mipi_output_first_dma_channel_id = 14;
  bool mipi_output_interfaces_share_dma_channels = false;
};

struct CompilerConfig {
  int32_t linebuffer_latency = 6;
  TranslatorConfig imx_api_translator_config = TranslatorConfig::API_DEFAULT;
};

struct HwConfig {
  int32_t num_stencil_processors = 1;
  StencilProcessorConfig stencil_processor_config;
  int32_t num_line_buffer_pools = 1;
  LineBufferPoolConfig line_buffer_pool_config;
  NocConfig noc_config;
  DmaConfig dma_config;
  InterruptControllerConfig interrupt_controller_config;
  DramConfig dram_config;
  MmuConfig mmu_config;
  SystemInterconnectConfig system_interconnect_config;
  CompilerConfig compiler_config;
  int32_t clock_period_ps = 2000;
  // Negative by default and so no usable period as it stands; IpuDescription starts from 2000 for
  // the same field.
  int32_t stp_clock_period_ps = -1;
  int32_t hardware_id = -1;
  // Decides whether mipi_config means anything: its defaults name three input interfaces even
  // while this is false.
  bool has_mipi = false;
  MipiConfig mipi_config;
  HardwareVersionMajor hardware_version_major =
      HardwareVersionMajor::TAVIK_MAJOR;
  int32_t hardware_version_minor = 0;
  int32_t hardware_version_increment = 0;
  IsaVersion isa_version = IsaVersion::TAVIK;
  bool has_jqs = false;
  CacheConfig cache_config;
  ExecutionPlatform execution_platform = ExecutionPlatform::UNKNOWN;
  int64_t memory_base_addr = 0x20000000;
  int64_t memory_space_size = 512;
};

}  // namespace common::hardware

#endif  // KORVANE_INTERFACES_HARDWARE_HW_CONFIG_H_
