#ifndef KORVANE_HOST_SW_API_PENDING_COMMANDS_H_
#define KORVANE_HOST_SW_API_PENDING_COMMANDS_H_

#include "absl/time/time.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/command/hal/command_queue_hal.h"
#include "korvane/host_sw/hal/hal_interface.h"

namespace imx_internal {

// What commands may take that do not wait for anything themselves.
constexpr absl::Duration kCommandTimeout = absl::Seconds(60);

// An image processor on another chip only gets commands from its HAL. Waits for
// them, and says whether all have succeeded. Others have done their work by
// now:
//
//   if (hal->BindDmaInterrupt(channel, interrupt) != 0 ||
//       !CompletePendingCommands(hal)) return IMX_FAILURE;
bool CompletePendingCommands(imx_hal::HalInterface* hal,
                             absl::Duration timeout = kCommandTimeout);

// The same in two steps, so that another thread can wait:
//
//   auto commands = SendPendingCommands(hal);
//   ...
//   if (WaitForCommands(commands, timeout) != IMX_SUCCESS) ...
ipu::CommandQueueHal::Commands SendPendingCommands(ipu::CommandQueueHal* hal);
ImxError WaitForCommands(const ipu::CommandQueueHal::Commands& commands,
                         absl::Duration timeout);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_PENDING_COMMANDS_H_
