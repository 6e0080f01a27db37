/*
 * Builds a simulated processor with its driver or chip and opens it as an ImxDevice, which the
 * destructor releases while the simulation still exists. Failing steps end the process by CHECK.
 */
#include "korvane/host_sw/api/simulated_device.h"

#include "base/check.h"

namespace imx_internal {

ImxDeviceDescription SimulatedDevice::AllUnits() {
  ImxDeviceDescription units;
  units.core_resource_description_mode = IMX_ALL_RESOURCES_DESCRIPTION;
  return units;
}

SimulatedDevice::SimulatedDevice(korvane::Chip chip, Place place,
                                 const ImxDeviceDescription& units)
    : ipu_(chip) {
  if (place == Place::kOtherChip) {
    chip_.emplace(&ipu_);
  } else {
    driver_.emplace(&ipu_, "/dev/korvane");
  }
  if (place == Place::kLinkedChip) {
    driver_->SetPlatform(/*is_emulator=*/false, /*is_fpga=*/false);
    processor_.emplace().Listen();
  }
  // Queues must be chosen and the session opened before a device is asked for, and the chip or
  // listener must be there first to answer.
  if (place != Place::kHere) {
    const char* const options[] = {"", "--use_command_queues=true"};
    CHECK_EQ(ImxSetCommandLineOptions(options, 2), IMX_SUCCESS);
    CHECK_EQ(ImxOpenSession(""), IMX_SUCCESS);
  }
  CHECK_EQ(ImxGetDeviceWithOptions(&units, 0, nullptr, &device_), IMX_SUCCESS);
}

SimulatedDevice::~SimulatedDevice() {
  CHECK_EQ(ImxReleaseDevice(device_), IMX_SUCCESS);
}

}  // namespace imx_internal
