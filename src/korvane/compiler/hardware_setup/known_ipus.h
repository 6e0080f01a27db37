#ifndef KORVANE_COMPILER_HARDWARE_SETUP_KNOWN_IPUS_H_
#define KORVANE_COMPILER_HARDWARE_SETUP_KNOWN_IPUS_H_

#include <cstdint>
#include <optional>

#include "korvane/interfaces/hardware/hw_config.h"

namespace korvane {

// The image processor with this hardware id. Nothing if there is none.
std::optional<common::hardware::HwConfig> HardwareConfigForHardwareId(
    int32_t hardware_id);

}  // namespace korvane

#endif  // KORVANE_COMPILER_HARDWARE_SETUP_KNOWN_IPUS_H_
