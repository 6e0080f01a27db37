/*
 * Sets one platform after another and checks the job and device timeouts that follow from it.
 */
#include "korvane/host_sw/api/execution_platform.h"

#include "gtest/gtest.h"

namespace imx_internal {
namespace {

using common::hardware::ExecutionPlatform;

TEST(ExecutionPlatformTest, DecidesHowLongToWait) {
  struct Case {
    ExecutionPlatform platform;
    int job_s, device_s;
  };
  // The platform stays set between cases, so UNKNOWN behind FPGA shows that it replaces the old
  // value and doesn't keep its 100 seconds.
  for (const Case& c :
       {Case{ExecutionPlatform::EMULATION, 700, 700},
        Case{ExecutionPlatform::FPGA, 100, 100},
        Case{ExecutionPlatform::UNKNOWN, 1, 2},
        Case{ExecutionPlatform::DIRECT_LINKED_SIMULATOR, 700, 700},
        Case{static_cast<ExecutionPlatform>(5), 1, 2}}) {
    SCOPED_TRACE(static_cast<int>(c.platform));
    SetExecutionPlatform(c.platform);
    EXPECT_EQ(GetJobTimeout(), absl::Seconds(c.job_s));
    EXPECT_EQ(GetDeviceTimeout(), absl::Seconds(c.device_s));
  }
}

}  // namespace
}  // namespace imx_internal
