/*
 * Sets up event counters from a text proto before a stripe runs, reads them after it, and adds the
 * values to the same configs, which are written out at the end. Start has ChooseCounters fill
 * counters_, the distinct settings by core, and readings_, which say what config wants which
 * counter; Stop turns both into results and empties them. Allocated blocks are kept from stripe to
 * stripe until EndJob. Configs are read first, then come Start and Stop for a stripe, EndJob, and
 * WriteResults.
 */
#include "korvane/host_sw/api/performance_monitor.h"

#include <fcntl.h>

#include <algorithm>
#include <cerrno>
#include <cstddef>
#include <fstream>
#include <iterator>

#include "base/log.h"
#include "base/vlog.h"
#include "google/protobuf/io/zero_copy_stream_impl.h"
#include "google/protobuf/text_format.h"
#include "korvane/host_sw/profile/profiler.h"

namespace imx_internal {
namespace {

using imx_hal::PerformanceMonitorBlock;

// Whether others can take such a block away.
bool NeedsAllocation(PerformanceMonitorBlock block) {
  return block != imx_hal::PERFORMANCE_MONITOR_LBP &&
         block != imx_hal::PERFORMANCE_MONITOR_STP;
}

// How many counters a core has, and so how many distinct settings Start lets it have: four fit a
// DMA block, but a third is too many for a line buffer pool.
size_t CountCounters(PerformanceMonitorBlock block) {
  return block == imx_hal::PERFORMANCE_MONITOR_DMA ? 4 : 2;
}

// Stencil processors count from 1.
int32_t GetFirstCore(PerformanceMonitorBlock block) {
  return block == imx_hal::PERFORMANCE_MONITOR_STP ? 1 : 0;
}

bool IsUsed(const MonitoredJob& job, PerformanceMonitorBlock block,
            int32_t core) {
  switch (block) {
    case imx_hal::PERFORMANCE_MONITOR_LBP:
      return job.line_buffer_pools.count(core) != 0;
    case imx_hal::PERFORMANCE_MONITOR_STP:
      return job.programs.count(core) != 0;
    default:
      return true;
  }
}

bool IsBetween(int32_t value, int32_t first, int32_t last) {
  return first <= value && value <= last;
}

bool IsValid(const proto::PerformanceMonitorOp& events) {
  return IsBetween(events.sel(), 0, 63) && IsBetween(events.match(), 0, 15) &&
         IsBetween(events.mask(), 0, 15);
}

// Takes four settings in a row, in the order in which ChooseCounters stores them: inv, sel, match,
// mask.
imx_hal::PerformanceMonitorCounterConfig::Operand MakeOperand(
    const int32_t* settings) {
  return {settings[0] != 0, settings[1], settings[2], settings[3]};
}

}  // namespace

void PerformanceMonitor::EndJob(bool has_succeeded) {
  // A job that failed does not use up its number; the next one gets it again.
  if (has_succeeded) ++job_id_;
  for (const PerformanceMonitorBlock block : allocated_blocks_) {
    hal_->PerformanceMonitorRelease(block);
  }
  // Keeps a later call, such as the destructor's, from releasing a block twice.
  allocated_blocks_.clear();
}

ImxError PerformanceMonitor::ReadConfigs(const std::string& path) {
  if (path.empty()) return IMX_SUCCESS;
  std::ifstream file(path);
  if (!file) {
    LOG(ERROR) << "Can't open --performance_monitor_config='" << path << "' "
               << base::StrError(errno);
    return IMX_FAILURE;
  }
  const std::string text(std::istreambuf_iterator<char>(file), {});
  // The parser clears configs_ first. So this must not happen between Start and Stop, while
  // readings_ points into it, and it drops results that have not been written.
  if (!google::protobuf::TextFormat::ParseFromString(text, &configs_)) {
    LOG(ERROR) << "Can't read --performance_monitor_config='" << path << "'";
    return IMX_FAILURE;
  }
  return IMX_SUCCESS;
}

int32_t PerformanceMonitor::CountCores(PerformanceMonitorBlock block) const {
  switch (block) {
    case imx_hal::PERFORMANCE_MONITOR_LBP:
      return ipu_->num_line_buffer_pools;
    case imx_hal::PERFORMANCE_MONITOR_STP:
      return ipu_->num_stencil_processors;
    default:
      return 1;
  }
}

bool PerformanceMonitor::IsValid(
    const proto::PerformanceMonitorConfig& config) const {
  const int32_t last_channel = ipu_->dma_desc.num_channels - 1;
  // The qualified name is needed because this method hides the free function of the same name.
  return imx_internal::IsValid(config.dec()) &&
         imx_internal::IsValid(config.inc()) &&
         IsBetween(config.threshold(), 0, 255) &&
         IsBetween(config.channel_id_0(), 0, last_channel) &&
         IsBetween(config.channel_id_1(), 0, last_channel) &&
         IsBetween(config.rd_pointer(), 0, 255);
}

ImxError PerformanceMonitor::Start(const MonitoredJob& job, int32_t stripe_id) {
  if (configs_.performance_monitor_config().empty()) return IMX_SUCCESS;
  stripe_id_ = stripe_id;
  if (stripe_id == 0) {
    for (const auto& [stp_id, program] : job.programs) {
      VLOG(2) << "For Job ID: " << job_id_ << " and STP ID: " << stp_id
              << ", Program Name: " << program
              << "and Graph name: " << job.graph_name;
    }
  }
  if (!ChooseCounters(job)) return IMX_FAILURE;
  // Looks at all cores before SetUp writes to the first, so that a request that can't be met
  // leaves no counter running.
  for (const auto& [core, counters] : counters_) {
    const Settings& first = *counters.begin();
    // The first three settings, two channels and a read pointer, are given once for the whole core
    // when SetUp enables it. Its counters can differ only in the other ten.
    const bool observe_the_same = std::all_of(
        counters.begin(), counters.end(), [&](const Settings& settings) {
          return std::equal(first.begin(), first.begin() + 3, settings.begin());
        });
    if (!observe_the_same || counters.size() > CountCounters(core.first)) {
      LOG(ERROR) << "IMX Validation failed: (!HasConfigurationsPending())"
                    "Specified performance monitor configs cannot be "
                    "configured in a single shot.";
      return IMX_FAILURE;
    }
  }
  for (const auto& [core, counters] : counters_) {
    if (!SetUp(core, counters)) return IMX_FAILURE;
  }
  return IMX_SUCCESS;
}

bool PerformanceMonitor::ChooseCounters(const MonitoredJob& job) {
  // Drops what an earlier Start has left behind if no Stop came after it.
  readings_.clear();
  counters_.clear();
  for (auto& config : *configs_.mutable_performance_monitor_config()) {
    const auto block = static_cast<PerformanceMonitorBlock>(config.block());
    const auto& dec = config.dec();
    const auto& inc = config.inc();
    // The order matters. Places 0 to 2 belong to the core, 3 is the mode, 4 to 7 are the
    // decrement, 8 to 11 the increment and 12 the threshold, and SetUp reads them by place. The
    // order also decides how settings sort, and so which counter they get.
    const Settings settings = {config.channel_id_0(),
                               config.channel_id_1(),
                               config.rd_pointer(),
                               config.mode(),
                               dec.inv(),
                               dec.sel(),
                               dec.match(),
                               dec.mask(),
                               inc.inv(),
                               inc.sel(),
                               inc.match(),
                               inc.mask(),
                               config.threshold()};
    for (int32_t i = 0; i < CountCores(block); ++i) {
      const Core core(block, GetFirstCore(block) + i);
      // Bit 0 stands for the first core of the block, not for core 0: with a core_mask of 2, i is
      // 1, which is stencil processor 2 but line buffer pool 1.
      if ((config.core_mask() >> i & 1) == 0 ||
          !IsUsed(job, block, core.second)) {
        continue;
      }
      // Comes after the choice of cores, so a config that is out of range but applies to no core
      // of this job does no harm.
      if (!IsValid(config)) {
        LOG(ERROR) << "IMX Validation failed: (ConfigIsValid("
                      "imx_counter_config, "
                      "device_->ipu_target()->ipu_desc().dma_desc.num_channels,"
                      " kNumLbpRdPointers)) "
                   << config.ShortDebugString();
        return false;
      }
      // Without the block this config gets no reading, and Start can still succeed.
      if (!Allocate(block)) continue;
      // Equal settings from two configs become one entry and share a counter, while both configs
      // get a reading of their own.
      counters_[core].insert(settings);
      readings_.push_back({&config, core, settings});
    }
  }
  return true;
}

bool PerformanceMonitor::Allocate(PerformanceMonitorBlock block) {
  if (!NeedsAllocation(block) || allocated_blocks_.count(block) != 0) {
    return true;
  }
  if (hal_->PerformanceMonitorAllocate(block) != 0) {
    // Saved at once, because logging may change errno.
    const int error = errno;
    LOG(ERROR) << "IMX Validation failed: (nerrno == 0)"
                  "PerformanceMonitorAllocate("
               << block << ")==" << base::StrError(error);
    return false;
  }
  allocated_blocks_.insert(block);
  return true;
}

bool PerformanceMonitor::SetUp(const Core& core,
                               const std::set<Settings>& counters) {
  const auto& [block, core_id] = core;
  int32_t counter_id = 0;
  // A set goes through its settings in ascending order, so the smallest get counter 0. Stop finds
  // the same number again from the place in the set.
  for (const Settings& settings : counters) {
    imx_hal::PerformanceMonitorCounterConfig config;
    config.mode = static_cast<imx_hal::PerformanceMonitorMode>(settings[3]);
    config.decrement = MakeOperand(&settings[4]);
    config.increment = MakeOperand(&settings[8]);
    config.threshold = settings.back();
    if (hal_->PerformanceMonitorConfigWrite(block, core_id, counter_id,
                                            config) != 0 ||
        hal_->PerformanceMonitorValueWrite(block, core_id, counter_id, {}) !=
            0) {
      return false;
    }
    ++counter_id;
  }
  // Enabled only when all its counters are ready. Any of them could supply the three shared
  // settings, since Start has compared them.
  const Settings& first = *counters.begin();
  return hal_->PerformanceMonitorEnable(block, core_id, true, first[0],
                                        first[1], first[2]) == 0;
}

ImxError PerformanceMonitor::Stop() {
  // Stops all cores before the first value is read, so that reading one counter doesn't let
  // another run on.
  for (const auto& [core, counters] : counters_) {
    hal_->PerformanceMonitorEnable(core.first, core.second, false, 0, 0, 0);
  }
  for (const Reading& reading : readings_) {
    const auto& [block, core_id] = reading.core;
    const std::set<Settings>& counters = counters_[reading.core];
    imx_hal::PerformanceMonitorValue value;
    if (hal_->PerformanceMonitorValueRead(
            block, core_id,
            static_cast<int32_t>(std::distance(
                counters.begin(), counters.find(reading.settings))),
            &value) != 0) {
      return IMX_FAILURE;
    }
    auto* const result = reading.config->add_value();
    // A block from PERFORMANCE_MONITOR_LBP on that has a single core gets no core_id in its
    // results.
    if (block < imx_hal::PERFORMANCE_MONITOR_LBP || CountCores(block) > 1) {
      result->set_core_id(core_id);
    }
    result->set_count(value.count);
    result->set_job_id(job_id_);
    result->set_stripe_id(stripe_id_);
    // Zeros and flags that are not set stay out of the results, unlike a count of 0, which is
    // written.
    if (value.accumulator != 0) result->set_accumulator(value.accumulator);
    if (value.count_overflow) result->set_count_overflow(true);
    if (value.accumulator_overflow) result->set_accumulator_overflow(true);
    if (value.accumulator_underflow) result->set_accumulator_underflow(true);
  }
  readings_.clear();
  counters_.clear();
  return IMX_SUCCESS;
}

ImxError PerformanceMonitor::WriteResults(const std::string& path) {
  if (configs_.performance_monitor_config().empty()) return IMX_SUCCESS;
  if (!path.empty()) {
    const int fd =
        open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    if (fd < 0) {
      LOG(ERROR) << "Can't open --performance_monitor_out='" << path << "' "
                 << base::StrError(errno);
      return IMX_FAILURE;
    }
    google::protobuf::io::FileOutputStream file(fd);
    const bool is_printed =
        google::protobuf::TextFormat::Print(configs_, &file);
    // Close comes first so that it runs even if printing has failed: it writes out the buffer,
    // which can fail too, and closes fd.
    if (!file.Close() || !is_printed) {
      LOG(ERROR) << "Protobuf write failed:" << base::StrError(file.GetErrno());
      return IMX_FAILURE;
    }
  }
  korvane::Profiler::GetInstance().RecordPerformanceMonitors(&configs_);
  return IMX_SUCCESS;
}

}  // namespace imx_internal
