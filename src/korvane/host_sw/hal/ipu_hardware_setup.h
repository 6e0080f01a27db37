#ifndef KORVANE_HOST_SW_HAL_IPU_HARDWARE_SETUP_H_
#define KORVANE_HOST_SW_HAL_IPU_HARDWARE_SETUP_H_

#include <cstdint>
#include <memory>
#include <string>

#include "korvane/host_sw/hal/hardware_setup.h"

namespace imx_hal {

// Sets up an image processor that has a kernel driver on this machine.
class IpuHardwareSetup : public HardwareSetup {
 public:
  // One of the driver's nodes, or an empty path for the one that is there.
  int32_t ConfigureHardwareFromDevPath(const std::string& path) override;
  std::unique_ptr<HalInterface> CreateHal() override;

 private:
  std::string device_path_;  // Empty until configured.
};

// Null if there is no such device, or not one that this library knows.
std::unique_ptr<IpuHardwareSetup> CreateHardwareSetup(const std::string& path);

struct HardwareInfo {
  std::string device_path;
  int32_t hardware_version_major = 0;
  common::hardware::ExecutionPlatform execution_platform =
      common::hardware::ExecutionPlatform::UNKNOWN;
};

// Looks up what is behind info->device_path, as for IpuHardwareSetup. If that
// has no image processor, one on a companion chip will do. 0, or a negative
// errno.
int32_t ReadHardwareInfo(HardwareInfo* info);

// Whether a chip with an image processor of its own is linked to this one.
bool HasCompanionLink();

}  // namespace imx_hal

#endif  // KORVANE_HOST_SW_HAL_IPU_HARDWARE_SETUP_H_
