#ifndef KORVANE_COMPILER_HARDWARE_SETUP_IPU_DESCRIPTION_BUILDER_H_
#define KORVANE_COMPILER_HARDWARE_SETUP_IPU_DESCRIPTION_BUILDER_H_

#include "korvane/interfaces/hardware/hw_config.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/statusor.h"

namespace korvane {

// Derives what the rest of the library needs to know: places in the network,
// the streams and DMA channels of camera links, the numbers of interrupts.
// Parts of the configuration come from drivers and processors, so impossible
// ones are refused: units that are missing, camera streams without a DMA
// channel, too many interrupts.
util::StatusOr<common::hardware::IpuDescription> BuildIpuDescription(
    const common::hardware::HwConfig& config);

}  // namespace korvane

#endif  // KORVANE_COMPILER_HARDWARE_SETUP_IPU_DESCRIPTION_BUILDER_H_
