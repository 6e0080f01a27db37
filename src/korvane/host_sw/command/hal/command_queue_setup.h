#ifndef KORVANE_HOST_SW_COMMAND_HAL_COMMAND_QUEUE_SETUP_H_
#define KORVANE_HOST_SW_COMMAND_HAL_COMMAND_QUEUE_SETUP_H_

#include <cstdint>
#include <memory>
#include <string>

#include "korvane/host_sw/command/queue/command_issuer.h"
#include "korvane/host_sw/command/queue/command_queue.h"
#include "korvane/host_sw/command/transport/command_timeouts.h"
#include "korvane/host_sw/hal/hardware_setup.h"

namespace ipu {

// Sets up an image processor on another chip, which says itself what it is. Its
// HALs are CommandQueueHals.
class CommandQueueSetup : public imx_hal::HardwareSetup {
 public:
  // The issuer must live longer.
  explicit CommandQueueSetup(CommandIssuer* issuer,
                             const CommandTimeouts& timeouts = {});

  // The path is the other side's. -1 after any failure.
  int32_t ConfigureHardwareFromDevPath(const std::string& path) override;
  std::unique_ptr<imx_hal::HalInterface> CreateHal() override;

 private:
  CommandIssuer* const issuer_;
  const CommandTimeouts timeouts_;
  std::unique_ptr<CommandQueue> queue_;  // Null until configured.
};

}  // namespace ipu

#endif  // KORVANE_HOST_SW_COMMAND_HAL_COMMAND_QUEUE_SETUP_H_
