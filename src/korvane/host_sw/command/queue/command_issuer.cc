/*
 * Commands move from a queue's `enqueued` list to its `sent` list when Flush() builds a batch, and
 * leave `sent` when a status, a break, a refused send or FreeQueue() finishes them. Whoever takes
 * commands off a list collects them in a local `finished` vector under `mutex_`, then runs their
 * callbacks after releasing it. `num_busy_batches` counts the work that goes on without the lock,
 * so that FreeQueue() can wait for it. The phase of a command tells Wait() and Cancel() when its
 * creator may go on.
 */
#include "korvane/host_sw/command/queue/command_issuer.h"

#include <algorithm>
#include <utility>

#include "absl/numeric/bits.h"
#include "base/check.h"
#include "base/log.h"

namespace ipu {
namespace {

using Phase = CommandState::Phase;

std::string Describe(const CommandState& command) {
  return command.message.ShortDebugString();
}

// For a command that a later one's status speaks for.
CommandStatusMessage MakeMissingStatus(const CommandState& command) {
  CommandStatusMessage status;
  status.set_cmd_id(command.id);
  status.set_error(command.has_results() ? CommandStatusMessage::ERROR_INTERNAL
                                         : CommandStatusMessage::ERROR_NONE);
  // A cancelled command has nobody waiting for its results, so their absence is not logged.
  if (command.has_results() && command.phase != Phase::kCancelled) {
    LOG(ERROR) << "No status received for command expecting "
               << (command.read_size != 0 ? "a payload." : "one.")
               << " Command: " << Describe(command);
  }
  return status;
}

// For memory whose creator has given up.
std::shared_ptr<CommandState> MakeFree(int32_t handle) {
  auto command = std::make_shared<CommandState>();
  command->message.set_type(CommandMessage::BUFFER_FREE);
  command->message.mutable_buf_free()->set_handle(handle);
  // Set directly, since this command goes onto the list without Enqueue(), which would lock
  // `mutex_` again.
  command->phase = Phase::kEnqueued;
  return command;
}

}  // namespace

std::unique_ptr<CommandIssuer> CommandIssuer::Start(
    std::unique_ptr<CommandTransportInterface> transport,
    CommandRecorder* recorder) {
  // The move below empties `transport`, so the pointer is kept for Start().
  CommandTransportInterface* const started = transport.get();
  std::unique_ptr<CommandIssuer> issuer(
      new CommandIssuer(std::move(transport), recorder));
  if (started->Start() == 0) return issuer;
  LOG(ERROR) << "Failed to start command transport.";
  return nullptr;
}

CommandIssuer::CommandIssuer(
    std::unique_ptr<CommandTransportInterface> transport,
    CommandRecorder* recorder)
    : recorder_(recorder), transport_(std::move(transport)) {
  // Registered before Start() is called, so that the first status already finds its handler.
  transport_->RegisterStatusHandler(this);
}

CommandIssuer::~CommandIssuer() { transport_->Stop(); }

std::optional<uint32_t> CommandIssuer::AllocateQueue() {
  uint32_t q_id;
  {
    absl::MutexLock lock(&mutex_);
    if (free_queues_ == 0) {
      LOG(ERROR) << "AllocateQueue error: out of queues";
      return std::nullopt;
    }
    // Takes the lowest free queue: a mask of 0b1100 gives queue 2 and leaves 0b1000. The bit is
    // cleared before the lock is released, so no other caller gets the same queue while the
    // transport registers it.
    q_id = absl::countr_zero(free_queues_);
    free_queues_ &= ~(uint32_t{1} << q_id);
  }
  if (transport_->RegisterQueue(q_id)) return q_id;
  absl::MutexLock lock(&mutex_);
  free_queues_ |= uint32_t{1} << q_id;
  return std::nullopt;
}

void CommandIssuer::FreeQueue(uint32_t q_id) {
  // This may wait for a thread that brings statuses, and so for the mutex.
  if (!transport_->UnregisterQueue(q_id)) {
    LOG(ERROR) << "Queue " << q_id << " was not registered";
  }
  Commands finished;
  {
    absl::MutexLock lock(&mutex_);
    // A set bit means free, so an allocated queue must show 0 here.
    CHECK_EQ(free_queues_ >> q_id & 1, 0u)
        << "FreeQueue error: Trying to free an unallocated queue";
    Queue& queue = queues_[q_id];
    const auto is_idle = [&queue] { return queue.num_busy_batches == 0; };
    // Await() releases `mutex_` while it waits, so senders and receivers can finish. OnReceive()
    // and OnBreak() keep their count while callbacks run, which is why a callback must not free a
    // queue.
    mutex_.Await(absl::Condition(&is_idle));
    // Sent commands are older than enqueued ones, so callbacks run in the order of enqueueing.
    for (auto* const commands : {&queue.sent, &queue.enqueued}) {
      for (auto& command : *commands) {
        command->phase = Phase::kCancelled;
        finished.push_back(std::move(command));
      }
      commands->clear();
    }
  }
  RunCallbacks(finished);
  // The queue becomes available only after the callbacks, so its next user never overlaps with
  // them.
  absl::MutexLock lock(&mutex_);
  free_queues_ |= uint32_t{1} << q_id;
}

void CommandIssuer::Enqueue(uint32_t q_id,
                            std::shared_ptr<CommandState> command) {
  absl::MutexLock lock(&mutex_);
  // Each command can be enqueued once, because nothing here sets the phase back to kCreated.
  CHECK(command->phase == Phase::kCreated) << "Sent before";
  command->phase = Phase::kEnqueued;
  queues_[q_id].enqueued.push_back(std::move(command));
}

bool CommandIssuer::Flush(uint32_t q_id) {
  Commands finished;
  bool is_sent = true;
  {
    // Held across building and sending, so that batches of a queue reach the transport in the
    // order of their ids. It is released before the callbacks run, so these may flush the same
    // queue.
    absl::MutexLock sending(&send_mutexes_[q_id]);
    while (is_sent) {
      CommandMessages batch;
      Commands commands;
      {
        absl::MutexLock lock(&mutex_);
        if (queues_[q_id].enqueued.empty()) break;
        commands = MakeBatch(q_id, &batch, &finished);
      }
      // After a refusal the loop ends, and commands not yet in a batch stay enqueued for the next
      // Flush().
      is_sent = SendBatch(batch, commands, &finished);
    }
  }
  RunCallbacks(finished);
  return is_sent;
}

// A batch carries the bytes of one command at most.
CommandIssuer::Commands CommandIssuer::MakeBatch(uint32_t q_id,
                                                 CommandMessages* batch,
                                                 Commands* finished) {
  Queue& queue = queues_[q_id];
  Commands commands;
  bool has_payload = false;
  for (; !queue.enqueued.empty(); queue.enqueued.pop_front()) {
    std::shared_ptr<CommandState>& command = queue.enqueued.front();
    if (command->phase == Phase::kCancelled) {
      // The loop's pop_front() then removes the emptied pointer. No id is used up.
      finished->push_back(std::move(command));
      continue;
    }
    // The first command with bytes sets the flag and passes; the second one stops the batch and
    // stays in front. If the first and third of three commands write, the batches are {1, 2} and
    // {3}.
    if (command->write_size != 0 && std::exchange(has_payload, true)) break;
    // Numbering at this point keeps `sent` sorted by id, which the binary search in
    // ApplyStatuses() relies on.
    command->id = queue.next_id++;
    command->phase = Phase::kSent;
    // Makes Cancel() wait until the transport no longer needs `write_data`.
    command->is_being_sent = true;
    command->message.set_cmd_id(command->id);
    CommandMessage* const message = batch->add_cmds();
    message->Swap(&command->message);
    // What is left is for the log.
    command->message.set_cmd_id(command->id);
    command->message.set_type(message->type());
    // Listed before the transport sees the batch, because its status can arrive while Send() is
    // still running.
    queue.sent.push_back(command);
    commands.push_back(std::move(command));
  }
  batch->set_q_id(q_id);
  ++queue.num_busy_batches;
  queue.is_sending = true;
  return commands;
}

bool CommandIssuer::SendBatch(const CommandMessages& batch,
                              const Commands& commands, Commands* finished) {
  const void* payload = nullptr;
  uint32_t payload_size = 0;
  for (const auto& command : commands) {
    if (command->write_size == 0) continue;
    payload = command->write_data;
    payload_size = command->write_size;
  }
  const int result = transport_->Send(batch, payload, payload_size);
  if (result < 0) {
    LOG(ERROR) << "Failed to send message to command processor. Error: "
               << result;
  }

  absl::MutexLock lock(&mutex_);
  Queue& queue = queues_[batch.q_id()];
  queue.is_sending = false;
  // Commands are recorded first, then the statuses that Record() held back, so the recording never
  // shows an answer before its command.
  if (result >= 0) recorder_->RecordCommands(batch);
  for (const CommandStatusMessages& statuses : queue.early_statuses) {
    recorder_->RecordStatuses(statuses);
  }
  queue.early_statuses.clear();
  --queue.num_busy_batches;
  for (const auto& command : commands) {
    command->is_being_sent = false;
    if (result >= 0) continue;
    // Some may have had their statuses all the same.
    const auto found = std::find(queue.sent.begin(), queue.sent.end(), command);
    // Not in the list means that OnReceive() or OnBreak() has taken the command and runs its
    // callback.
    if (found == queue.sent.end()) continue;
    queue.sent.erase(found);
    // A cancelled command keeps its phase, but its callback still has to run.
    if (command->phase == Phase::kSent) {
      command->phase = Phase::kCompleting;
      command->error = CommandStatusMessage::ERROR_FAILED;
    }
    finished->push_back(command);
  }
  return result >= 0;
}

bool CommandIssuer::Wait(const CommandState& command, absl::Duration timeout) {
  absl::MutexLock lock(&mutex_);
  // kCompleting does not count as over, since the payload or the callback may still be under way.
  const auto is_over = [&command] {
    return command.phase != Phase::kSent && command.phase != Phase::kCompleting;
  };
  return mutex_.AwaitWithTimeout(absl::Condition(&is_over), timeout);
}

void CommandIssuer::Cancel(CommandState* command) {
  absl::MutexLock lock(&mutex_);
  // The command stays on its list. MakeBatch() drops it if it was not sent; otherwise its status
  // is still matched to it.
  if (command->phase == Phase::kEnqueued || command->phase == Phase::kSent) {
    command->phase = Phase::kCancelled;
  }
  // While a command is completing, ReceivePayload() may write to `read_data`; while it is being
  // sent, the transport may read `write_data`.
  const auto is_unused = [command] {
    return command->phase != Phase::kCompleting && !command->is_being_sent;
  };
  mutex_.Await(absl::Condition(&is_unused));
}

CommandResult CommandIssuer::GetResult(const CommandState& command) {
  absl::MutexLock lock(&mutex_);
  // Checked first, because cancelling leaves `error` untouched.
  if (command.phase == Phase::kCancelled) return CommandResult::kCancelled;
  switch (command.error) {
    case CommandStatusMessage::ERROR_NONE:
      return CommandResult::kSuccess;
    case CommandStatusMessage::ERROR_INVALID:
      return CommandResult::kInvalid;
    case CommandStatusMessage::ERROR_FAILED:
      return CommandResult::kFailed;
    case CommandStatusMessage::ERROR_TIMEOUT:
      return CommandResult::kTimedOut;
    default:
      return CommandResult::kInternal;
  }
}

void CommandIssuer::OnBreak(uint32_t q_id_mask) {
  Commands finished;
  {
    absl::MutexLock lock(&mutex_);
    for (uint32_t q_id = 0; q_id < kMaxQueues; ++q_id) {
      // Raised for queues outside the mask too, because the last loop lowers the count of every
      // queue.
      ++queues_[q_id].num_busy_batches;
      // A mask of 0b101 fails what was sent on queues 0 and 2. Enqueued commands are left alone.
      if ((q_id_mask >> q_id & 1) == 0) continue;
      for (auto& command : queues_[q_id].sent) {
        if (command->phase == Phase::kSent) {
          command->phase = Phase::kCompleting;
          command->error = CommandStatusMessage::ERROR_FAILED;
        }
        finished.push_back(std::move(command));
      }
      queues_[q_id].sent.clear();
    }
  }
  RunCallbacks(finished);
  absl::MutexLock lock(&mutex_);
  for (Queue& queue : queues_) --queue.num_busy_batches;
}

void CommandIssuer::OnReceive(const CommandStatusMessages& statuses) {
  const uint32_t q_id = statuses.q_id();
  // The id comes from the message and is used as an index from here on.
  if (q_id >= kMaxQueues) {
    LOG(ERROR) << "OnReceive error: received status with invalid q_id: "
               << q_id;
    return;
  }
  Commands finished;
  CommandState* reader;
  {
    absl::MutexLock lock(&mutex_);
    // Keeps FreeQueue() waiting until the payload is read and the callbacks have run.
    ++queues_[q_id].num_busy_batches;
    reader = ApplyStatuses(statuses, &finished);
  }
  // Comes before the callbacks, so that they find the bytes in place. `finished` keeps the command
  // alive meanwhile.
  if (reader != nullptr) ReceivePayload(reader);
  RunCallbacks(finished);
  {
    absl::MutexLock lock(&mutex_);
    --queues_[q_id].num_busy_batches;
  }
  Record(statuses);
}

void CommandIssuer::Record(const CommandStatusMessages& statuses) {
  if (!recorder_->IsEnabled()) return;
  absl::MutexLock lock(&mutex_);
  Queue& queue = queues_[statuses.q_id()];
  // SendBatch() has yet to record the commands, so it will record this status after them.
  if (queue.is_sending) {
    queue.early_statuses.push_back(statuses);
  } else {
    recorder_->RecordStatuses(statuses);
  }
}

CommandState* CommandIssuer::ApplyStatuses(
    const CommandStatusMessages& statuses, Commands* finished) {
  Queue& queue = queues_[statuses.q_id()];
  CommandState* reader = nullptr;
  for (const CommandStatusMessage& status : statuses.statuses()) {
    const auto answered = std::lower_bound(
        queue.sent.begin(), queue.sent.end(), status.cmd_id(),
        [](const auto& command, uint64_t id) { return command->id < id; });
    if (answered == queue.sent.end() || (*answered)->id != status.cmd_id()) {
      LOG(ERROR) << "Received status for unknown command. Status: "
                 << status.ShortDebugString();
      continue;
    }
    // With 5, 6 and 7 sent, a status for 7 first finishes 5 and 6 with statuses made up for them.
    // A later status for 5 would then be unknown.
    while (queue.sent.front()->id != status.cmd_id()) {
      FinishFirst(&queue, MakeMissingStatus(*queue.sent.front()), finished);
    }
    FinishFirst(&queue, status, finished);

    CommandState& command = *finished->back();
    // A command that was cancelled or has failed gets no bytes, as its creator may have given up
    // the memory.
    if (command.read_size == 0 || command.phase != Phase::kCompleting ||
        command.error != CommandStatusMessage::ERROR_NONE) {
      continue;
    }
    // One message of statuses brings one payload at most, and the first command that expects bytes
    // gets it. Later ones fail.
    if (reader == nullptr) {
      reader = &command;
      continue;
    }
    LOG(ERROR) << "Received multiple statuses for commands expecting payloads. "
                  "Command: "
               << Describe(command)
               << " Statuses: " << statuses.ShortDebugString();
    command.error = CommandStatusMessage::ERROR_INTERNAL;
  }
  return reader;
}

void CommandIssuer::FinishFirst(Queue* queue,
                                const CommandStatusMessage& status,
                                Commands* finished) {
  finished->push_back(std::move(queue->sent.front()));
  queue->sent.pop_front();
  CommandState& command = *finished->back();
  if (command.phase == Phase::kCancelled) {
    // The creator will never learn this handle, so the buffer is freed on its behalf. The command
    // goes out with the queue's next Flush().
    if (status.has_buf_alloc() &&
        status.error() == CommandStatusMessage::ERROR_NONE) {
      queue->enqueued.push_back(MakeFree(status.buf_alloc().handle()));
    }
    return;
  }
  command.phase = Phase::kCompleting;
  command.error = status.error();
  // The parser sees successful statuses only and can turn them into errors. It runs with `mutex_`
  // held, so it must not call the issuer.
  if (command.error == CommandStatusMessage::ERROR_NONE &&
      command.parser != nullptr) {
    command.error = command.parser(status);
  }
  if (command.error != CommandStatusMessage::ERROR_NONE) {
    LOG(ERROR) << "Command failed. Command: " << Describe(command)
               << " Status: " << status.ShortDebugString();
  }
}

void CommandIssuer::ReceivePayload(CommandState* command) {
  const int result =
      transport_->HasPayload()
          ? transport_->ReceivePayload(command->read_data, command->read_size)
          : -1;
  if (result >= 0) return;
  LOG(ERROR) << "Failed to receive status payload: " << Describe(*command)
             << " Error: " << result;
  // The transport is done, so the lock can be taken for `error`, which GetResult() reads under it.
  absl::MutexLock lock(&mutex_);
  command->error = CommandStatusMessage::ERROR_INTERNAL;
}

void CommandIssuer::RunCallbacks(const Commands& finished) {
  for (const auto& command : finished) {
    if (command->callback != nullptr) command->callback();
  }
  // Phases change only after the whole list of callbacks has run. Releasing the lock lets Wait()
  // and Cancel() check their conditions again; cancelled commands stay cancelled.
  absl::MutexLock lock(&mutex_);
  for (const auto& command : finished) {
    if (command->phase == Phase::kCompleting) {
      command->phase = Phase::kCompleted;
    }
  }
}

}  // namespace ipu
