#ifndef KORVANE_HOST_SW_API_IMX_FLAGS_H_
#define KORVANE_HOST_SW_API_IMX_FLAGS_H_

#include <cstdint>
#include <string>

#include "base/flags.h"
#include "korvane/host_sw/api/imx.h"

// What developers may change in the host API, through the options of its entry
// points. A flag keeps its value for the rest of the process. Its help text
// says what it does.

// Devices and their memory.
DECLARE_FLAG(int64_t, vram_image_sets);
DECLARE_FLAG(bool, ion_device_buffer_hack);
DECLARE_FLAG(bool, imx_force_malloc);

// Graphs.
DECLARE_FLAG(int32_t, dma_retry_interval_override);
DECLARE_FLAG(bool, pretransfer_pcgs);

// Jobs.
DECLARE_FLAG(bool, force_device_configure);
DECLARE_FLAG(int32_t, job_execute_loop_count);
DECLARE_FLAG(bool, execute_first_stripe_only);

// Reports. A path that is empty means none.
DECLARE_FLAG(std::string, dump_path);
DECLARE_FLAG(std::string, performance_monitor_config);
DECLARE_FLAG(std::string, performance_monitor_out);
DECLARE_FLAG(std::string, profiler_timing_out);
DECLARE_FLAG(int32_t, runtime_timing_info_log_level);
DECLARE_FLAG(bool, debug_dump_stp_config);

namespace imx_internal {

// Applies "--name=value" texts, of which the first is skipped, and begins a
// profile if they ask for one. Those in error are logged and left out.
void ApplyOptions(const char* const* options, int32_t num_options);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_IMX_FLAGS_H_
