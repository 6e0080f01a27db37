#ifndef KORVANE_HOST_SW_API_PROCESSOR_UPLOAD_H_
#define KORVANE_HOST_SW_API_PROCESSOR_UPLOAD_H_

#include <cstdint>
#include <map>

#include "korvane/compiler/mapping/compiled_application.h"
#include "korvane/host_sw/api/compiled_graph.h"
#include "korvane/host_sw/api/device.h"
#include "korvane/host_sw/api/device_configuration_timers.h"
#include "korvane/host_sw/api/imx.h"

// Brings programs and their data into the memories of stencil processors,
// through the last of the device's DMA channels or word by word. Processors
// must be idle. Failures are logged.
namespace imx_internal {

// What a wait or another operation of the hardware layer says.
ImxError ToImxError(int32_t hal_result);

ImxError UploadPrograms(
    const std::map<int32_t, ImxCompiledGraph::Program>& programs,
    ImxDevice* device, DeviceConfigurationTimers* timers);

// Vector data stays in place from one stripe of a job to the next.
ImxError UploadParameters(bool with_vector_data,
                          korvane::mapping::CompiledApplication* application,
                          ImxDevice* device, DeviceConfigurationTimers* timers);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_PROCESSOR_UPLOAD_H_
