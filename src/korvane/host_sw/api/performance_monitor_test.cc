/*
 * Runs the monitor on a simulated image processor and compares its results and errors with what
 * the configs ask for. The fixture sets up the chip, a HAL and the monitor; Read passes configs
 * through a file, RunPrograms gives the counters something to count, and Write reads the results
 * back from a file. ConfigTest then takes a table of configs through ReadConfigs and Start alone,
 * without running programs.
 */
#include "korvane/host_sw/api/performance_monitor.h"

#include <cerrno>
#include <fstream>
#include <memory>
#include <string>

#include "base/check.h"
#include "base/log.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "google/protobuf/text_format.h"
#include "gtest/gtest.h"
#include "korvane/base/temp_folder.h"
#include "korvane/host_sw/hal/ipu_hardware_setup.h"
#include "korvane/simulator/simulated_ipu.h"
#include "korvane/simulator/simulated_ipu_driver.h"

namespace imx_internal {
namespace {

using testing::Contains;
using testing::EndsWith;

// Uses stencil processors 1 and 2 and only line buffer pool 0, so that a config for pool 1 applies
// to nothing.
const MonitoredJob kJob = {"graph", {{1, "blur"}, {2, "add"}}, {0}};

class PerformanceMonitorTest : public testing::Test {
 protected:
  PerformanceMonitorTest()
      : setup_(imx_hal::CreateHardwareSetup("")), hal_(setup_->CreateHal()) {
    CHECK_EQ(hal_->Initialize(), 0);
    CHECK_EQ(hal_->AllocateBulkResources(0x1fe, 0x1ff, 0xffff, 0xffffff, 0), 0);
    monitor_ = std::make_unique<PerformanceMonitor>(&setup_->ipu_description(),
                                                    hal_.get());
  }

  ImxError Read(const std::string& configs) {
    const std::string path = folder_.PathOf("configs");
    // The stream is a temporary that closes the file at the end of this statement, before
    // ReadConfigs opens it.
    std::ofstream(path) << configs;
    return monitor_->ReadConfigs(path);
  }

  void RunPrograms() {
    for (const auto& [stp_id, program] : kJob.programs) {
      EXPECT_EQ(hal_->StartProcessor(stp_id), 0);
    }
    // Waits until all is done, or Stop could come before the programs have been counted.
    EXPECT_TRUE(hal_->WaitForAllProcessorsIdle());
  }

  proto::PerformanceMonitorConfigs Write() {
    const std::string path = folder_.PathOf("results");
    EXPECT_EQ(monitor_->WriteResults(path), IMX_SUCCESS);
    proto::PerformanceMonitorConfigs results;
    EXPECT_TRUE(google::protobuf::TextFormat::ParseFromString(
        base::ReadFile(path), &results));
    return results;
  }

