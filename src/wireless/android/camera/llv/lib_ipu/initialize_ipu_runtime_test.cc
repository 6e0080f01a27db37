/*
 * Takes initialization through a failed preload, a retry and a call with a changed flag, all on
 * fake hardware, and then checks what the three calls left behind.
 */
#include "wireless/android/camera/llv/lib_ipu/initialize_ipu_runtime.h"

#include <cstdlib>

#include "base/flags.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "ipu_runtime/fake_hardware.h"
#include "ipu_runtime/ipu_hardware.h"

namespace wireless_android_camera {
namespace llv {
namespace {

using testing::ElementsAre;

using InitializeIpuRuntimeTest = ipu_runtime::FakeHardwareTest;

// The only test: the process stays initialized.
TEST_F(InitializeIpuRuntimeTest, SucceedsOncePerProcess) {
  SetFlagFromText("simulator_options", "speed:2", kSetFlag);
  setenv("HL_IPU_SAVE_LOAD_PRECOMPILED_GRAPH", "save", 1);
  // Fails one preload, so the first call returns false and the second tries again. The third finds
  // the graphs loaded, which makes the count below 2.
  fake_.Fail("ImxPreloadCompiledGraphsFromPipelineIrs", IMX_FAILURE);
  EXPECT_FALSE(InitializeIpuRuntime());
  EXPECT_TRUE(InitializeIpuRuntime());
  EXPECT_TRUE(ipu_runtime::IpuHardware::GetInstance().IsAsync());
  SetFlagFromText("use_async_ipu_runtime", "false", kSetFlag);
  setenv("HL_IPU_SAVE_LOAD_PRECOMPILED_GRAPH", "save", 1);
  EXPECT_TRUE(InitializeIpuRuntime());

  EXPECT_EQ(fake_.Count("ImxPreloadCompiledGraphsFromPipelineIrs"), 2);
  // A single --speed=2 shows that repeated calls did not add the options again.
  EXPECT_THAT(fake_.device_options, ElementsAre("dummy_binary", "--speed=2"));
  EXPECT_FALSE(ipu_runtime::IpuHardware::GetInstance().IsAsync());
  EXPECT_STREQ(std::getenv("HL_IPU_SAVE_LOAD_PRECOMPILED_GRAPH"), "load");
}

}  // namespace
}  // namespace llv
}  // namespace wireless_android_camera
