#ifndef KORVANE_HOST_SW_COMMAND_TRANSPORT_MIRLOX_COMMAND_TRANSPORT_H_
#define KORVANE_HOST_SW_COMMAND_TRANSPORT_MIRLOX_COMMAND_TRANSPORT_H_

#include <array>
#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "absl/base/thread_annotations.h"
#include "absl/strings/string_view.h"
#include "absl/synchronization/mutex.h"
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
  int Start() override;
  void Stop() override {}
  bool RegisterQueue(uint32_t q_id) override;
  bool UnregisterQueue(uint32_t q_id) override;
  int Send(const CommandMessages& commands, const void* payload,
           uint32_t payload_size) override;
  bool HasPayload() override;
  int ReceivePayload(void* payload, uint32_t payload_size) override;

 private:
  // The chip has one queue less than the host.
  static constexpr uint32_t kNumJobQueues = kMaxQueues - 1;

  struct LocalStatus {
    CommandStatusMessage status;
    std::string payload;
  };
  // A command that went out in several pieces.
  struct Pieces {
    int num_unanswered = 0;
    std::string data;  // That has been read.
  };
  struct Queue {
    // Nobody will know the buffers whose statuses are still here.
    void Clear(std::vector<int32_t>* lost_buffers) {
      for (const LocalStatus& local : local_statuses) {
        if (!local.status.has_buf_alloc()) continue;
        lost_buffers->push_back(local.status.buf_alloc().handle());
      }
      local_statuses.clear();
      pieces.clear();
    }

    bool has_cores = false;
    std::shared_ptr<JobQueue> jobs;
    std::deque<LocalStatus> local_statuses;
    uint64_t last_id = 0;
    std::map<uint64_t, Pieces> pieces;  // By command.
  };

  // Does it, or appends what the chip has to do. False if there is no status.
  bool Perform(uint32_t q_id, const CommandMessage& command,
               absl::string_view payload, std::string* records,
               LocalStatus* local) ABSL_LOCKS_EXCLUDED(mutex_);
  int PerformBufferCommand(const CommandMessage& command,
                           absl::string_view payload, LocalStatus* local);
  int AllocateCores(uint32_t q_id,
                    const CommandMessage::IpuAcquireResources& wanted);
  // The driver can only free all of them. So the last queue that has some does.
  void FreeCores(uint32_t q_id);

  void OnStatus(uint32_t q_id, absl::string_view record);
  void OnBreak(uint32_t q_id);
  // Whether the command is answered, and not just a piece of it.
  static bool CompletePieces(Queue* queue, CommandStatusMessage* status);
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
  std::vector<int32_t> lost_buffers_ ABSL_GUARDED_BY(mutex_);
};

}  // namespace ipu

#endif  // KORVANE_HOST_SW_COMMAND_TRANSPORT_MIRLOX_COMMAND_TRANSPORT_H_
