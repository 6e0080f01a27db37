#ifndef KORVANE_HOST_SW_HAL_HARDWARE_SETUP_H_
#define KORVANE_HOST_SW_HAL_HARDWARE_SETUP_H_

#include <cstdint>
#include <memory>
#include <ostream>
#include <string>

#include "korvane/host_sw/hal/hal_interface.h"
#include "korvane/interfaces/hardware/hw_config.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/status.h"

namespace imx_hal {

// Finds out what image processor a device has, and makes what drives it:
//
//   if (setup->ConfigureHardwareFromDevPath(path) != 0) return false;
//   const std::unique_ptr<HalInterface> hal = setup->CreateHal();
//   if (hal == nullptr || hal->Initialize() != 0) return false;
//
// It must outlive its HALs, which look into the description. A processor has
// one kind of set-up per way to reach it.
class HardwareSetup {
 public:
  virtual ~HardwareSetup() = default;

  // 0, or something negative; then everything is as before.
  virtual int32_t ConfigureHardwareFromDevPath(const std::string& path) = 0;
  // Only when configured. Null if the device can no longer be opened.
  virtual std::unique_ptr<HalInterface> CreateHal() = 0;

  const common::hardware::HwConfig& hw_config() const { return hw_config_; }
  const common::hardware::IpuDescription& ipu_description() const {
    return ipu_description_;
  }

  // What its driver says of itself; without one, the processor's own.
  struct Version {
    uint32_t version_major = 0;
    uint32_t version_minor = 0;
    uint32_t version_increment = 0;
  };
  const Version& version() const { return version_; }

 protected:
  // Derives the description, or refuses an impossible configuration and changes
  // nothing.
  util::Status SetHardware(const common::hardware::HwConfig& hw_config,
                           const Version& version);

 private:
  common::hardware::HwConfig hw_config_;
  common::hardware::IpuDescription ipu_description_;
  Version version_;
};

// Its units, for people, in several lines.
std::ostream& operator<<(std::ostream& stream, const HardwareSetup& setup);

}  // namespace imx_hal

#endif  // KORVANE_HOST_SW_HAL_HARDWARE_SETUP_H_
