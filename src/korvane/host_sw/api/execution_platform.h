#ifndef KORVANE_HOST_SW_API_EXECUTION_PLATFORM_H_
#define KORVANE_HOST_SW_API_EXECUTION_PLATFORM_H_

#include "absl/time/time.h"
#include "korvane/interfaces/hardware/hw_config.h"

namespace imx_internal {

// What kind of image processor this process works with. Simulated ones need
// much more time. Until told otherwise, and when nobody knows, it is a real
// one. Any thread may call.
void SetExecutionPlatform(common::hardware::ExecutionPlatform platform);

// How long a job may take, and a device for anything else.
absl::Duration GetJobTimeout();
absl::Duration GetDeviceTimeout();

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_EXECUTION_PLATFORM_H_
