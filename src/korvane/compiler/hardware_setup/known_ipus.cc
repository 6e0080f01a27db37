/*
 * Holds the hardware configurations of the known chips and finds them by id or by name. The set-up
 * functions form a tree: each calls the one that it builds on first and then overwrites what
 * differs, so the last assignment to a field wins. The list of chips in the header is expanded
 * here into a table that pairs each chip with its counts and its set-up function.
 * HardwareConfigForHardwareId fills in the values common to the chips, then lets that function do
 * the rest. Fields that nobody sets keep the defaults of HwConfig.
 */
#include "korvane/compiler/hardware_setup/known_ipus.h"

namespace korvane {
namespace {

using common::hardware::HardwareVersionMajor;
using common::hardware::HwConfig;
using common::hardware::IsaVersion;
using common::hardware::LbpVersion;
using common::hardware::MipiConfig;
using common::hardware::SheetGeneratorConfig;
using common::hardware::TranslatorConfig;

// Each function tells a generation from the defaults, or from the generation
// that it builds on.

// Runs at 100 MHz, with the simplest units.
void SetUpPrototype(HwConfig* ipu) {
  ipu->noc_config.type = "ring";
  ipu->dma_config.type = "simple_adapter";
  ipu->dma_config.num_channels = 2;
  ipu->clock_period_ps = 10000;
  ipu->line_buffer_pool_config.max_num_line_buffer_channels = 6;
  ipu->line_buffer_pool_config.max_num_line_buffer_fb_rows = 255;
}

// The MIPI prototype builds on SetUpPrototype directly, so this translator setting reaches only
// the small and the large prototype.
void SetUpSmallPrototype(HwConfig* ipu) {
  SetUpPrototype(ipu);
  ipu->compiler_config.imx_api_translator_config = TranslatorConfig::TAVIK;
}

void SetUpLargePrototype(HwConfig* ipu) {
  SetUpSmallPrototype(ipu);
  ipu->line_buffer_pool_config.size_kbytes = 512;
}

// The prototype has two DMA channels. The single input stream takes channel 0, which leaves
// channel 1 for the output.
void SetUpMipiPrototype(HwConfig* ipu) {
  SetUpPrototype(ipu);
  ipu->line_buffer_pool_config.size_kbytes = 512;
  ipu->has_mipi = true;
  MipiConfig& mipi = ipu->mipi_config;
  mipi.num_mipi_input_interfaces = 1;
  mipi.max_num_mipi_input_interfaces_active = 1;
  mipi.num_mipi_output_interfaces = 1;
  mipi.max_num_mipi_output_interfaces_active = 1;
  mipi.num_streams_per_mipi_input_interface = 1;
  mipi.mipi_output_first_dma_channel_id = 1;
}

// Common to what isn't a prototype. A change here reaches Tavik, too, while one in SetUpMeshChip
// doesn't.
void SetUpChip(HwConfig* ipu) {
  ipu->dma_config.type = "complex";
  ipu->line_buffer_pool_config.max_num_line_buffer_channels = 256;
  ipu->compiler_config.linebuffer_latency = 12;
  ipu->stencil_processor_config.sheet_generator_config.sheet_request_delay = 29;
}

void SetUpTavik(HwConfig* ipu) {
  SetUpChip(ipu);
  ipu->noc_config.type = "ring";
  // About 426 MHz: 10^12 ps divided by 2346.
  ipu->clock_period_ps = 2346;
  ipu->compiler_config.imx_api_translator_config = TranslatorConfig::TAVIK;
  ipu->has_mipi = true;
  ipu->stencil_processor_config.max_outstanding_reads = 1;
  ipu->stencil_processor_config.max_outstanding_writes = 1;
  ipu->line_buffer_pool_config.lbp_version = LbpVersion::TAVIK;
  ipu->dram_config.latency_in_cycles = 85;
  ipu->dram_config.requests_in_flight = 20;
}

// What all chips after Tavik share.
void SetUpMeshChip(HwConfig* ipu) {
  SetUpChip(ipu);
  ipu->noc_config.type = "wide_mesh";
  ipu->stencil_processor_config.request_throttle_rate = 0.5f;
  ipu->stencil_processor_config.request_throttle_window = 2;
}

// The smaller Pelmar is derived from this one, so a value that is changed here has to be checked
// against SetUpPelmar, which replaces only some of them.
void SetUpLargePelmar(HwConfig* ipu) {
  SetUpMeshChip(ipu);
  ipu->clock_period_ps = 1666;
  ipu->compiler_config.imx_api_translator_config = TranslatorConfig::TAVIK;
  ipu->hardware_version_major = HardwareVersionMajor::PELMAR_MAJOR;
  ipu->isa_version = IsaVersion::PELMAR;
  ipu->has_mipi = true;
  // Replaces the 29 that SetUpChip has set, so it has to come after SetUpMeshChip.
  ipu->stencil_processor_config.sheet_generator_config.sheet_request_delay = 5;
  ipu->dram_config.latency_in_cycles = 88;
  ipu->dram_config.requests_in_flight = 20;
}

// Partly goes back to earlier values: the sheet delay is 29 again, as in SetUpChip, and the
// line-buffer pools have Tavik's version.
void SetUpPelmar(HwConfig* ipu) {
  SetUpLargePelmar(ipu);
  ipu->compiler_config.imx_api_translator_config = TranslatorConfig::PELMAR;
  ipu->stencil_processor_config.sheet_generator_config.sheet_request_delay = 29;
  ipu->line_buffer_pool_config.size_kbytes = 256;
  ipu->line_buffer_pool_config.lbp_version = LbpVersion::TAVIK;
  ipu->dma_config.mipi_input_noc_outstanding = 8;
  ipu->dram_config.burst_length_in_bytes = 32;
  ipu->dram_config.requests_in_flight = 40;
  ipu->mipi_config.num_streams_per_mipi_output_interface = 4;
  ipu->mipi_config.mipi_output_first_dma_channel_id = 12;
  // With 4 streams for each interface, both use channels 12 to 15. Without sharing, the second
  // interface would start at channel 16.
  ipu->mipi_config.mipi_output_interfaces_share_dma_channels = true;
}

// With job queues in place of camera links.
void SetUpJobQueueChip(HwConfig* ipu) {
  SetUpMeshChip(ipu);
  ipu->has_jqs = true;
  ipu->stencil_processor_config.sheet_generator_config.lbp_spanning_supported =
      true;
  ipu->line_buffer_pool_config.size_kbytes = 256;
  ipu->dma_config.mipi_input_noc_outstanding = 8;
  ipu->dma_config.lbp_spanning_supported = true;
  ipu->dma_config.aligned_offsets = false;
  ipu->interrupt_controller_config.num_interrupts = 60;
}

// Also sets up the small and the medium Mirlox, which differ only in their id and their counts of
// processors and pools.
void SetUpMirlox(HwConfig* ipu) {
  SetUpJobQueueChip(ipu);
  ipu->dma_config.num_channels = 32;
  ipu->clock_period_ps = 1470;
  ipu->compiler_config.imx_api_translator_config = TranslatorConfig::PELMAR;
  ipu->hardware_version_major = HardwareVersionMajor::MIRLOX_MAJOR;
  ipu->hardware_version_minor = 1;
  ipu->isa_version = IsaVersion::MIRLOX;
  ipu->dram_config.latency_in_cycles = 557;
}

// The four generations that build on this share an instruction set and are told apart by their
// major hardware version.
void SetUpBorvellFamily(HwConfig* ipu) {
  SetUpJobQueueChip(ipu);
  // Holds for Travine, Fendrake and Ostrel. Borvell raises it to 32 again.
  ipu->dma_config.num_channels = 24;
  ipu->compiler_config.imx_api_translator_config = TranslatorConfig::BORVELL;
  ipu->isa_version = IsaVersion::BORVELL;
  SheetGeneratorConfig& sheets =
      ipu->stencil_processor_config.sheet_generator_config;
  sheets.flip_scale_supported = true;
  sheets.padding_supported = true;
  // This is 2^31, one more than an int32_t can hold.
  ipu->memory_base_addr = 0x80000000;
}

void SetUpBorvell(HwConfig* ipu) {
  SetUpBorvellFamily(ipu);
  ipu->dma_config.num_channels = 32;
  ipu->clock_period_ps = 1250;
  ipu->hardware_version_major = HardwareVersionMajor::BORVELL_MAJOR;
  ipu->dram_config.latency_in_cycles = 305;
}

void SetUpTravine(HwConfig* ipu) {
  SetUpBorvellFamily(ipu);
  ipu->clock_period_ps = 1667;
  ipu->hardware_version_major = HardwareVersionMajor::TRAVINE_MAJOR;
  ipu->dram_config.latency_in_cycles = 465;
  // Only Travine departs from the family's number of requests here.
  ipu->dram_config.requests_in_flight = 64;
}

void SetUpFendrake(HwConfig* ipu) {
  SetUpBorvellFamily(ipu);
  ipu->clock_period_ps = 952;
  ipu->hardware_version_major = HardwareVersionMajor::FENDRAKE_MAJOR;
  ipu->dram_config.latency_in_cycles = 401;
}

void SetUpOstrel(HwConfig* ipu) {
  SetUpBorvellFamily(ipu);
  ipu->clock_period_ps = 1176;
  ipu->hardware_version_major = HardwareVersionMajor::OSTREL_MAJOR;
  ipu->dram_config.latency_in_cycles = 696;
}

// The function pointer lets chips of different sizes share one set-up: Ostrel and SmallOstrel have
// the same function but 10 processors and 2.
struct KnownIpu {
  Chip chip;
  const char* name;
  int32_t num_stencil_processors;
  int32_t num_line_buffer_pools;
  void (*set_up)(HwConfig* ipu);
};

// The row X(Tavik, 6, 8, 9, SetUpTavik) becomes {kTavik, "Tavik", 8, 9, SetUpTavik}. The id is
// dropped because the enumerator already has it. The table has to stay below the set-up functions,
// whose names it uses.
constexpr KnownIpu kKnownIpus[] = {
#define KORVANE_CHIP(name, id, stencil_processors, pools, set_up) \
  {k##name, #name, stencil_processors, pools, set_up},
    KORVANE_CHIPS(KORVANE_CHIP)
#undef KORVANE_CHIP
};

}  // namespace

// An id without a row gives its decimal digits: 4 becomes "4". FindChip doesn't read such a number
// back.
std::string NameOfChip(Chip chip) {
  for (const KnownIpu& known : kKnownIpus) {
    if (known.chip == chip) return known.name;
  }
  return std::to_string(chip);
}

// The whole name has to match, letter case included: "Tavik" is found, "tavik" isn't.
std::optional<Chip> FindChip(std::string_view name) {
  for (const KnownIpu& known : kKnownIpus) {
    if (known.name == name) return known.chip;
  }
  return std::nullopt;
}

std::optional<HwConfig> HardwareConfigForHardwareId(int32_t hardware_id) {
  for (const KnownIpu& known : kKnownIpus) {
    // Ids have gaps and aren't positions in the table: 8 belongs to the fifth row. Hence the
    // search.
    if (known.chip != hardware_id) continue;
    // Made anew for each call, so a caller can change its copy without an effect on later ones.
    HwConfig ipu;
    ipu.hardware_id = hardware_id;
    ipu.num_stencil_processors = known.num_stencil_processors;
    ipu.num_line_buffer_pools = known.num_line_buffer_pools;
    ipu.stencil_processor_config.type = "managed_adapter";
    ipu.line_buffer_pool_config.type = "streaming_fullwidth_adapter";
    ipu.line_buffer_pool_config.max_num_line_buffers = 8;
    ipu.dram_config.type = "host";
    // Comes after the common values, so that a generation can replace them.
    known.set_up(&ipu);
    return ipu;
  }
  return std::nullopt;
}

}  // namespace korvane
