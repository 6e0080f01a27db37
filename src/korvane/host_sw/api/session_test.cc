/*
 * Opens the session of a process against simulated hardware and checks when that succeeds, when it
 * can be tried again and whether command queues are used. A session stays for the life of its
 * process, so the tests that open one run in a new process. Options and simulated hardware must be
 * in place before the call that succeeds.
 */
#include "korvane/host_sw/api/session.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/base/new_process.h"
#include "korvane/host_sw/api/imx_flags.h"
#include "korvane/host_sw/command/transport/simulated_mirlox_chip.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_ipu_driver.h"

namespace imx_internal {
namespace {

using korvane::SimulatedIpu;
using korvane::SimulatedIpuDriver;

void SetCommandQueues(const char* value) {
  const std::string option = std::string("--use_command_queues=") + value;
  const char* const options[] = {"", option.c_str()};
  EXPECT_EQ(ImxSetCommandLineOptions(options, 2), IMX_SUCCESS);
}

// There is one session per process.
TEST(SessionTest, FailsWithoutAnImageProcessorAndCanBeTriedAgain) {
  base::RunInNewProcess([] {
    EXPECT_EQ(ImxOpenSession(""), IMX_FAILURE);
    EXPECT_EQ(ImxOpenSession(""), IMX_FAILURE);
    SimulatedIpu ipu(korvane::kTavik);
    const SimulatedIpuDriver driver(&ipu, "/dev/korvane");
    EXPECT_EQ(ImxOpenSession(nullptr), IMX_SUCCESS);
    EXPECT_FALSE(Session::GetInstance().UsesCommandQueues());
  });
}

TEST(SessionTest, ConnectsToTheChipOnceItAnswers) {
  base::RunInNewProcess([] {
    SetCommandQueues("true");
    SimulatedIpu ipu(korvane::kMirlox);
    {
      // A driver alone takes no commands, so with queues on it is not enough. Its scope ends
      // before the chip is attached to the same processor.
      const SimulatedIpuDriver driver(&ipu, "/dev/korvane");
      EXPECT_EQ(ImxOpenSession(""), IMX_FAILURE);
    }
    const ipu::SimulatedMirloxChip chip(&ipu);
    EXPECT_EQ(ImxOpenSession(""), IMX_SUCCESS);
    EXPECT_TRUE(Session::GetInstance().UsesCommandQueues());
  });
}

TEST(SessionTest, HardwareUsesQueuesUnlessToldOtherwise) {
  base::RunInNewProcess([] {
    SimulatedIpu ipu(korvane::kMirlox);
    SimulatedIpuDriver driver(&ipu, "/dev/korvane");
    driver.SetPlatform(/*is_emulator=*/false, /*is_fpga=*/false);
    EXPECT_EQ(ImxOpenSession(""), IMX_FAILURE);  // Nobody takes commands.
    // A failed attempt makes no session, so the option can still be changed before the next one.
    SetCommandQueues("false");
    EXPECT_EQ(ImxOpenSession(""), IMX_SUCCESS);
    EXPECT_FALSE(Session::GetInstance().UsesCommandQueues());
  });
}

TEST(SessionTest, IsNeverMadeTwice) {
  const auto open_late = [] {
    Session::GetInstance();
    ImxOpenSession("");
  };
  // EXPECT_DEATH runs the statement in a child process, so the session made there does not reach
  // this one.
  EXPECT_DEATH(open_late(), "Session instance has already been created");
}

}  // namespace
}  // namespace imx_internal
