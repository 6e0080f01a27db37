#ifndef KORVANE_SIMULATOR_SIMULATED_IPU_H_
#define KORVANE_SIMULATOR_SIMULATED_IPU_H_

#include <cstddef>
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <tuple>
#include <utility>
#include <vector>

#include "absl/base/thread_annotations.h"
#include "absl/functional/function_ref.h"
#include "absl/synchronization/mutex.h"
#include "absl/time/time.h"
#include "korvane/compiler/hardware_setup/known_ipus.h"
#include "korvane/interfaces/hardware/dma_channel_config.h"
#include "korvane/interfaces/hardware/hal_types.h"
#include "korvane/interfaces/hardware/hw_config.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "korvane/simulator/simulated_transfer.h"
#include "korvane/simulator/simulated_units.h"

namespace korvane {

// What a program did when it was its turn.
enum class SimulatedProgramState {
  kWaits,   // For a line buffer. It gets another turn.
  kStalls,  // It raised its processor's interrupt and wants to be resumed.
  kEnds,
};

// An image processor for tests. Stand-ins for its drivers and chips are in
// front of it and pass on what their peers ask for; SimulatedIpuDriver is one.
//
// It works when somebody waits or asks: then it does whatever was started,
// until nothing can go on. An interrupt that has not been raised by then never
// comes, so a wait for it times out at once. Units belong to users, who may
// only touch their own.
//
// Functions that return an int return 0 or what errno would be. Any thread may
// call.
class SimulatedIpu {
 public:
  using User = const void*;  // Anything that has an address.

  enum Unit : int32_t {
    kProcessor = 0,  // Count from 1, as everywhere.
    kLineBufferPool = 1,
    kDmaChannel = 2,
    kInterrupt = 3,
    kMipiInputStream = 4,
    kMipiOutputStream = 5,
    kPerformanceMonitor = 6,  // By PerformanceMonitorBlock.
  };

  struct Interrupt {
    int32_t id;
    int64_t timestamp_ns;
    int32_t error;
    uint16_t payload;
  };

  // Gives a started program a turn, with all units for itself.
  using ProgramRunner =
      std::function<SimulatedProgramState(int32_t stp_id, SimulatedUnits*)>;

  explicit SimulatedIpu(Chip chip);

  const common::hardware::HwConfig& config() const { return config_; }
  const common::hardware::IpuDescription& description() const {
    return description_;
  }
  // By default, programs end at once.
  void SetProgramRunner(ProgramRunner runner);
  // For tests, while nobody uses the image processor.
  SimulatedUnits& units() ABSL_NO_THREAD_SAFETY_ANALYSIS { return units_; }
  int64_t GetTimeNs();  // Since its start.

  // All or nothing, by masks of ids. Waits for other users until the time is
  // up.
  using Masks = std::vector<std::pair<Unit, uint64_t>>;
  int Allocate(User user, const Masks& masks, absl::Duration timeout);
  int Allocate(User user, Unit unit, int32_t id);
  int Free(User user, Unit unit, int32_t id);
  void FreeAll(User user);
  // Interrupts remain bound.
  void ResetAll(User user);
  // 0 if the unit exists and is the user's.
  int CheckUser(User user, Unit unit, int32_t id);

  // Lets a user work on a unit. Returns what the function does.
  int UseProcessor(User user, int32_t stp_id,
                   absl::FunctionRef<int(SimulatedProcessor*)> use);
  int UseLineBufferPool(User user, int32_t lbp_id,
                        absl::FunctionRef<int(SimulatedLineBufferPool*)> use);
  int WaitForAllProcessorsIdle(User user);

  // A transfer may be set up again while earlier ones are under way. Without
  // `notify`, it raises no interrupt.
  int SetUpTransfer(User user, int32_t channel_id,
                    const common::hardware::DmaChannelConfig& config,
                    bool auto_start, bool notify);
  int StartTransfer(User user, int32_t channel_id);
  int ResetDmaChannel(User user, int32_t channel_id);
  // What came for memory that is not shared. EAGAIN if nothing has.
  int ReadBack(User user, int32_t channel_id, void* data, size_t size);
  bool HasReadBack(User user, int32_t channel_id);

