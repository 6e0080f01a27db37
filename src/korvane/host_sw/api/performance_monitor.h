#ifndef KORVANE_HOST_SW_API_PERFORMANCE_MONITOR_H_
#define KORVANE_HOST_SW_API_PERFORMANCE_MONITOR_H_

#include <array>
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/api/proto/performance_monitor_config.pb.h"
#include "korvane/host_sw/hal/hal_interface.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace imx_internal {

// What a job works with.
struct MonitoredJob {
  std::string graph_name;
  std::map<int32_t, std::string> programs;  // By stencil processor.
  std::set<int32_t> line_buffer_pools;
};

// Counts events in the image processor while jobs run, as a developer's file
// asks for, and writes down the results:
//
//   if (monitor.ReadConfigs(path) != IMX_SUCCESS) ...
//   monitor.Start(job, /*stripe_id=*/0);
//   ...
//   monitor.Stop();
//   monitor.EndJob(/*has_succeeded=*/true);
//   monitor.WriteResults(results_path);
//
// Without such a file, nothing happens.
class PerformanceMonitor {
 public:
  // Both must live longer.
  PerformanceMonitor(const common::hardware::IpuDescription* ipu,
                     imx_hal::HalInterface* hal)
      : ipu_(ipu), hal_(hal) {}
  ~PerformanceMonitor() { EndJob(/*has_succeeded=*/false); }
  PerformanceMonitor(const PerformanceMonitor&) = delete;
  PerformanceMonitor& operator=(const PerformanceMonitor&) = delete;

  // An empty path is no file.
  ImxError ReadConfigs(const std::string& path);

  // For one of a job's stripes, of which 0 is the first. Fails if the cores
  // cannot do what is asked for, or have too few counters for it. Does without
  // those that somebody else has.
  ImxError Start(const MonitoredJob& job, int32_t stripe_id);
  ImxError Stop();
  // Leaves the counters to others. Results say how many jobs had succeeded
  // before theirs.
  void EndJob(bool has_succeeded);

  // With an empty path, only to the profile.
  ImxError WriteResults(const std::string& path);

 private:
  using Core = std::pair<imx_hal::PerformanceMonitorBlock, int32_t>;
  // All settings of a counter. A core's counters take them in ascending order.
  using Settings = std::array<int32_t, 13>;
  struct Reading {
    proto::PerformanceMonitorConfig* config;
    Core core;
    Settings settings;
  };

  int32_t CountCores(imx_hal::PerformanceMonitorBlock block) const;
  bool IsValid(const proto::PerformanceMonitorConfig& config) const;
  bool ChooseCounters(const MonitoredJob& job);
  // False if somebody else has it. Then the job does without.
  bool Allocate(imx_hal::PerformanceMonitorBlock block);
  bool SetUp(const Core& core, const std::set<Settings>& counters);

  const common::hardware::IpuDescription* const ipu_;
  imx_hal::HalInterface* const hal_;
  proto::PerformanceMonitorConfigs configs_;  // With the results so far.
  std::set<imx_hal::PerformanceMonitorBlock> allocated_blocks_;

  // What runs.
  int32_t job_id_ = 0;
  int32_t stripe_id_ = 0;
  std::vector<Reading> readings_;
  std::map<Core, std::set<Settings>> counters_;
};

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_PERFORMANCE_MONITOR_H_