  // Members are built in this order and destroyed in reverse. The simulated chip and its driver
  // must be there before setup_ opens anything, and monitor_ must go before hal_, because its
  // destructor releases blocks through it.
  const base::TempFolder folder_;
  korvane::SimulatedIpu ipu_{korvane::kTavik};
  const korvane::SimulatedIpuDriver driver_{&ipu_, "/dev/korvane"};
  const std::unique_ptr<imx_hal::HardwareSetup> setup_;
  const std::unique_ptr<imx_hal::HalInterface> hal_;
  std::unique_ptr<PerformanceMonitor> monitor_;
};

TEST_F(PerformanceMonitorTest, CountsInStripesAndJobs) {
  // The core's first counter is the one that sorts first, not the first here.
  ASSERT_EQ(Read(R"(
    performance_monitor_config {
      block: PERFORMANCE_MONITOR_STP mode: PERFORMANCE_MONITOR_INCREMENT
      core_mask: 2 label: "adds" }
    performance_monitor_config { block: PERFORMANCE_MONITOR_STP })"),
            IMX_SUCCESS);
  // This Start gets no Stop, so its readings are dropped by the next one and leave no value in the
  // results. Its job number, 0, is used again.
  ASSERT_EQ(monitor_->Start(kJob, 0), IMX_SUCCESS);
  monitor_->EndJob(/*has_succeeded=*/false);  // It does not count.
  // The programs run 3 - stripe times, which gives counts of 3, 2 and 3. The job ends after stripe
  // 1, so the last stripe belongs to job 1.
  for (const int32_t stripe : {0, 1, 0}) {
    ASSERT_EQ(monitor_->Start(kJob, stripe), IMX_SUCCESS);
    for (int i = 0; i < 3 - stripe; ++i) RunPrograms();
    ASSERT_EQ(monitor_->Stop(), IMX_SUCCESS);
    if (stripe == 1) monitor_->EndJob(/*has_succeeded=*/true);
    RunPrograms();  // Not counted.
  }
  EXPECT_EQ(Write().ShortDebugString(),
            "performance_monitor_config { block: PERFORMANCE_MONITOR_STP "
            "core_mask: 2 mode: PERFORMANCE_MONITOR_INCREMENT label: \"adds\" "
            "value { core_id: 2 count: 3 job_id: 0 stripe_id: 0 } "
            "value { core_id: 2 count: 2 job_id: 0 stripe_id: 1 } "
            "value { core_id: 2 count: 3 job_id: 1 stripe_id: 0 } } "
            "performance_monitor_config { block: PERFORMANCE_MONITOR_STP "
            "value { core_id: 1 count: 0 job_id: 0 stripe_id: 0 } "
            "value { core_id: 2 count: 0 job_id: 0 stripe_id: 0 } "
            "value { core_id: 1 count: 0 job_id: 0 stripe_id: 1 } "
            "value { core_id: 2 count: 0 job_id: 0 stripe_id: 1 } "
            "value { core_id: 1 count: 0 job_id: 1 stripe_id: 0 } "
            "value { core_id: 2 count: 0 job_id: 1 stripe_id: 0 } }");
  // Asks the hardware itself. On core 2 the settings of the second config sort first because of
  // their lower mode, so "adds" has counter 1. It still holds 3, although programs ran after the
  // last Stop.
  imx_hal::PerformanceMonitorValue value;
  EXPECT_EQ(hal_->PerformanceMonitorValueRead(imx_hal::PERFORMANCE_MONITOR_STP,
                                              2, 1, &value),
            0);
  EXPECT_EQ(value.count, 3);
}

TEST_F(PerformanceMonitorTest, LeavesCountersToOthersWhenAJobEnds) {
  ASSERT_EQ(Read("performance_monitor_config { block: 2 }"), IMX_SUCCESS);
  // A second HAL on the same chip stands for another user of its counters.
  const auto other = setup_->CreateHal();
  // The second round shows that the monitor can get the block again once the other has released
  // it.
  for (int i = 0; i < 2; ++i) {
    ASSERT_EQ(monitor_->Start(kJob, 0), IMX_SUCCESS);
    EXPECT_NE(
        other->PerformanceMonitorAllocate(imx_hal::PERFORMANCE_MONITOR_DMA), 0);
    ASSERT_EQ(monitor_->Stop(), IMX_SUCCESS);
    monitor_->EndJob(/*has_succeeded=*/true);
    EXPECT_EQ(
        other->PerformanceMonitorAllocate(imx_hal::PERFORMANCE_MONITOR_DMA), 0);
    EXPECT_EQ(
        other->PerformanceMonitorRelease(imx_hal::PERFORMANCE_MONITOR_DMA), 0);
  }
}

TEST_F(PerformanceMonitorTest, DoesWithoutTheCountersOfOthers) {
  ASSERT_EQ(Read("performance_monitor_config { block: 2 }"), IMX_SUCCESS);
  const auto other = setup_->CreateHal();
  ASSERT_EQ(other->PerformanceMonitorAllocate(imx_hal::PERFORMANCE_MONITOR_DMA),
            0);
  const base::LogCapture log;
  EXPECT_EQ(monitor_->Start(kJob, 0), IMX_SUCCESS);
  // The message ends with the number of the block and the driver's error, which shows that errno
  // was kept until it was logged.
  EXPECT_THAT(log.Errors(),
              Contains(EndsWith("(2)==" + base::StrError(EBUSY))));
  EXPECT_EQ(monitor_->Stop(), IMX_SUCCESS);
  // Writing succeeds as well; the config is there, only without values.
  EXPECT_TRUE(Write().performance_monitor_config(0).value().empty());
}

TEST_F(PerformanceMonitorTest, DoesNothingByDefault) {
  EXPECT_EQ(monitor_->ReadConfigs(""), IMX_SUCCESS);
  EXPECT_EQ(monitor_->Start(kJob, 0), IMX_SUCCESS);
  EXPECT_EQ(monitor_->Stop(), IMX_SUCCESS);
  // Succeeds although nothing can be created there: without configs, WriteResults returns before
  // it opens the path.
  EXPECT_EQ(monitor_->WriteResults("/no/such/folder"), IMX_SUCCESS);
}

TEST_F(PerformanceMonitorTest, FailsWithoutItsFiles) {
  EXPECT_EQ(monitor_->ReadConfigs("/no/such/file"), IMX_FAILURE);
  // There must be at least one config, or WriteResults would return early and never try the path.
  ASSERT_EQ(Read("performance_monitor_config { block: 4 }"), IMX_SUCCESS);
  EXPECT_EQ(monitor_->WriteResults("/no/such/file"), IMX_FAILURE);
}

// start_error has no meaning if read_error is a failure, since the test ends before Start then.
struct ConfigCase {
  const char* name;
  const char* configs;
  ImxError read_error;
  ImxError start_error = IMX_SUCCESS;
};

class ConfigTest : public PerformanceMonitorTest,
                   public testing::WithParamInterface<ConfigCase> {};

TEST_P(ConfigTest, IsTakenIfTheHardwareCanDoIt) {
  ASSERT_EQ(Read(GetParam().configs), GetParam().read_error);
  if (GetParam().read_error != IMX_SUCCESS) return;
  EXPECT_EQ(monitor_->Start(kJob, 0), GetParam().start_error);
}

// Block 7 already fails in the parser; other bad values get as far as Start. Channel 16 is one too
// many for this chip, and a mask may only be 0 to 15. A threshold of 256 is too high, but a
// core_mask of 0 picks no core that would mind. Settings that differ only in their threshold need
// a counter each: four fit a DMA block, three don't fit a pool. Two would, but not with different
// read pointers, unless they are for pool 1, which kJob doesn't use.
INSTANTIATE_TEST_SUITE_P(
    PerformanceMonitor, ConfigTest,
    testing::Values(
        ConfigCase{"NoSuchBlock", "performance_monitor_config { block: 7 }",
                   IMX_FAILURE},
        ConfigCase{
            "NoSuchChannel",
            "performance_monitor_config { block: PERFORMANCE_MONITOR_DMA "
            "channel_id_1: 16 }",
            IMX_SUCCESS, IMX_FAILURE},
        ConfigCase{
            "WideMask",
            "performance_monitor_config { block: PERFORMANCE_MONITOR_BIF "
            "inc { mask: -1 } }",
            IMX_SUCCESS, IMX_FAILURE},
        ConfigCase{"WrongButForNobody",
                   "performance_monitor_config { block: 2 threshold: 256 "
                   "core_mask: 0 }",
                   IMX_SUCCESS, IMX_SUCCESS},
        ConfigCase{"FourTransferCounters",
                   "performance_monitor_config { block: 2 threshold: 1 }"
                   "performance_monitor_config { block: 2 threshold: 2 }"
                   "performance_monitor_config { block: 2 threshold: 3 }"
                   "performance_monitor_config { block: 2 threshold: 4 }",
                   IMX_SUCCESS, IMX_SUCCESS},
        ConfigCase{"ThreeOfAPool",
                   "performance_monitor_config { block: 3 threshold: 1 }"
                   "performance_monitor_config { block: 3 threshold: 2 }"
                   "performance_monitor_config { block: 3 threshold: 3 }",
                   IMX_SUCCESS, IMX_FAILURE},
        ConfigCase{"TwoOfAPoolThatWatchDifferentThings",
                   "performance_monitor_config { block: 3 rd_pointer: 1 }"
                   "performance_monitor_config { block: 3 rd_pointer: 2 }",
                   IMX_SUCCESS, IMX_FAILURE},
        ConfigCase{"TwoOfAnUnusedPoolThatWatchDifferentThings",
                   "performance_monitor_config { block: 3 core_mask: 2 }"
                   "performance_monitor_config { block: 3 core_mask: 2 "
                   "rd_pointer: 2 }",
                   IMX_SUCCESS, IMX_SUCCESS}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace imx_internal
