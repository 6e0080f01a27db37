#include "korvane/host_sw/api/pending_commands.h"

#include "korvane/host_sw/command/hal/command_queue_hal.h"

namespace imx_internal {

bool CompletePendingCommands(imx_hal::HalInterface* hal,
                             absl::Duration timeout) {
  auto* const remote_hal = dynamic_cast<ipu::CommandQueueHal*>(hal);
  return remote_hal == nullptr || remote_hal->WaitForPendingCommands(timeout);
}

}  // namespace imx_internal
