#ifndef KORVANE_HOST_SW_COMMAND_TRANSPORT_SIMULATED_MIRLOX_CHIP_H_
#define KORVANE_HOST_SW_COMMAND_TRANSPORT_SIMULATED_MIRLOX_CHIP_H_

#include <atomic>
#include <cstdint>
#include <functional>
#include <map>
#include <string>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "korvane/simulator/simulated_ipu.h"
#include "platform/simulated_device_node.h"

namespace ipu {

// A Mirlox chip with its drivers, for tests: the nodes "/dev/ipu",
// "/dev/qd-dram" and "/dev/qdx-pcie-dma", in front of a simulated image
// processor. It reads job queues by offsets of its own and answers every
// command. Any thread may call.
class SimulatedMirloxChip {
 public:
  using Fault = std::function<void(std::string* status)>;

  // The image processor must live longer.
  explicit SimulatedMirloxChip(korvane::SimulatedIpu* ipu);

  // As capabilities say it. Hosts have much patience with emulators.
  void SetIsEmulator(bool is_emulator);
  // Changes the bytes of the next status. It may ask for the one after that.
  void SpoilNextStatus(Fault fault);
  void FailWrites(int error);
  void SetMaxReadSize(size_t size);
  // Job queues and the image processor's driver ask it before each call, which
  // a signal may interrupt.
  void SetSignals(std::function<bool()> is_interrupted);

 private:
  class Record;
  class IpuFile;
  class JobQueueFile;
  class MemoryFile;
  class CopyFile;

  bool IsInterrupted() ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  // Returns the bytes of the status.
  std::string Perform(const Record& command);
  // Returns 0 or a positive errno, and appends results.
  int Perform(uint32_t type, const Record& command, std::string* result);
  int SetUpTransfer(const Record& command);
  int SetUpLineBuffer(const Record& command);
  int WaitForInterrupts(const Record& command, std::string* result);
  int UseMemory(uint32_t type, const Record& command, std::string* result);
  int UseCounter(uint32_t type, const Record& command, std::string* result);
  void FreeCores();

  korvane::SimulatedIpu* const ipu_;
  std::atomic<bool> is_emulator_ = true;
  absl::Mutex mutex_;
  std::map<int32_t, int> buffers_
      ABSL_GUARDED_BY(mutex_);  // Descriptors by id.
  int32_t last_buffer_id_ ABSL_GUARDED_BY(mutex_) = 0;
  Fault fault_ ABSL_GUARDED_BY(mutex_);
  int write_error_ ABSL_GUARDED_BY(mutex_) = 0;
  std::function<bool()> is_interrupted_ ABSL_GUARDED_BY(mutex_);
  size_t max_read_size_ ABSL_GUARDED_BY(mutex_) = SIZE_MAX;

  const platform::SimulatedDeviceNode ipu_node_;
  const platform::SimulatedDeviceNode memory_node_;
  const platform::SimulatedDeviceNode copy_node_;
};

}  // namespace ipu

#endif  // KORVANE_HOST_SW_COMMAND_TRANSPORT_SIMULATED_MIRLOX_CHIP_H_