  // For DMA channels, processors and streams; others raise none. ENOENT if
  // there is none to unbind.
  int BindInterrupt(User user, Unit unit, int32_t id, int32_t interrupt_id);
  int UnbindInterrupt(User user, Unit unit, int32_t id);
  // Takes what has been raised. Succeeds when that has priority, or when all
  // that is required has been raised, now or before. If nothing is, anything
  // will do.
  struct Wait {
    uint64_t interrupts = 0;
    uint64_t required = 0;
    uint64_t priority = 0;
    uint64_t raised_before = 0;
  };
  int WaitForInterrupts(User user, const Wait& wait,
                        std::vector<Interrupt>* raised);

  // Counters of enabled cores count what the core finishes: transfers or
  // programs. The other blocks have nothing to count.
  using Counter =
      std::tuple<int32_t, int32_t, int32_t>;  // Block, core, number.
  int ConfigureCounter(User user, const Counter& counter,
                       const imx_hal::PerformanceMonitorCounterConfig& config);
  int WriteCounter(User user, const Counter& counter,
                   const imx_hal::PerformanceMonitorValue& value);
  int ReadCounter(User user, const Counter& counter,
                  imx_hal::PerformanceMonitorValue* value);
  int EnableCounters(User user, int32_t block, int32_t core_id, bool enable);

 private:
  using UnitId = std::pair<Unit, int32_t>;

  struct DmaChannel {
    struct Job {
      SimulatedTransfer transfer;
      bool notify;
    };
    std::optional<Job> next;  // As it was set up last.
    std::deque<Job> started;
    std::deque<SimulatedImage> places;  // From the channel before it.
    std::optional<SimulatedTransfer> read_back;
  };
  struct CounterState {
    imx_hal::PerformanceMonitorCounterConfig config;
    imx_hal::PerformanceMonitorValue value;
  };

  uint64_t MaskOf(Unit unit) const;
  int Check(User user, Unit unit, int32_t id) const
      ABSL_SHARED_LOCKS_REQUIRED(mutex_);
  int CheckCore(User user, int32_t block, int32_t core_id) const
      ABSL_SHARED_LOCKS_REQUIRED(mutex_);
  void Reset(const UnitId& unit) ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  int Start(DmaChannel* channel) ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);

  // Does whatever was started, as far as that is possible.
  void Work() ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  // False if all wait.
  bool GiveAllATurn() ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  bool RunTransfer(int32_t channel_id) ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  bool RunProgram(int32_t stp_id) ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  void Raise(const UnitId& unit, uint16_t payload)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  void Count(imx_hal::PerformanceMonitorBlock block, int32_t core_id)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);

  const common::hardware::HwConfig config_;
  const common::hardware::IpuDescription description_;
  absl::Mutex mutex_;
  ProgramRunner run_program_ ABSL_GUARDED_BY(mutex_);
  int64_t time_ns_ ABSL_GUARDED_BY(mutex_) = 0;
  SimulatedUnits units_ ABSL_GUARDED_BY(mutex_);
  std::vector<DmaChannel> channels_ ABSL_GUARDED_BY(mutex_);
  std::map<UnitId, User> users_ ABSL_GUARDED_BY(mutex_);
  std::map<UnitId, int32_t> bound_interrupts_ ABSL_GUARDED_BY(mutex_);
  std::vector<Interrupt> raised_ ABSL_GUARDED_BY(mutex_);
  std::map<Counter, CounterState> counters_ ABSL_GUARDED_BY(mutex_);
  std::set<std::pair<int32_t, int32_t>> counting_cores_ ABSL_GUARDED_BY(mutex_);
};

}  // namespace korvane

#endif  // KORVANE_SIMULATOR_SIMULATED_IPU_H_
