/*
 * Sends what a HAL for another chip still has pending and waits for the outcome.
 * SendPendingCommands closes the batch with a flush command, and WaitForCommands waits for the
 * last command before it looks at the results of all.
 */
#include "korvane/host_sw/api/pending_commands.h"

#include <algorithm>

#include "base/log.h"
#include "korvane/host_sw/profile/profiler.h"

namespace imx_internal {

bool CompletePendingCommands(imx_hal::HalInterface* hal,
                             absl::Duration timeout) {
  auto* const remote_hal = ipu::CommandQueueHal::From(hal);
  return remote_hal == nullptr || remote_hal->WaitForPendingCommands(timeout);
}

ipu::CommandQueueHal::Commands SendPendingCommands(ipu::CommandQueueHal* hal) {
  // Its status speaks for all before it.
  hal->Send(hal->queue()->CreateCtrlFlushStatuses());
  auto commands = hal->TakePendingCommands();
  hal->queue()->Flush();  // What cannot be sent has failed.
  return commands;
}

ImxError WaitForCommands(const ipu::CommandQueueHal::Commands& commands,
                         absl::Duration timeout) {
  const korvane::ScopedProfileRecord record(
      {profiler::KorvaneTimeslice::AP_JOB_WAIT, ""});
  // The list must not be empty, because back() is taken without a check. After a timeout all
  // commands are cancelled, also those that may be done by then.
  if (!commands.back()->Wait(timeout)) {
    for (const auto& command : commands) command->Cancel();
    LOG(ERROR) << "The other chip has not done its work within " << timeout;
    return IMX_TIMEOUT;
  }
  const bool have_succeeded =
      std::all_of(commands.begin(), commands.end(), [](const auto& command) {
        return command->GetResult() == ipu::CommandResult::kSuccess;
      });
  return have_succeeded ? IMX_SUCCESS : IMX_FAILURE;
}

}  // namespace imx_internal
