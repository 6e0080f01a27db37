/*
 * Opens a queue to the chip, has the chip describe its hardware, and makes HALs that send through
 * this queue. Configuring has to succeed before CreateHal, which ends the program otherwise. All
 * HALs share the queue in queue_, so they must be gone before the setup is destroyed or configured
 * again.
 */
#include "korvane/host_sw/command/hal/command_queue_setup.h"

#include <utility>

#include "base/check.h"
#include "base/log.h"
#include "korvane/host_sw/command/hal/command_queue_hal.h"
#include "korvane/simulator/proto/hardware_config_converter.h"

namespace ipu {

CommandQueueSetup::CommandQueueSetup(CommandIssuer* issuer,
                                     const CommandTimeouts& timeouts)
    : issuer_(issuer), timeouts_(timeouts) {
  CHECK(issuer != nullptr);
}

int32_t CommandQueueSetup::ConfigureHardwareFromDevPath(
    const std::string& path) {
  std::unique_ptr<CommandQueue> queue = CommandQueue::Create(issuer_);
  proto::HardwareConfig message;
  // The order matters: the configuration is requested only after the chip has accepted the path.
  // The queue stays local until everything has succeeded, so that a failure leaves queue_ as it
  // was.
  if (queue == nullptr ||
      !queue->CreateIpuInit(path)->SendAndWait(timeouts_.operation) ||
      !queue->CreateIpuGetHwConfig(&message)->SendAndWait(
          timeouts_.operation)) {
    return -1;
  }
  const auto config = common::hardware::HardwareConfigFromProto(message);
  const util::Status status =
      config.ok()
          ? SetHardware(
                *config,
                {static_cast<uint32_t>(config->hardware_version_major),
                 static_cast<uint32_t>(config->hardware_version_minor),
                 static_cast<uint32_t>(config->hardware_version_increment)})
          : config.status();
  if (!status.ok()) {
    LOG(ERROR) << "The IPU has sent an impossible configuration: " << status;
    return -1;
  }
  queue_ = std::move(queue);
  return 0;
}

std::unique_ptr<imx_hal::HalInterface> CommandQueueSetup::CreateHal() {
  CHECK(queue_ != nullptr) << "Not configured";
  return std::make_unique<CommandQueueHal>(queue_.get(), timeouts_);
}

}  // namespace ipu
