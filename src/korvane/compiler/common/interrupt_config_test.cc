/*
 * Checks both sets against one small processor layout: which ids the units map to, what masks and
 * lists hold after adding, removing and clearing, and what is refused. Misuse by the calling code
 * is expected to end the program, whereas an unknown id that is reported as fired merely gives
 * false. The expected masks are spelled out bit by bit, so they depend on the numbers in
 * kInterrupts.
 */
#include "korvane/compiler/common/interrupt_config.h"

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace imx_hal {
namespace {

using common::hardware::InterruptDescription;
using testing::ElementsAre;
using testing::Field;

// 24 DMA channels, 8 stencil processors, 2 MIPI streams each way.
constexpr InterruptDescription kInterrupts = {38, 0, 24, 32, 33, 34, 36};

TEST(WaitInterruptsTest, FindsTheInterruptsOfUnits) {
  WaitInterrupts wait(kInterrupts);
  wait.AddWaitInterrupt(3, /*required=*/true, /*priority=*/false);
  // Stencil processors count from 1 and streams from 0. Processor 8 is interrupt 24 + 8 - 1 = 31,
  // input stream 1 is 34 + 1 = 35 and output stream 0 is 36.
  wait.AddWaitStpInterrupt(8, /*required=*/false);
  wait.AddWaitMipiInputInterrupt(1);
  wait.AddWaitMipiOutputInterrupt(0);
  EXPECT_EQ(wait.interrupts_mask(),
            1ull << 3 | 1ull << 31 | 1ull << 35 | 1ull << 36);
  // Bit 31 is missing, as processor 8 was added as not required.
  EXPECT_EQ(wait.required_mask(), 1ull << 3 | 1ull << 35 | 1ull << 36);
  EXPECT_THAT(wait.entries(),
              ElementsAre(Field(&WaitInterrupts::Entry::priority, false),
                          Field(&WaitInterrupts::Entry::priority, true),
                          Field(&WaitInterrupts::Entry::priority, true),
                          Field(&WaitInterrupts::Entry::priority, false)));
}

TEST(WaitInterruptsDeathTest, RefusesRepeatedAndLateInterrupts) {
  WaitInterrupts wait(kInterrupts);
  wait.AddWaitInterrupt(3, true, false);
  EXPECT_DEATH(wait.AddWaitInterrupt(3, true, false),
               "called for already added interrupt id: 3");
  // A death test runs its statement in a child process, so this object still holds just id 3 here.
  wait.set_initialized();
  EXPECT_DEATH(wait.AddWaitInterrupt(4, true, false), "!initialized_");
}

TEST(TriggeredInterruptsTest, RemembersRemovedOnesUntilCleared) {
  TriggeredInterrupts fired(kInterrupts);
  EXPECT_TRUE(fired.HasAllInterrupts(0));
  ASSERT_TRUE(fired.AddTriggeredInterrupt(3, 100, 0, 0));
  ASSERT_TRUE(fired.AddTriggeredInterrupt(5, 200, 0, 0));
  EXPECT_TRUE(fired.HasAllInterrupts(1 << 3 | 1 << 5));
  fired.RemoveTriggeredInterrupt(3);
  EXPECT_FALSE(fired.HasInterrupt(3));
  EXPECT_TRUE(fired.HasInterrupt(5));
  EXPECT_EQ(fired.interrupts().size(), 1);
  EXPECT_EQ(fired.current_interrupts().size(), 2);
  fired.Clear();
  EXPECT_EQ(fired.interrupts_mask(), 0);
  EXPECT_TRUE(fired.current_interrupts().empty());
}

TEST(TriggeredInterruptsTest, RefusesInterruptsThatDoNotExist) {
  TriggeredInterrupts fired(kInterrupts);
  // 38 is the first id past the end, as ids run from 0 to 37.
  for (const int32_t id : {-1, 38, 64, 1 << 30}) {
    EXPECT_FALSE(fired.AddTriggeredInterrupt(id, 0, 0, 0)) << id;
  }
  EXPECT_TRUE(fired.interrupts().empty());
}

TEST(TriggeredInterruptsTest, LogsProcessorsLastAndByTheirIds) {
  TriggeredInterrupts fired(kInterrupts);
  // Added first, yet expected last in the log.
  ASSERT_TRUE(fired.AddTriggeredInterrupt(24, 100, -5, 7));
  ASSERT_TRUE(fired.AddTriggeredInterrupt(3, 200, 0, 0));
  const base::LogCapture log;
  fired.LogTriggeredInterrupts();
  EXPECT_THAT(
      log.Infos(),
      ElementsAre("Interrupt Id: 3 Timestamp (ns): 200 Error: 0 Payload: 0",
                  "STP Id: 1 (Interrupt Id: 24) Timestamp (ns): 100 Error: -5 "
                  "Payload: 7"));
}

TEST(TriggeredInterruptsDeathTest, RemovesOnlyWhatHasFired) {
  TriggeredInterrupts fired(kInterrupts);
  EXPECT_DEATH(fired.RemoveTriggeredInterrupt(3), "HasInterrupt");
}

}  // namespace
}  // namespace imx_hal
