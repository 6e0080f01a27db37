/*
 * Checks the numbers that BuildIpuDescription derives from a hardware configuration. The tests
 * start from a known chip or from the defaults, change a field or two where needed, and compare
 * single values of the result. Configurations that have to work go through Describe, which reports
 * a bad status. The impossible ones call the builder themselves, because they are after its error
 * code.
 */
#include "korvane/compiler/hardware_setup/ipu_description_builder.h"

#include <functional>
#include <limits>
#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/hardware_setup/known_ipus.h"
#include "korvane/compiler/representation/isa_enums.h"

namespace korvane {
namespace {

using common::hardware::HwConfig;
using common::hardware::InterruptDescription;
using common::hardware::IpuDescription;
using common::hardware::MipiInterfaceDescription;
using common::hardware::WideMeshNocDescription;

// EXPECT_TRUE doesn't end a test, so a refused configuration comes back as an empty description
// rather than as a read of a StatusOr without a value.
IpuDescription Describe(const HwConfig& config) {
  const util::StatusOr<IpuDescription> ipu = BuildIpuDescription(config);
  EXPECT_TRUE(ipu.ok()) << ipu.status();
  return ipu.ok() ? *ipu : IpuDescription();
}

// The numbers follow each other without gaps: the 8 processors take 16 to 23, two single units
// take 24 and 25, 3 times 4 input streams take 26 to 37, and 2 times 4 output streams take 38 to
// 45. That makes a count of 46.
TEST(IpuDescriptionBuilderTest, NumbersInterruptsByUnit) {
  const InterruptDescription interrupts =
      Describe(*HardwareConfigForHardwareId(kPelmar)).interrupt_desc;
  EXPECT_EQ(interrupts.stp_interrupt_base, 16);
  EXPECT_EQ(interrupts.bif_interrupt, 24);
  EXPECT_EQ(interrupts.mmu_interrupt, 25);
  EXPECT_EQ(interrupts.mipi_input_interrupt_base, 26);
  EXPECT_EQ(interrupts.mipi_output_interrupt_base, 38);
  EXPECT_EQ(interrupts.num_interrupts, 46);
}

// Travine has no camera links. Its count ends soon after the bus interface, and 0 is the base of
// streams that don't exist.
TEST(IpuDescriptionBuilderTest, InterruptsOfMissingStreamsStayZero) {
  const InterruptDescription interrupts =
      Describe(*HardwareConfigForHardwareId(kTravine)).interrupt_desc;
  EXPECT_EQ(interrupts.bif_interrupt, 32);
  EXPECT_EQ(interrupts.num_interrupts, 34);
  EXPECT_EQ(interrupts.mipi_input_interrupt_base, 0);
  EXPECT_EQ(interrupts.mipi_output_interrupt_base, 0);
}

TEST(IpuDescriptionBuilderTest, StreamsHaveDmaChannelsUnlessShared) {
  const auto tavik = Describe(*HardwareConfigForHardwareId(kTavik)).mipi_desc;
  ASSERT_EQ(tavik.input_interfaces.size(), 3);
  // Two interfaces with 4 streams each come before this one.
  EXPECT_EQ(tavik.input_interfaces[2].first_stream_id, 8);
  EXPECT_EQ(tavik.input_interfaces[2].first_dma_channel_id, 8);
  ASSERT_EQ(tavik.output_interfaces.size(), 2);
  EXPECT_EQ(tavik.output_interfaces[1].first_dma_channel_id, 15);

  const auto pelmar = Describe(*HardwareConfigForHardwareId(kPelmar)).mipi_desc;
  ASSERT_EQ(pelmar.output_interfaces.size(), 2);
  EXPECT_EQ(pelmar.output_interfaces[1].first_stream_id, 4);
  // Both interfaces start at channel 12 because they share their channels, although their streams
  // are numbered on from 0 to 4.
  EXPECT_EQ(pelmar.output_interfaces[1].first_dma_channel_id, 12);
}

TEST(IpuDescriptionBuilderTest, OnlyOneNameMakesAMesh) {
  // Letter case and a trailing blank matter. Other names still give a network with as many nodes,
  // only of another class.
  for (const char* type : {"wide_mesh", "ring", "Wide_mesh", "wide_mesh "}) {
    HwConfig config = *HardwareConfigForHardwareId(kMirlox);
    config.noc_config.type = type;
    const IpuDescription ipu = Describe(config);
    EXPECT_EQ(ipu.noc_desc->num_noc_nodes(), 16);
    EXPECT_EQ(
        dynamic_cast<WideMeshNocDescription*>(ipu.noc_desc.get()) != nullptr,
        std::string(type) == "wide_mesh")
        << type;
  }
}

TEST(IpuDescriptionBuilderTest, SplitsPrivateMemoryIntoSpillsAndSheets) {
  HwConfig config;
  config.stencil_processor_config.private_memory_entries = 100;
  config.stencil_processor_config.private_memory_halo_entries = 30;
  config.stencil_processor_config.request_throttle_window = 2.9f;
  const auto stp = Describe(config).stp_desc;
  // The 100 entries less the 30 of the halo.
  EXPECT_EQ(stp.number_of_register[OPERAND_REGISTER_Spill], 70);
  EXPECT_EQ(stp.number_of_register[OPERAND_REGISTER_Sheet], 30);
  EXPECT_EQ(stp.number_of_register[OPERAND_REGISTER_Predicate], 10);
  // The fraction is cut off, not rounded.
  EXPECT_EQ(stp.request_throttle_window, 2);
}

// The change is applied to Tavik's configuration, which can be described as it is, so a refusal
// comes from the change alone.
struct ImpossibleCase {
  const char* name;
  std::function<void(HwConfig*)> change;
};

class ImpossibleConfigTest : public testing::TestWithParam<ImpossibleCase> {};

TEST_P(ImpossibleConfigTest, IsRefused) {
  HwConfig config = *HardwareConfigForHardwareId(kTavik);
  GetParam().change(&config);
  EXPECT_EQ(BuildIpuDescription(config).status().error_code(),
            util::error::INVALID_ARGUMENT);
}

// Adding 1 to this already overflows 32 bits, so a limit that is compared only after such a sum
// could miss it.
constexpr int32_t kHuge = std::numeric_limits<int32_t>::max();

INSTANTIATE_TEST_SUITE_P(
    IpuDescriptionBuilder, ImpossibleConfigTest,
    testing::Values(
        ImpossibleCase{"NoProcessors",
                       [](auto* c) { c->num_stencil_processors = 0; }},
        ImpossibleCase{"HugeNumberOfPools",
                       [](auto* c) { c->num_line_buffer_pools = kHuge; }},
        ImpossibleCase{"StreamsWithoutDmaChannel",
                       [](auto* c) { c->dma_config.num_channels = 15; }},
        ImpossibleCase{"HugeNumberOfStreams",
                       [](auto* c) {
                         // Tavik has 2 output interfaces, and twice this number doesn't fit an
                         // int32_t.
                         c->mipi_config.num_streams_per_mipi_output_interface =
                             kHuge;
                       }},
        ImpossibleCase{
            "ManyInterfacesThatShareChannels",
            [](auto* c) {
              // Interfaces that share channels start at the same one, so their number needn't
              // exhaust the channels, while their streams still add up.
              c->mipi_config.num_mipi_output_interfaces = 40;
              c->mipi_config.mipi_output_interfaces_share_dma_channels = true;
            }},
        ImpossibleCase{
            "NoLanes",
            [](auto* c) { c->stencil_processor_config.group_width = 0; }}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane
