/*
 * Keeps the kind of processor in one atomic for the whole process and derives the timeouts from it
 * at each call, so a new platform applies from the next question on.
 */
#include "korvane/host_sw/api/execution_platform.h"

#include <atomic>

#include "base/log.h"

namespace imx_internal {
namespace {

using common::hardware::ExecutionPlatform;

std::atomic<ExecutionPlatform> current_platform = ExecutionPlatform::DEVICE;

absl::Duration ChooseTimeout(int64_t device_seconds) {
  switch (current_platform) {
    case ExecutionPlatform::DIRECT_LINKED_SIMULATOR:
    case ExecutionPlatform::EMULATION:
      return absl::Seconds(700);
    case ExecutionPlatform::FPGA:
      return absl::Seconds(100);
    default:
      return absl::Seconds(device_seconds);
  }
}

}  // namespace

// Values outside the known range become DEVICE, which the default in ChooseTimeout serves: a 5
// leads to 1 and 2 seconds.
void SetExecutionPlatform(ExecutionPlatform platform) {
  // Drivers report it.
  if (platform <= ExecutionPlatform::UNKNOWN ||
      platform > ExecutionPlatform::DEVICE) {
    LOG(INFO) << "Received UNKNOWN execution_platform! Will proceed assuming "
                 "that platform is DEVICE.";
    platform = ExecutionPlatform::DEVICE;
  }
  current_platform = platform;
}

absl::Duration GetJobTimeout() { return ChooseTimeout(1); }

absl::Duration GetDeviceTimeout() { return ChooseTimeout(2); }

}  // namespace imx_internal
