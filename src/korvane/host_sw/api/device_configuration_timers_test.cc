/*
 * Checks which lines a report contains, and in what order, at levels 0, 1 and 2. Times vary, so
 * those lines are compared only up to the number.
 */
#include "korvane/host_sw/api/device_configuration_timers.h"

#include <string>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace imx_internal {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

TEST(DeviceConfigurationTimersTest, ReportsAsMuchAsIsWanted) {
  DeviceConfigurationTimers timers;
  // Indexing creates the map entries. Their addresses stay valid while more are added, because
  // std::map does not move its nodes.
  for (Timer* timer : {&timers.device, &timers.line_buffers, &timers.transfers,
                       &timers.processors, &timers.line_buffer[{1, 2}],
                       &timers.program[3], &timers.program[1]}) {
    const ScopedTimer scoped_timer(timer);
  }
  const auto report = [&timers](int32_t level) {
    const base::LogCapture log;
    timers.Report(level);
    return log.Infos();
  };
  EXPECT_THAT(report(0), IsEmpty());
  EXPECT_THAT(
      report(1),
      ElementsAre(StartsWith("Overall Device Configuration time (us): "),
                  StartsWith("Overall Linebuffer Configuration time (us): "),
                  StartsWith("Overall Dma Configuration time (us): "),
                  StartsWith("Overall Stp Configuration time (us): ")));
  std::vector<std::string> details = report(2);
  // Drops the four sums, checked above already. Interrupts and the wait for idle were never
  // started, so they add no lines. Program 1 must come before 3 although it was timed later.
  details.erase(details.begin(), details.begin() + 4);
  EXPECT_THAT(
      details,
      ElementsAre(StartsWith("Lbp Id: 1 Lb Id: 2 Configuration time (us): "),
                  "No mipi streams were configured!",
                  "No dma channels were configured!",
                  StartsWith("Stp Id: 1 Program Configuration time (us): "),
                  StartsWith("Stp Id: 3 Program Configuration time (us): "),
                  "No STP parameters uploaded!",
                  "No STP interrupts configured!"));
}

}  // namespace
}  // namespace imx_internal
