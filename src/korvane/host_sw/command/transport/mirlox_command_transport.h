#ifndef KORVANE_HOST_SW_COMMAND_TRANSPORT_MIRLOX_COMMAND_TRANSPORT_H_
#define KORVANE_HOST_SW_COMMAND_TRANSPORT_MIRLOX_COMMAND_TRANSPORT_H_

#include <algorithm>
#include <array>
#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "absl/base/thread_annotations.h"
#include "absl/strings/string_view.h"
#include "absl/synchronization/mutex.h"
#include "absl/time/time.h"
#include "absl/types/span.h"
#include "korvane/host_sw/command/transport/command_timeouts.h"
#include "korvane/host_sw/command/transport/command_transport_interface.h"
#include "korvane/host_sw/command/transport/job_queue.h"
#include "korvane/host_sw/command/transport/jqs_command_adapter.h"
#include "korvane/host_sw/command/transport/mirlox_memory.h"
#include "korvane/host_sw/hal/ipu_hardware_setup.h"

namespace ipu {

// Reaches the image processor of a Mirlox chip. That has no command processor:
// what concerns memory and the ownership of units is done here, through the
// chip's drivers, and the rest goes to job queues, one for each command queue.
//
// Statuses of what is done here wait for the next one of the chip, so that they
// all come in order.
class MirloxCommandTransport : public CommandTransportInterface {
 public:
  explicit MirloxCommandTransport(const std::string& device_path,
                                  const CommandTimeouts& timeouts = {});
  ~MirloxCommandTransport() override;

  void RegisterStatusHandler(CommandStatusHandlerInterface* handler) override {
    handler_ = handler;
  }
  // Opens the drivers, once, and queues that have broken down. Others remain as
  // they are when it is stopped.
  int Start() override;
  void Stop() override {}
  bool IsWorking() override;
  bool RegisterQueue(uint32_t q_id) override;
  bool UnregisterQueue(uint32_t q_id) override;
  int Send(const CommandMessages& commands, const void* payload,
           uint32_t payload_size) override;
  bool HasPayload() override;
  int ReceivePayload(void* payload, uint32_t payload_size) override;

 private:
  // The chip has one queue less than the host.
  static constexpr uint32_t kNumJobQueues = kMaxQueues - 1;

  // Of processors, line buffer pools and DMA channels.
  using CoreMasks = std::array<uint64_t, 3>;
  static constexpr CoreMasks kAllCores = {~uint64_t{0}, ~uint64_t{0},
                                          ~uint64_t{0}};

  struct LocalStatus {
    CommandStatusMessage status;
    std::string payload;
  };
  // What the chip has to answer. Long reads and writes have several.
  struct Record {
    uint64_t command_id;
    bool is_last;
    bool is_ignored = false;  // Another one has failed for the command.
    // For waits: the interrupts as they were bound then, and how long they
    // take.
    std::shared_ptr<const JqsCommandAdapter> adapter = nullptr;
    absl::Duration timeout = {};
  };
  struct Queue {
    bool IsBroken() const {
      return is_registered && (jobs == nullptr || jobs->IsBroken());
    }
    // Nobody will know the buffers whose statuses are still here.
    void Clear(std::vector<int32_t>* lost_buffers) {
      may_be_busy |= std::any_of(
          records.begin(), records.end(),
          [](const Record& record) { return record.adapter != nullptr; });
      for (const LocalStatus& local : local_statuses) {
        if (!local.status.has_buf_alloc()) continue;
        lost_buffers->push_back(local.status.buf_alloc().handle());
      }
      local_statuses.clear();
      records.clear();
      data.clear();
    }

    bool is_registered = false;
    CoreMasks cores = {};
    bool may_be_busy = false;  // With what a wait has not seen the end of.
    std::shared_ptr<JobQueue> jobs;
    std::deque<LocalStatus> local_statuses;
    std::deque<Record> records;  // Their ids at the chip end before next_id.
    uint32_t next_id = 1;
    std::string data;  // Of the read that is half answered.
  };

  int ReopenQueues();
  // Numbers the records of a command, and remembers them.
  void Register(const CommandMessage& command, absl::Span<char> records,
                Queue* queue) ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  // Until those of a queue are answered, or should be.
  void AwaitWaits(uint32_t q_id) ABSL_LOCKS_EXCLUDED(mutex_);

  // Does it, or appends what the chip has to do. False if there is no status.
  bool Perform(uint32_t q_id, const CommandMessage& command,
               absl::string_view payload, std::string* records,
               LocalStatus* local) ABSL_LOCKS_EXCLUDED(mutex_);
  int PerformBufferCommand(const CommandMessage& command,
                           absl::string_view payload, LocalStatus* local);
  // Waits for those that other queues or processes have.
  int AllocateCores(uint32_t q_id,
                    const CommandMessage::IpuAcquireResources& wanted);
  // False, with errno, if the driver has not given them in time.
  bool RequestCores(const CoreMasks& cores, absl::Time deadline) const;
  // The driver can only free all of them. So the last queue that has some does;
  // until then, other queues can have those that nobody uses any more, unless
  // something may still be under way there.
  void FreeCores(uint32_t q_id, const CoreMasks& cores);
  bool AreUsed(const CoreMasks& cores) const ABSL_SHARED_LOCKS_REQUIRED(mutex_);

  void OnStatus(uint32_t q_id, absl::string_view record);
  void OnBreak(uint32_t q_id);
  // The status of a whole command, or nothing.
  std::optional<CommandStatusMessage> TakeStatus(absl::string_view record,
                                                 Queue* queue)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  void Deliver(uint32_t q_id, LocalStatus status)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(delivery_mutex_);

  const std::string device_path_;
  const CommandTimeouts timeouts_;
  CommandStatusHandlerInterface* handler_ = nullptr;
  imx_hal::IpuHardwareSetup setup_;
  int ipu_fd_ = -1;
  std::unique_ptr<MirloxMemory> memory_;  // Null until started.

  // One status after the other. Taken first, and held while the handler works.
  absl::Mutex delivery_mutex_;
  std::string payload_;  // Of the status that is being delivered.

  absl::Mutex mutex_;
  JqsCommandAdapter adapter_ ABSL_GUARDED_BY(mutex_);
  std::array<Queue, kNumJobQueues> queues_ ABSL_GUARDED_BY(mutex_);
  CoreMasks cores_ ABSL_GUARDED_BY(mutex_) = {};  // That the driver has given.
  CoreMasks busy_cores_ ABSL_GUARDED_BY(mutex_) = {};  // Nobody's, not idle.
  std::vector<int32_t> lost_buffers_ ABSL_GUARDED_BY(mutex_);
};

}  // namespace ipu

#endif  // KORVANE_HOST_SW_COMMAND_TRANSPORT_MIRLOX_COMMAND_TRANSPORT_H_
