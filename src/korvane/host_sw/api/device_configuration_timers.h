#ifndef KORVANE_HOST_SW_API_DEVICE_CONFIGURATION_TIMERS_H_
#define KORVANE_HOST_SW_API_DEVICE_CONFIGURATION_TIMERS_H_

#include <cstdint>
#include <map>
#include <utility>

#include "korvane/host_sw/api/timer.h"

namespace imx_internal {

// How long it takes to tell the image processor about a job, for developers:
//
//   DeviceConfigurationTimers timers;
//   {
//     const ScopedTimer timer(&timers.program[stp_id]);
//     Upload(program);
//   }
//   timers.Report(FlagValue(FLAGS_runtime_timing_info_log_level));
struct DeviceConfigurationTimers {
  // Logs nothing below level 1, only sums there, and then everything.
  void Report(int32_t level) const;

  Timer device;  // Everything.
  Timer line_buffers, transfers, processors, interrupts;
  Timer wait_for_idle;

  std::map<std::pair<int32_t, int32_t>, Timer> line_buffer;  // Of each pool.
  std::map<int32_t, Timer> mipi_channel, dma_channel;
  // By stencil processor.
  std::map<int32_t, Timer> program, parameters, interrupt;
};

class ScopedTimer {
 public:
  explicit ScopedTimer(Timer* timer) : timer_(timer) { timer_->Start(); }
  ~ScopedTimer() { timer_->Snapshot(); }
  ScopedTimer(const ScopedTimer&) = delete;
  ScopedTimer& operator=(const ScopedTimer&) = delete;

 private:
  Timer* const timer_;
};

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_DEVICE_CONFIGURATION_TIMERS_H_
