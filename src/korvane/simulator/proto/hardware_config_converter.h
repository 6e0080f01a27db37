#ifndef KORVANE_SIMULATOR_PROTO_HARDWARE_CONFIG_CONVERTER_H_
#define KORVANE_SIMULATOR_PROTO_HARDWARE_CONFIG_CONVERTER_H_

#include "korvane/interfaces/hardware/hw_config.h"
#include "korvane/simulator/proto/hardware_config.pb.h"
#include "util/task/statusor.h"

// Image processors on other chips send their configuration as a message. Both
// directions leave out some fields, such as the versions, and not the same
// ones; readers then see the defaults.
namespace common::hardware {

// Refuses a message without exactly one kind of stencil processors and one of
// line-buffer pools.
util::StatusOr<HwConfig> HardwareConfigFromProto(
    const proto::HardwareConfig& message);

void HardwareConfigToProto(const HwConfig& config,
                           proto::HardwareConfig* message);

}  // namespace common::hardware

#endif  // KORVANE_SIMULATOR_PROTO_HARDWARE_CONFIG_CONVERTER_H_
