/*
 * Runs a simulated image processor whose transfers and programs make progress only inside the
 * calls that wait. Users first allocate units, which users_ records, and calls that work on a unit
 * check that record. SetUpTransfer and StartTransfer queue jobs on a channel, and UseProcessor
 * lets a caller change a processor's state. WaitForInterrupts and WaitForAllProcessorsIdle then
 * call Work, which gives channels and programs turns until none can go on. Finished work advances
 * the clock, steps counters and raises bound interrupts. One mutex guards the changing state.
 */
#include "korvane/simulator/simulated_ipu.h"

#include <cerrno>

#include "base/check.h"
#include "korvane/compiler/common/interrupt_config.h"
#include "korvane/compiler/hardware_setup/ipu_description_builder.h"

namespace korvane {
namespace {

using common::hardware::DmaChannelConfig;
using common::hardware::HwConfig;
using common::hardware::IpuDescription;
using common::hardware::MipiInterfaceDescription;

// What each piece of work takes.
constexpr int64_t kWorkTimeNs = 1000;

uint64_t FirstIds(int32_t count) {
  // Shifting a 64-bit value by 64 is undefined, so a full mask is a case of its own; 3 gives
  // binary 111.
  return count == 64 ? ~uint64_t{0} : (uint64_t{1} << count) - 1;
}

int32_t CountStreams(const std::vector<MipiInterfaceDescription>& interfaces) {
  // Takes the last interface to have the highest ids: first stream 6 with 2 streams makes 8 in
  // all.
  return interfaces.empty() ? 0
                            : interfaces.back().first_stream_id +
                                  interfaces.back().num_streams;
}

bool Has(uint64_t mask, int32_t id) {
  return (mask & imx_hal::InterruptIdToMask(id)) != 0;
}

}  // namespace

SimulatedIpu::SimulatedIpu(Chip chip)
    : config_(HardwareConfigForHardwareId(chip).value()),
      description_(*BuildIpuDescription(config_)),
      run_program_([](int32_t, SimulatedUnits*) {
        return SimulatedProgramState::kEnds;
      }),
      units_(description_),
      channels_(description_.dma_desc.num_channels) {}

// The runner is called from Work with mutex_ held. It must not call a method that locks, since
// absl::Mutex is not reentrant and the thread would wait for itself.
void SimulatedIpu::SetProgramRunner(ProgramRunner runner) {
  absl::MutexLock lock(&mutex_);
  run_program_ = std::move(runner);
}

int64_t SimulatedIpu::GetTimeNs() {
  absl::MutexLock lock(&mutex_);
  return time_ns_;
}

uint64_t SimulatedIpu::MaskOf(Unit unit) const {
  switch (unit) {
    case kProcessor:
      // Ids start at 1, so bit 0 stays clear: 4 processors give binary 11110, and id 0 is refused
      // with EINVAL.
      return FirstIds(description_.num_stencil_processors) << 1;
    case kLineBufferPool:
      return FirstIds(description_.num_line_buffer_pools);
    case kDmaChannel:
      return FirstIds(description_.dma_desc.num_channels);
    case kInterrupt:
      return FirstIds(description_.interrupt_desc.num_interrupts);
    case kMipiInputStream:
      return FirstIds(CountStreams(description_.mipi_desc.input_interfaces));
    case kMipiOutputStream:
      return FirstIds(CountStreams(description_.mipi_desc.output_interfaces));
    case kPerformanceMonitor:
      return FirstIds(imx_hal::PERFORMANCE_MONITOR_STP + 1);
  }
  return 0;
}

int SimulatedIpu::Check(User user, Unit unit, int32_t id) const {
  if (!Has(MaskOf(unit), id)) return EINVAL;
  const auto found = users_.find({unit, id});
  // EPERM covers both a free unit and one of another user; EINVAL above means that there is no
  // such unit.
  return found != users_.end() && found->second == user ? 0 : EPERM;
}

int SimulatedIpu::CheckUser(User user, Unit unit, int32_t id) {
  absl::MutexLock lock(&mutex_);
  return Check(user, unit, id);
}

int SimulatedIpu::Allocate(User user, const Masks& masks,
                           absl::Duration timeout) {
  for (const auto& [unit, mask] : masks) {
    // A unit that does not exist is never in users_ and would look free below, so it must be
    // refused here.
    if ((mask & ~MaskOf(unit)) != 0) return EINVAL;
  }
  absl::MutexLock lock(&mutex_);
  std::vector<UnitId> units;
  for (const auto& [unit, mask] : masks) {
    for (int32_t id = 0; id < 64; ++id) {
      if (Has(mask, id)) units.push_back({unit, id});
    }
  }
  // The mutex evaluates this itself when others release it, so Free and FreeAll need not signal
  // anything. The user's own units count as taken too.
  const auto are_free = [&] {
    mutex_.AssertReaderHeld();
    for (const UnitId& unit : units) {
      if (users_.count(unit) != 0) return false;
    }
    return true;
  };
  if (!mutex_.AwaitWithTimeout(absl::Condition(&are_free), timeout)) {
    return ETIMEDOUT;
  }
  for (const UnitId& unit : units) users_[unit] = user;
  return 0;
}

int SimulatedIpu::Allocate(User user, Unit unit, int32_t id) {
  if (!Has(MaskOf(unit), id)) return EINVAL;
  absl::MutexLock lock(&mutex_);
  // An existing entry is left alone, so a unit that is taken gives EBUSY at once, even to its own
  // user.
  return users_.emplace(UnitId(unit, id), user).second ? 0 : EBUSY;
}

int SimulatedIpu::Free(User user, Unit unit, int32_t id) {
  absl::MutexLock lock(&mutex_);
  const int error = Check(user, unit, id);
  if (error != 0) return error;
  Reset({unit, id});
  bound_interrupts_.erase({unit, id});
  users_.erase({unit, id});
  return 0;
}

void SimulatedIpu::FreeAll(User user) {
  // ResetAll locks the mutex itself, so it has to run before the lock is taken here.
  ResetAll(user);
  absl::MutexLock lock(&mutex_);
  for (auto it = users_.begin(); it != users_.end();) {
    if (it->second == user) {
      bound_interrupts_.erase(it->first);
      it = users_.erase(it);
    } else {
      ++it;
    }
  }
}

void SimulatedIpu::ResetAll(User user) {
  absl::MutexLock lock(&mutex_);
  for (const auto& [unit, unit_user] : users_) {
    if (unit_user == user) Reset(unit);
  }
}

void SimulatedIpu::Reset(const UnitId& unit) {
  const int32_t id = unit.second;
  switch (unit.first) {
    case kProcessor:
      units_.processor(id).Reset();
      return;
    case kLineBufferPool:
      for (SimulatedLineBuffer& line_buffer : units_.pools[id].line_buffers) {
        line_buffer = {};
      }
      return;
    case kDmaChannel:
      channels_[id] = {};
      return;
    case kInterrupt:
      // Drops what was raised but not yet taken, so that a later user of this id does not see it.
      raised_.erase(std::remove_if(raised_.begin(), raised_.end(),
                                   [id](const Interrupt& interrupt) {
                                     return interrupt.id == id;
                                   }),
                    raised_.end());
      return;
    case kMipiInputStream:
    case kMipiOutputStream:
    case kPerformanceMonitor:
      return;
  }
}

int SimulatedIpu::UseProcessor(
    User user, int32_t stp_id,
    absl::FunctionRef<int(SimulatedProcessor*)> use) {
  absl::MutexLock lock(&mutex_);
  const int error = Check(user, kProcessor, stp_id);
  return error != 0 ? error : use(&units_.processor(stp_id));
}

int SimulatedIpu::UseLineBufferPool(
    User user, int32_t lbp_id,
    absl::FunctionRef<int(SimulatedLineBufferPool*)> use) {
  absl::MutexLock lock(&mutex_);
  const int error = Check(user, kLineBufferPool, lbp_id);
  return error != 0 ? error : use(&units_.pools[lbp_id]);
}

int SimulatedIpu::WaitForAllProcessorsIdle(User user) {
  absl::MutexLock lock(&mutex_);
  Work();
  for (const auto& [unit, unit_user] : users_) {
    // Work returns only when nothing can go on, so a processor still enabled here is stalled or
    // waits for something, and more time would not help.
    if (unit.first == kProcessor && unit_user == user &&
        units_.processor(unit.second).enabled) {
      return ETIMEDOUT;
    }
  }
  return 0;
}

int SimulatedIpu::SetUpTransfer(User user, int32_t channel_id,
                                const DmaChannelConfig& config, bool auto_start,
                                bool notify) {
  absl::MutexLock lock(&mutex_);
  int error = Check(user, kDmaChannel, channel_id);
  if (error != 0) return error;
  // The pool_id names a processor or a line buffer pool, depending on the terminal. Both ends are
  // checked before the channel changes, so a refused call leaves the earlier set-up in place.
  const auto& address = config.line_buffer_address;
  for (const auto terminal : {config.src_terminal, config.dst_terminal}) {
    if (terminal == common::hardware::DMA_CHANNEL_TERMINAL_STP) {
      error = Check(user, kProcessor, address.pool_id);
    } else if (terminal == common::hardware::DMA_CHANNEL_TERMINAL_LBP) {
      error = Check(user, kLineBufferPool, address.pool_id);
      if (error == 0 &&
          units_.FindLineBuffer(address.pool_id, address.lb_id) == nullptr) {
        error = EINVAL;
      }
    }
    if (error != 0) return error;
  }
  channels_[channel_id].next = {SimulatedTransfer(config), notify};
  return auto_start ? Start(&channels_[channel_id]) : 0;
}

int SimulatedIpu::StartTransfer(User user, int32_t channel_id) {
  absl::MutexLock lock(&mutex_);
  const int error = Check(user, kDmaChannel, channel_id);
  return error != 0 ? error : Start(&channels_[channel_id]);
}

int SimulatedIpu::Start(DmaChannel* channel) {
  if (!channel->next.has_value()) return EINVAL;
  // A copy, so that the same set-up can be started again and replacing it does not touch jobs
  // already queued. A transfer that fails to start is not queued.
  DmaChannel::Job job = *channel->next;
  const int error = job.transfer.Start();
  if (error == 0) channel->started.push_back(std::move(job));
  return error;
}

int SimulatedIpu::ResetDmaChannel(User user, int32_t channel_id) {
  absl::MutexLock lock(&mutex_);
  const int error = Check(user, kDmaChannel, channel_id);
  if (error == 0) Reset({kDmaChannel, channel_id});
  return error;
}

int SimulatedIpu::ReadBack(User user, int32_t channel_id, void* data,
                           size_t size) {
  absl::MutexLock lock(&mutex_);
  const int error = Check(user, kDmaChannel, channel_id);
  if (error != 0) return error;
  std::optional<SimulatedTransfer>& read_back = channels_[channel_id].read_back;
  if (!read_back.has_value()) return EAGAIN;
  read_back->ReadBack(data, size);
  read_back.reset();
  return 0;
}

bool SimulatedIpu::HasReadBack(User user, int32_t channel_id) {
  absl::MutexLock lock(&mutex_);
  return Check(user, kDmaChannel, channel_id) == 0 &&
         channels_[channel_id].read_back.has_value();
}

int SimulatedIpu::BindInterrupt(User user, Unit unit, int32_t id,
                                int32_t interrupt_id) {
  absl::MutexLock lock(&mutex_);
  int error = Check(user, unit, id);
  if (error == 0) error = Check(user, kInterrupt, interrupt_id);
  if (error == 0) bound_interrupts_[{unit, id}] = interrupt_id;
  return error;
}

int SimulatedIpu::UnbindInterrupt(User user, Unit unit, int32_t id) {
  absl::MutexLock lock(&mutex_);
  const int error = Check(user, unit, id);
  if (error != 0) return error;
  return bound_interrupts_.erase({unit, id}) != 0 ? 0 : ENOENT;
}

int SimulatedIpu::WaitForInterrupts(User user, const Wait& wait,
                                    std::vector<Interrupt>* raised) {
  absl::MutexLock lock(&mutex_);
  for (int32_t id = 0; id < common::hardware::kMaxInterrupts; ++id) {
    if (!Has(wait.interrupts, id)) continue;
    const int error = Check(user, kInterrupt, id);
    if (error != 0) return error;
  }
  Work();
  uint64_t seen = 0;
  // Changes seen and raised as it decides, so it must be asked exactly once for each interrupt, in
  // the order they were raised.
  const auto is_taken = [&](const Interrupt& interrupt) {
    // A second one of the same unit waits for the next call.
    if (!Has(wait.interrupts & ~seen, interrupt.id)) return false;
    seen |= imx_hal::InterruptIdToMask(interrupt.id);
    raised->push_back(interrupt);
    return true;
  };
  std::vector<Interrupt> others;
  for (const Interrupt& interrupt : raised_) {
    if (!is_taken(interrupt)) others.push_back(interrupt);
  }
  raised_ = std::move(others);
  // With required 110 and raised_before 010 in binary, a new 100 completes the wait.
  const bool is_complete =
      wait.required != 0 ? (wait.required & ~(seen | wait.raised_before)) == 0
                         : seen != 0;
  // What was taken has left raised_ even when this times out, so a caller that tries again has to
  // carry it over in raised_before.
  return is_complete || (seen & wait.priority) != 0 ? 0 : ETIMEDOUT;
}

// Everyone first gets turns with all_wait false until nobody goes on. Then the flag is set for one
// more round, so that code that reads it can tell that nothing else is moving. If anyone goes on
// in that round, it all starts again; otherwise the flag stays true.
void SimulatedIpu::Work() {
  do {
    units_.all_wait = false;
    while (GiveAllATurn()) {
    }
    units_.all_wait = true;
  } while (GiveAllATurn());
}

bool SimulatedIpu::GiveAllATurn() {
  bool goes_on = false;
  for (int32_t id = 0; id < static_cast<int32_t>(channels_.size()); ++id) {
    goes_on |= RunTransfer(id);
  }
  for (int32_t id = 1; id <= description_.num_stencil_processors; ++id) {
    goes_on |= RunProgram(id);
  }
  return goes_on;
}

bool SimulatedIpu::RunTransfer(int32_t channel_id) {
  DmaChannel& channel = channels_[channel_id];
  if (channel.started.empty()) return false;
  DmaChannel::Job& job = channel.started.front();
  // A transfer that wants places waits until the channel before it has delivered some. The front
  // entry is removed only after Run has succeeded, so that a transfer that has to try again finds
  // the same one.
  if (job.transfer.WantsPlaces()) {
    if (channel.places.empty()) return false;
    job.transfer.SetPlaces(channel.places.front());
  }
  if (!job.transfer.Run(&units_)) return false;
  if (job.transfer.WantsPlaces()) {
    channel.places.pop_front();
  } else if (job.transfer.places().planes() > 0) {
    channels_[channel_id + 1].places.push_back(job.transfer.places());
  }
  time_ns_ += kWorkTimeNs;
  Count(imx_hal::PERFORMANCE_MONITOR_DMA, 0);
  if (job.notify) Raise({kDmaChannel, channel_id}, 0);
  // Here job still refers to the front of the queue, so the result must be copied before pop_front
  // destroys it. An older result not yet read is replaced.
  if (job.transfer.HasReadBack()) channel.read_back = job.transfer;
  channel.started.pop_front();
  return true;
}

bool SimulatedIpu::RunProgram(int32_t stp_id) {
  SimulatedProcessor& processor = units_.processor(stp_id);
  if (!processor.enabled || processor.stalled) return false;
  // Counts turns, including those in which the program only waits.
  if (processor.has_histogram) ++processor.histogram.running;
  const SimulatedProgramState state = run_program_(stp_id, &units_);
  // Returning true here could keep Work going round for ever. Waiting takes no time on the clock
  // either.
  if (state == SimulatedProgramState::kWaits) return false;
  time_ns_ += kWorkTimeNs;
  if (state == SimulatedProgramState::kStalls) {
    // The processor stays enabled, so it does not count as idle, but it gets no turns until
    // stalled is cleared.
    processor.stalled = true;
    Raise({kProcessor, stp_id}, processor.interrupt_payload);
  } else {
    processor.enabled = false;
    Count(imx_hal::PERFORMANCE_MONITOR_STP, stp_id);
  }
  return true;
}

void SimulatedIpu::Raise(const UnitId& unit, uint16_t payload) {
  const auto found = bound_interrupts_.find(unit);
  // Without a binding the interrupt is lost; binding later does not bring it back.
  if (found != bound_interrupts_.end()) {
    raised_.push_back({found->second, time_ns_, 0, payload});
  }
}

int SimulatedIpu::CheckCore(User user, int32_t block, int32_t core_id) const {
  switch (block) {
    case imx_hal::PERFORMANCE_MONITOR_LBP:
      return Check(user, kLineBufferPool, core_id);
    case imx_hal::PERFORMANCE_MONITOR_STP:
      return Check(user, kProcessor, core_id);
    default:
      // Other blocks are owned as a whole, so core_id is not checked for them.
      return Check(user, kPerformanceMonitor, block);
  }
}

int SimulatedIpu::ConfigureCounter(
    User user, const Counter& counter,
    const imx_hal::PerformanceMonitorCounterConfig& config) {
  absl::MutexLock lock(&mutex_);
  const int error = CheckCore(user, std::get<0>(counter), std::get<1>(counter));
  if (error == 0) counters_[counter].config = config;
  return error;
}

int SimulatedIpu::WriteCounter(User user, const Counter& counter,
                               const imx_hal::PerformanceMonitorValue& value) {
  absl::MutexLock lock(&mutex_);
  const int error = CheckCore(user, std::get<0>(counter), std::get<1>(counter));
  if (error == 0) counters_[counter].value = value;
  return error;
}

int SimulatedIpu::ReadCounter(User user, const Counter& counter,
                              imx_hal::PerformanceMonitorValue* value) {
  absl::MutexLock lock(&mutex_);
  const int error = CheckCore(user, std::get<0>(counter), std::get<1>(counter));
  if (error == 0) *value = counters_[counter].value;
  return error;
}

int SimulatedIpu::EnableCounters(User user, int32_t block, int32_t core_id,
                                 bool enable) {
  absl::MutexLock lock(&mutex_);
  const int error = CheckCore(user, block, core_id);
  if (error != 0) return error;
  if (enable) {
    counting_cores_.insert({block, core_id});
  } else {
    counting_cores_.erase({block, core_id});
  }
  return 0;
}

void SimulatedIpu::Count(imx_hal::PerformanceMonitorBlock block,
                         int32_t core_id) {
  // Two switches must be on: the core must be enabled and the counter's mode must not be
  // kDisabled. Every such counter of the core goes up by one. Transfers of all channels count for
  // core 0.
  if (counting_cores_.count({block, core_id}) == 0) return;
  for (auto& [counter, state] : counters_) {
    if (std::get<0>(counter) == block && std::get<1>(counter) == core_id &&
        state.config.mode != imx_hal::PerformanceMonitorMode::kDisabled) {
      ++state.value.count;
    }
  }
}

}  // namespace korvane
