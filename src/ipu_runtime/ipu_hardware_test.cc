/*
 * Drives the process-wide hardware object against a fake host API that counts objects, records
 * calls and fails on request. That object is a singleton, so its session, options and precompiled
 * graphs pass from one test to the next. Hence the session test has to come first, and a test that
 * ruins the device for good runs in a process of its own.
 */
#include "ipu_runtime/ipu_hardware.h"

#include <memory>

#include "absl/synchronization/notification.h"
#include "absl/time/clock.h"
#include "absl/time/time.h"
#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "ipu_runtime/fake_hardware.h"
#include "ipu_runtime/report.h"
#include "korvane/base/new_process.h"

namespace ipu_runtime {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class IpuHardwareTest : public FakeHardwareTest {
 protected:
  bool HasDevice() { return fake_.num_objects["device"] != 0; }
  // Stands for a device failure seen outside a job. The lock is needed because the method expects
  // its caller to hold it.
  void GiveUpDevice() {
    absl::MutexLock lock(&hardware_.pipeline_mutex());
    hardware_.GiveUpDevice(/*can_copy=*/true);
  }

  IpuHardware& hardware_ = IpuHardware::GetInstance();
};

// The first one: a session is never closed.
TEST_F(IpuHardwareTest, ASessionThatFailsIsTriedAgain) {
  add_simulator_option("speed", "2");
  EXPECT_TRUE(hardware_.HasNewOptions());
  fake_.Fail("ImxOpenSession", IMX_FAILURE);
  EXPECT_EQ(hardware_.Acquire(), kFailure);
  EXPECT_EQ(hardware_.Acquire(), 0);
  EXPECT_FALSE(hardware_.HasNewOptions());
  EXPECT_EQ(hardware_.OpenSession(), 0);
  // One call failed and one succeeded. The later OpenSession finds the session open and makes no
  // third call.
  EXPECT_EQ(fake_.Count("ImxOpenSession"), 2);
}

TEST_F(IpuHardwareTest, TheLastCountedUserReleasesTheDevice) {
  ASSERT_EQ(hardware_.Acquire(), 0);
  ASSERT_EQ(hardware_.AcquireCounted(), 0);
  ASSERT_EQ(hardware_.AcquireCounted(), 0);
  EXPECT_EQ(hardware_.ReleaseCounted(), 0);
  EXPECT_TRUE(HasDevice());
  // The count goes from two to zero here, and the device goes although the first, uncounted
  // Acquire was never undone.
  EXPECT_EQ(hardware_.ReleaseCounted(), 0);
  EXPECT_FALSE(HasDevice());
  const base::LogCapture log;
  EXPECT_EQ(hardware_.ReleaseCounted(), kFailure);
  EXPECT_THAT(log.Errors(), ElementsAre(HasSubstr("previously.")));
  EXPECT_EQ(fake_.Count("ImxGetDeviceWithOptions"), 1);
}

TEST_F(IpuHardwareTest, ADeviceWithoutIdentifierIsGivenBack) {
  fake_.Fail("ImxGetDeviceIdentifier", IMX_FAILURE);
  EXPECT_EQ(hardware_.Acquire(), kFailure);
  EXPECT_EQ(fake_.CountObjects(), 0);
  EXPECT_EQ(hardware_.Acquire(), 0);
}

TEST_F(IpuHardwareTest, CamerasDoNotWaitUntilASilentDeviceIsGivenBack) {
  ASSERT_EQ(hardware_.Acquire(), 0);
  GiveUpDevice();
  fake_.may_release = std::make_shared<absl::Notification>();
  // This must fail at once. If it waited for the device to be given back, the Notify below would
  // never be reached.
  EXPECT_EQ(hardware_.Acquire(), kFailure);
  fake_.may_release->Notify();
  // The test can't know when the device is back, so it asks again until a new one comes or a
  // minute is over.
  const absl::Time end = absl::Now() + absl::Minutes(1);
  while (hardware_.Acquire() != 0) ASSERT_LT(absl::Now(), end);
}

// That may take long, and cameras wait for it.
TEST_F(IpuHardwareTest, TriesOnceToGiveAFailedDeviceBack) {
  // Once giving back has failed, nobody in the process gets a device any more, which would break
  // the tests that follow.
  base::RunInNewProcess([this] {
    ASSERT_EQ(hardware_.Acquire(), 0);
    GiveUpDevice();
    fake_.FailAlways("ImxReleaseDevice", IMX_FAILURE);
    EXPECT_EQ(hardware_.Acquire(), kFailure);
    EXPECT_EQ(hardware_.Acquire(), kFailure);
    EXPECT_EQ(fake_.Count("ImxReleaseDevice"), 1);
  });
}

TEST_F(IpuHardwareTest, KeepsWhatQueuedJobsNeed) {
  hardware_.SetAsync(true);
  ASSERT_EQ(hardware_.Acquire(), 0);
  auto object = std::make_shared<int>(7);
  const std::weak_ptr<int> observer = object;
  {
    absl::MutexLock lock(&hardware_.pipeline_mutex());
    hardware_.KeepForJobs(std::move(object), {}, {});
    EXPECT_FALSE(observer.expired());
    // When there is no more room, it waits.
    for (int i = 0; i < 32; ++i) {
      // With the first object these are 33, more than are kept at once. The room runs out once, so
      // there is one wait, and it frees the first object.
      hardware_.KeepForJobs(std::make_shared<int>(i), {}, {});
    }
  }
  EXPECT_TRUE(observer.expired());
  EXPECT_EQ(fake_.Count("ImxWaitForQueueEmpty"), 1);
  fake_.Fail("ImxWaitForQueueEmpty", IMX_TIMEOUT);
  EXPECT_EQ(hardware_.WaitForJobs(), kFailure);
  // Also for those who wait next.
  EXPECT_EQ(hardware_.WaitForJobs(), kFailure);
  // Only a new device ends the failed state. Until then a wait fails even when the host call would
  // succeed.
  EXPECT_EQ(hardware_.Acquire(), 0);
  EXPECT_EQ(hardware_.WaitForJobs(), 0);
}

TEST_F(IpuHardwareTest, PreloadingLeavesNoDeviceBehind) {
  EXPECT_EQ(preload_precompiled_graphs(), 0);
  EXPECT_NE(hardware_.precompiled_graphs(), nullptr);
  EXPECT_FALSE(HasDevice());
  EXPECT_EQ(fake_.Count("ImxReleaseDevice"), 1);

  for (const char* const function :
       {"ImxHasStaticallyCompiledGraphs", "ImxGetDeviceWithOptions",
        "ImxPreloadCompiledGraphsFromPipelineIrs"}) {
    fake_.Fail(function, IMX_FAILURE);
    EXPECT_EQ(preload_precompiled_graphs(), kFailure) << function;
    EXPECT_FALSE(HasDevice()) << function;
  }
  fake_.has_embedded_graphs = false;
  // Forgets the calls made so far, so that the list below holds those of the last preload: without
  // embedded graphs it stops before it needs a device.
  fake_.calls.clear();
  EXPECT_EQ(preload_precompiled_graphs(), 0);
  EXPECT_THAT(fake_.calls, ElementsAre("ImxHasStaticallyCompiledGraphs"));
}

}  // namespace
}  // namespace ipu_runtime
