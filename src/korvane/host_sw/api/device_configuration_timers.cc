/*
 * Writes measured configuration times to the log, with more detail at higher levels. Report() logs
 * the sums first and goes on to single units only from level 2. A sum that was never started is
 * skipped silently, while an empty map gets a line that says so.
 */
#include "korvane/host_sw/api/device_configuration_timers.h"

#include "base/log.h"

namespace imx_internal {
namespace {

void ReportIfStarted(const char* what, const Timer& timer) {
  if (!timer.was_started()) return;
  LOG(INFO) << what << " time (us): " << timer.GetElapsedTimeUs();
}

void ReportEach(const char* name, const std::map<int32_t, Timer>& timers,
                const char* what, const char* nothing) {
  if (timers.empty()) LOG(INFO) << nothing;
  // The map is sorted, so lines come by ascending id, whatever was configured first.
  for (const auto& [id, timer] : timers) {
    LOG(INFO) << name << id << what
              << " time (us): " << timer.GetElapsedTimeUs();
  }
}

}  // namespace

void DeviceConfigurationTimers::Report(int32_t level) const {
  if (level < 1) return;
  ReportIfStarted("Overall Device Configuration", device);
  ReportIfStarted("Overall Linebuffer Configuration", line_buffers);
  ReportIfStarted("Overall Dma Configuration", transfers);
  ReportIfStarted("Overall Stp Configuration", processors);
  ReportIfStarted("Overall Interrupt Configuration", interrupts);

  if (level < 2) return;
  ReportIfStarted("Wait for idle", wait_for_idle);
  // Written out here because the key is a pair, which ReportEach() does not take.
  if (line_buffer.empty()) LOG(INFO) << "No linebuffers were configured!";
  for (const auto& [id, timer] : line_buffer) {
    LOG(INFO) << "Lbp Id: " << id.first << " Lb Id: " << id.second
              << " Configuration time (us): " << timer.GetElapsedTimeUs();
  }
  ReportEach("Mipi Dma Channel Id: ", mipi_channel, " Configuration",
             "No mipi streams were configured!");
  ReportEach("Dma Channel Id: ", dma_channel, " Configuration",
             "No dma channels were configured!");
  ReportEach("Stp Id: ", program, " Program Configuration",
             "No STP programs uploaded!");
  ReportEach("Stp Id: ", parameters, " Parameters Configuration",
             "No STP parameters uploaded!");
  // The messages for empty maps are logged at level 2 even if nothing at all was configured.
  ReportEach("Stp Id: ", interrupt, " Interrupt Configuration",
             "No STP interrupts configured!");
}

}  // namespace imx_internal
