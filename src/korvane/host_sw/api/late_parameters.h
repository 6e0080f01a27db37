#ifndef KORVANE_HOST_SW_API_LATE_PARAMETERS_H_
#define KORVANE_HOST_SW_API_LATE_PARAMETERS_H_

#include "korvane/compiler/mapping/compiled_application.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/interfaces/hardware/hw_config.h"

namespace imx_internal {

// Puts a value of the host into all data of a job that has a place for it.
// Programs may have none for a scalar, but they need an array as it is.
ImxError SetLateParameter(const ImxParameterSetting& setting,
                          const common::hardware::DmaConfig& limits,
                          korvane::mapping::CompiledApplication* application);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_LATE_PARAMETERS_H_
