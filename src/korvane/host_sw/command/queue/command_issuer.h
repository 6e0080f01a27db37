#ifndef KORVANE_HOST_SW_COMMAND_QUEUE_COMMAND_ISSUER_H_
#define KORVANE_HOST_SW_COMMAND_QUEUE_COMMAND_ISSUER_H_

#include <array>
#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <vector>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "absl/time/time.h"
#include "korvane/host_sw/command/proto/command.pb.h"
#include "korvane/host_sw/command/queue/command_recorder.h"
#include "korvane/host_sw/command/queue/command_state.h"
#include "korvane/host_sw/command/transport/command_transport_interface.h"

namespace ipu {

// How a command went, as its creator sees it.
enum class CommandResult : int32_t {
  kSuccess = 0,
  kInvalid = 1,
  kFailed = 2,
  kTimedOut = 3,
  kInternal = 4,  // Also before anything is known.
  kCancelled = 5,
};

// Sends the commands of all queues, and finds out which of them each status
// answers. Users see CommandQueue, which is in front of it.
//
// A queue's commands get ascending numbers, and their statuses come in that
// order. The status of one command also speaks for those before it that have
// none: they have succeeded, unless they should have brought results.
//
// Any thread may call, except that queues are freed only outside of callbacks.
// Callbacks run when a command is over, whatever became of it, without a lock;
// then those who wait for it wake up.
class CommandIssuer : private CommandStatusHandlerInterface {
 public:
  // Null if the transport does not start. The recorder must live longer.
  static std::unique_ptr<CommandIssuer> Start(
      std::unique_ptr<CommandTransportInterface> transport,
      CommandRecorder* recorder);
  // All queues must be free.
  ~CommandIssuer() override;
  CommandIssuer(const CommandIssuer&) = delete;
  CommandIssuer& operator=(const CommandIssuer&) = delete;

  // Nothing if all are taken.
  std::optional<uint32_t> AllocateQueue();
  // Cancels its commands. The numbers of the next user's go on from there.
  void FreeQueue(uint32_t q_id);

  void Enqueue(uint32_t q_id, std::shared_ptr<CommandState> command);
  // Sends what is enqueued. False if the transport refuses some; that has
  // failed.
  bool Flush(uint32_t q_id);
  // False when the time is up. A command that was not flushed is not waited
  // for.
  bool Wait(const CommandState& command, absl::Duration timeout);
  // Afterwards, nobody reads or writes the creator's data any more. Does
  // nothing to a command that is over.
  void Cancel(CommandState* command);
  CommandResult GetResult(const CommandState& command);

 private:
  using Commands = std::vector<std::shared_ptr<CommandState>>;

  struct Queue {
    std::deque<std::shared_ptr<CommandState>> enqueued;
    std::deque<std::shared_ptr<CommandState>> sent;  // By ascending id.
    uint64_t next_id = 1;
    // Batches that are being sent, and such whose commands are being finished.
    int num_busy_batches = 0;
    // Statuses may come before their commands are recorded. Then they wait.
    bool is_sending = false;
    std::vector<CommandStatusMessages> early_statuses;
  };

  CommandIssuer(std::unique_ptr<CommandTransportInterface> transport,
                CommandRecorder* recorder);

  void OnReceive(const CommandStatusMessages& statuses) override;
  void OnBreak(uint32_t q_id_mask) override;

  // Moves enqueued commands into a batch, and cancelled ones to `finished`.
  // None may be left for the batch.
  Commands MakeBatch(uint32_t q_id, CommandMessages* batch, Commands* finished)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  // False if the transport refuses it.
  bool SendBatch(const CommandMessages& batch, const Commands& commands,
                 Commands* finished) ABSL_LOCKS_EXCLUDED(mutex_);

  // Applies a batch of statuses. Returns the command that still needs the bytes
  // beside it, if any.
  CommandState* ApplyStatuses(const CommandStatusMessages& statuses,
                              Commands* finished)
      ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  // Finishes the queue's oldest command that was sent.
  void FinishFirst(Queue* queue, const CommandStatusMessage& status,
                   Commands* finished) ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  void ReceivePayload(CommandState* command) ABSL_LOCKS_EXCLUDED(mutex_);
  void RunCallbacks(const Commands& finished) ABSL_LOCKS_EXCLUDED(mutex_);
  void Record(const CommandStatusMessages& statuses)
      ABSL_LOCKS_EXCLUDED(mutex_);

  CommandRecorder* const recorder_;

  // Each queue sends one batch after the other, however long that takes. Taken
  // first.
  std::array<absl::Mutex, kMaxQueues> send_mutexes_;
  absl::Mutex mutex_;  // Never held while the transport works.
  std::array<Queue, kMaxQueues> queues_ ABSL_GUARDED_BY(mutex_);
  uint32_t free_queues_ ABSL_GUARDED_BY(mutex_) = ~uint32_t{0};  // A mask.

  const std::unique_ptr<CommandTransportInterface>
      transport_;  // Last: its threads use the rest.
};

}  // namespace ipu

#endif  // KORVANE_HOST_SW_COMMAND_QUEUE_COMMAND_ISSUER_H_
