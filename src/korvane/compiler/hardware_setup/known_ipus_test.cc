/*
 * Guards the table of known chips against slips. GetKnownIpus collects the configurations by
 * trying ids, and Sum adds up one number over them, so that a single expected total covers a whole
 * column. One more test builds a description of each chip, and the last pins the values in which
 * the large Pelmar differs from the chip derived from it.
 */
#include "korvane/compiler/hardware_setup/known_ipus.h"

#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/hardware_setup/ipu_description_builder.h"

namespace korvane {
namespace {

using common::hardware::HwConfig;
using common::hardware::IpuDescription;
using common::hardware::LbpVersion;
using common::hardware::TranslatorConfig;

std::vector<HwConfig> GetKnownIpus() {
  std::vector<HwConfig> ipus;
  // Tries ids on both sides of the known ones, 3 to 24, so that a new row nearby shows up in
  // OnlyTheseExist. A chip with an id above 30 needs a wider range.
  for (int32_t id = -1; id <= 30; ++id) {
    const auto ipu = HardwareConfigForHardwareId(id);
    if (ipu.has_value()) ipus.push_back(*ipu);
  }
  return ipus;
}

template <typename GetNumber>
int32_t Sum(GetNumber get_number) {
  int32_t sum = 0;
  for (const HwConfig& ipu : GetKnownIpus()) sum += get_number(ipu);
  return sum;
}

TEST(KnownIpusTest, OnlyTheseExist) {
  std::vector<int32_t> ids;
  for (const HwConfig& ipu : GetKnownIpus()) ids.push_back(ipu.hardware_id);
  EXPECT_THAT(ids, testing::ElementsAre(3, 5, 6, 7, 8, 9, 11, 13, 14, 15, 16,
                                        18, 19, 20, 21, 22, 23, 24));
}

// A number that moves to another column or row of the data sheets shows here.
TEST(KnownIpusTest, AddUpToTheDataSheets) {
  EXPECT_EQ(Sum([](const HwConfig& c) { return c.num_stencil_processors; }),
            112);
  EXPECT_EQ(Sum([](const HwConfig& c) { return c.num_line_buffer_pools; }),
            132);
  // The prototypes have 2 each, which makes 6; three Mirlox and two Borvell chips have 32, which
  // makes 160.
  EXPECT_EQ(Sum([](const HwConfig& c) { return c.dma_config.num_channels; }),
            374);
  EXPECT_EQ(Sum([](const HwConfig& c) { return c.clock_period_ps; }), 52524);
  // Fourteen chips with 29 make 406, and the large Pelmar adds 5. The prototypes add nothing.
  EXPECT_EQ(Sum([](const HwConfig& c) {
              return c.stencil_processor_config.sheet_generator_config
                  .sheet_request_delay;
            }),
            411);
  EXPECT_EQ(Sum([](const HwConfig& c) {
              return c.line_buffer_pool_config.size_kbytes;
            }),
            4608);
  EXPECT_EQ(
      Sum([](const HwConfig& c) { return c.dram_config.latency_in_cycles; }),
      6135);
  EXPECT_EQ(
      Sum([](const HwConfig& c) { return c.dram_config.requests_in_flight; }),
      1764);
}

TEST(KnownIpusTest, AllCanBeDescribed) {
  EXPECT_EQ(Sum([](const HwConfig& c) {
              const util::StatusOr<IpuDescription> ipu = BuildIpuDescription(c);
              EXPECT_TRUE(ipu.ok()) << c.hardware_id << ": " << ipu.status();
              // A chip that can't be described adds 0, so the total fails as well, while the
              // message above names the chip.
              return ipu.ok() ? ipu->interrupt_desc.num_interrupts : 0;
            }),
            586);
}

TEST(KnownIpusTest, LargePelmarGoesItsOwnWay) {
  const HwConfig ipu = *HardwareConfigForHardwareId(kLargePelmar);
  EXPECT_EQ(ipu.compiler_config.imx_api_translator_config,
            TranslatorConfig::TAVIK);
  EXPECT_EQ(
      ipu.stencil_processor_config.sheet_generator_config.sheet_request_delay,
      5);
  // No set-up function on the way to this chip sets these two, so they show the defaults.
  EXPECT_EQ(ipu.line_buffer_pool_config.size_kbytes, 128);
  EXPECT_EQ(ipu.line_buffer_pool_config.lbp_version, LbpVersion::MIRLOX);
}

}  // namespace
}  // namespace korvane
