/*
 * Checks that InterruptDescription maps ids to units and back, on small layouts with four DMA
 * channels, two stencil processors and MIPI streams in one direction or both.
 */
#include "korvane/interfaces/hardware/interrupt_description.h"

#include <sstream>

#include "gtest/gtest.h"

namespace common::hardware {
namespace {

// 4 DMA channels, 2 stencil processors, 2 MIPI input streams.
constexpr InterruptDescription kInputOnly = {10, 0, 4, 6, 7, 8, 0};

TEST(InterruptDescriptionTest, EveryIdHasItsUnit) {
  std::ostringstream text;
  for (int32_t id = 0; id < 10; ++id) {
    text << kInputOnly.GetInterruptType(id) << " ";
  }
  EXPECT_EQ(text.str(),
            "dma_channel_interrupt dma_channel_interrupt dma_channel_interrupt "
            "dma_channel_interrupt stp_interrupt stp_interrupt bif_interrupt "
            "mmu_interrupt mipi_input_interrupt mipi_input_interrupt ");
  // The values follow the order in which the fields are declared. Here the input base is 0, so id
  // 8 must not count as an input although it is above that base.
  constexpr InterruptDescription kOutputOnly = {10, 0, 4, 6, 7, 0, 8};
  EXPECT_EQ(kOutputOnly.GetInterruptType(8),
            IpuInterruptType::MIPI_OUTPUT_INTERRUPT);
}

TEST(InterruptDescriptionTest, FindsTheUnitOfAnInterruptAgain) {
  constexpr InterruptDescription kBoth = {12, 0, 4, 6, 7, 8, 10};
  // Processors have ids 4 and 5, inputs 8 and 9, outputs 10 and 11, so both ends of each range are
  // tried.
  for (int32_t i = 0; i < 2; ++i) {
    EXPECT_EQ(kBoth.GetStpIdForInterrupt(kBoth.GetInterruptForStp(i + 1)),
              i + 1);
    EXPECT_EQ(kBoth.GetMipiInputStreamForInterrupt(
                  kBoth.GetInterruptForMipiInputStream(i)),
              i);
    EXPECT_EQ(kBoth.GetMipiOutputStreamForInterrupt(
                  kBoth.GetInterruptForMipiOutputStream(i)),
              i);
  }
}

TEST(InterruptDescriptionDeathTest, RefusesInterruptsOfOtherUnits) {
  // Id 3 is the last DMA channel, right below the first processor. The text needs CHECK_EQ to
  // print the expected type first.
  EXPECT_DEATH(kInputOnly.GetStpIdForInterrupt(3),
               "stp_interrupt vs. dma_channel_interrupt");
  // Ids run from 0 to 9, so 10 is the first one outside.
  EXPECT_DEATH(kInputOnly.GetInterruptType(10),
               "interrupt_id < num_interrupts");
}

}  // namespace
}  // namespace common::hardware
