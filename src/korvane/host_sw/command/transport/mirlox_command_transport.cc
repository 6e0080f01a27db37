/*
 * Carries out commands for a Mirlox chip, either at once through drivers or by writing records to
 * a job queue. Send passes each command to Perform, which does it or lets the adapter append
 * records, and writes all records at the end. Answers come back through OnStatus, which restores
 * the whole id, joins the pieces of a command, and hands over the local statuses that were waiting
 * for it. mutex_ guards the queues and the adapter, while delivery_mutex_ keeps the handler's
 * calls apart. Start has to succeed before queues are registered and commands are sent.
 */
#include "korvane/host_sw/command/transport/mirlox_command_transport.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>
#include <vector>

#include "base/log.h"
#include "korvane/simulator/proto/hardware_config_converter.h"
#include "platform/device_node.h"

namespace ipu {
namespace {

using Status = CommandStatusMessage;

// Only a timeout and an invalid argument keep their meaning; other negative results become
// ERROR_FAILED. Positive results count as success.
Status::Error ToError(int result) {
  if (result >= 0) return Status::ERROR_NONE;
  if (result == -ETIMEDOUT) return Status::ERROR_TIMEOUT;
  return result == -EINVAL ? Status::ERROR_INVALID : Status::ERROR_FAILED;
}

// The id, of which the chip only has the low half, that was sent last.
uint64_t WidenId(uint64_t id, uint64_t last_id) {
  // The inner difference wraps at 32 bits and tells how far the id lies behind the last one. With
  // last_id 4294967296, whose low half is 0, the id 4294967295 is 1 behind, and the result is
  // 4294967295. An id that was not sent yet, such as 3 after 2, wraps to a huge number, which
  // OnStatus refuses.
  return last_id - (static_cast<uint32_t>(last_id) - static_cast<uint32_t>(id));
}

// Steps from record to record by the size that each begins with. That size must be right and not
// 0, or the loop would not end. No records give 0.
int CountRecords(absl::string_view records) {
  int count = 0;
  for (jqs::Command header; !records.empty(); ++count) {
    // Copied, since the text need not be aligned for a Command.
    std::memcpy(&header, records.data(), sizeof(header));
    records.remove_prefix(header.size);
  }
  return count;
}

}  // namespace

MirloxCommandTransport::MirloxCommandTransport(const std::string& device_path,
                                               const CommandTimeouts& timeouts)
    : device_path_(device_path), timeouts_(timeouts) {}

MirloxCommandTransport::~MirloxCommandTransport() {
  // Queues go first: their callbacks use this object, and freeing their cores still needs ipu_fd_.
  for (uint32_t q_id = 0; q_id < kNumJobQueues; ++q_id) UnregisterQueue(q_id);
  memory_.reset();
  if (ipu_fd_ >= 0) platform::CloseDeviceNode(ipu_fd_);
}

int MirloxCommandTransport::Start() {
  // Each step runs only if those before it succeeded, and the first error is returned. What was
  // opened until then is left to the destructor.
  int error = setup_.ConfigureHardwareFromDevPath(device_path_);
  if (error == 0) {
    ipu_fd_ = platform::OpenDeviceNode(mirlox::kIpuNode, O_RDWR | O_CLOEXEC);
    if (ipu_fd_ < 0) {
      // Taken before anything else can change errno.
      error = -errno;
      PLOG(ERROR) << "Open 'dev/ipu' failed.";
    }
  }
  if (error == 0) {
    auto memory = std::make_unique<MirloxMemory>();
    error = memory->Open(ipu_fd_);
    // Kept only once it is open, so that memory_ is never half ready.
    if (error == 0) memory_ = std::move(memory);
  }
  if (error != 0) {
    LOG(ERROR) << "MirloxHardwareCommandTransport Init failed. err=" << error;
  }
  return error;
}

bool MirloxCommandTransport::RegisterQueue(uint32_t q_id) {
  if (q_id >= kNumJobQueues) return false;
  // The result is a new file descriptor for the queue. A call that a signal interrupts is
  // repeated.
  const int fd = TEMP_FAILURE_RETRY(
      platform::DeviceNodeIoctl(ipu_fd_, mirlox::kOpenJobQueue));
  if (fd < 0) {
    PLOG(ERROR) << "Cannot open a job queue.";
    return false;
  }
  // The callbacks hold a plain pointer to this object, which therefore has to outlive the
  // JobQueue.
  auto jobs = std::make_shared<JobQueue>(
      fd, [this, q_id](absl::string_view record) { OnStatus(q_id, record); },
      [this, q_id] { OnBreak(q_id); });
  absl::MutexLock lock(&mutex_);
  queues_[q_id].jobs = std::move(jobs);
  return true;
}

bool MirloxCommandTransport::UnregisterQueue(uint32_t q_id) {
  if (q_id >= kNumJobQueues) return false;
  std::shared_ptr<JobQueue> jobs;
  {
    absl::MutexLock lock(&mutex_);
    Queue& queue = queues_[q_id];
    // Taken out under the lock, but destroyed after it. Buffers whose handles were not delivered
    // yet go to lost_buffers_, and the next Send frees them.
    jobs.swap(queue.jobs);
    queue.Clear(&lost_buffers_);
  }
  const bool was_registered = jobs != nullptr;
  jobs.reset();     // Its thread may want the mutex.
  FreeCores(q_id);  // A queue that has broken down took no clean-up.
  return was_registered;
}

// Returns -EINVAL for a queue that does not exist or is not registered, -EPIPE for one that has
// broken down, and otherwise what the write returns. A command that fails or is refused does not
// change the result: it gets a status instead.
int MirloxCommandTransport::Send(const CommandMessages& commands,
                                 const void* payload, uint32_t payload_size) {
  const absl::string_view data(static_cast<const char*>(payload), payload_size);
  if (commands.q_id() >= kNumJobQueues) return -EINVAL;
  std::shared_ptr<JobQueue> jobs;
  std::vector<int32_t> unused_buffers;
  {
    absl::MutexLock lock(&mutex_);
    // The shared pointer keeps the JobQueue alive if it is unregistered meanwhile, so that the
    // lock need not be held while writing.
    jobs = queues_[commands.q_id()].jobs;
    unused_buffers.swap(lost_buffers_);
  }
  const bool is_broken = jobs == nullptr || jobs->IsBroken();
  for (const CommandMessage& command : commands.cmds()) {
    // Nobody will ask for it again.
    if (!is_broken || command.type() != CommandMessage::BUFFER_FREE) continue;
    unused_buffers.push_back(command.buf_free().handle());
  }
  // Done even if the queue is broken, and before the error is returned. Lost buffers may stem from
  // any queue.
  for (const int32_t handle : unused_buffers) memory_->Free(handle);
  if (is_broken) return jobs == nullptr ? -EINVAL : -EPIPE;

  std::string records;
  for (const CommandMessage& command : commands.cmds()) {
    // Whatever Perform appends from here on belongs to this command, which is how its pieces are
    // counted.
    const size_t size_before = records.size();
    LocalStatus local;
    const bool has_status =
        Perform(commands.q_id(), command, data, &records, &local);
    const int num_pieces =
        CountRecords(absl::string_view(records).substr(size_before));

    absl::MutexLock lock(&mutex_);
    Queue& queue = queues_[commands.q_id()];
    // All this has to be noted before the write below, because an answer can arrive as soon as the
    // chip has the records. With an old last_id, OnStatus would take the answer for a made-up one.
    queue.last_id = command.cmd_id();
    // The chip answers each record. 2000 bytes to write, for example, make records of 996, 996 and
    // 8 bytes, and so 3 answers for one command.
    if (num_pieces > 1) queue.pieces[command.cmd_id()] = {num_pieces, ""};
    if (!has_status) continue;
    local.status.set_cmd_id(command.cmd_id());
    queue.local_statuses.push_back(std::move(local));
  }
  return jobs->Write(records, timeouts_.payload);
}

// A command that goes to the chip gets a local status only if the adapter refuses it; otherwise
// the chip will answer.
bool MirloxCommandTransport::Perform(uint32_t q_id,
                                     const CommandMessage& command,
                                     absl::string_view payload,
                                     std::string* records, LocalStatus* local) {
  CommandStatusMessage* const status = &local->status;
  int result = 0;
  switch (command.type()) {
    case CommandMessage::IPU_INIT:
    case CommandMessage::IPU_RESET:
    case CommandMessage::IRQ_ACQUIRE:
    case CommandMessage::IRQ_ACK:
    case CommandMessage::STP_SET_PROGRAM_NAME:
    case CommandMessage::STP_WAIT_ALL:
      return false;  // Nothing to be done on this chip.
    case CommandMessage::DMA_BIND_IRQ:
    case CommandMessage::STP_BIND_IRQ:
    case CommandMessage::STP_UNBIND_IRQ: {
      // The chip is not told. The adapter keeps the binding for later waits, and OnStatus reads it
      // from another thread.
      absl::MutexLock lock(&mutex_);
      status->set_error(adapter_.BindInterrupt(command));
      return status->error() != Status::ERROR_NONE;
    }
    case CommandMessage::IPU_CLEANUP:
      FreeCores(q_id);
      break;
    case CommandMessage::IPU_GET_HW_CONFIG:
      HardwareConfigToProto(setup_.hw_config(),
                            status->mutable_ipu_get_hw_config());
      break;
    case CommandMessage::IPU_ACQUIRE_RESOURCES:
      result = AllocateCores(q_id, command.ipu_acquire_resources());
      break;
    case CommandMessage::BUFFER_ALLOC:
    case CommandMessage::BUFFER_FREE:
    case CommandMessage::BUFFER_READ:
    case CommandMessage::BUFFER_WRITE:
      result = PerformBufferCommand(command, payload, local);
      break;
    default: {
      absl::MutexLock lock(&mutex_);
      status->set_error(adapter_.Translate(command, records));
      if (status->error() == Status::ERROR_NONE) return false;
      LOG(ERROR) << "Unexpected command :" << command.type();
      return true;
    }
  }
  // Whatever comes here and fails is reported. Of the successes, those that carry a result are
  // reported, and the clean-up as well.
  status->set_error(ToError(result));
  // For these, the next status is enough.
  return result != 0 ||
         (command.type() != CommandMessage::IPU_ACQUIRE_RESOURCES &&
          command.type() != CommandMessage::BUFFER_FREE &&
          command.type() != CommandMessage::BUFFER_WRITE);
}

int MirloxCommandTransport::PerformBufferCommand(const CommandMessage& command,
                                                 absl::string_view payload,
                                                 LocalStatus* local) {
  switch (command.type()) {
    case CommandMessage::BUFFER_ALLOC: {
      int32_t handle = 0;
      const int error = memory_->Allocate(command.buf_alloc().size(), &handle);
      local->status.mutable_buf_alloc()->set_handle(handle);
      return error;
    }
    case CommandMessage::BUFFER_FREE:
      return memory_->Free(command.buf_free().handle());
    case CommandMessage::BUFFER_WRITE: {
      const auto& write = command.buf_write();
      // The chip copies whole buffers, or their beginning.
      if (write.offset() != 0 || write.size() != payload.size()) return -EINVAL;
      return memory_->Write(write.handle(), payload.data(),
                            static_cast<uint32_t>(payload.size()));
    }
    // BUFFER_READ, the only other type that Perform passes on.
    default: {
      const auto& read = command.buf_read();
      // The size is cut to 32 bits below, so larger ones must not get there.
      if (read.offset() != 0 || read.size() > UINT32_MAX) return -EINVAL;
      local->payload.resize(read.size());
      const int error = memory_->Read(read.handle(), local->payload.data(),
                                      static_cast<uint32_t>(read.size()));
      // Otherwise HasPayload would offer bytes that were never read.
      if (error != 0) local->payload.clear();
      return error;
    }
  }
}

int MirloxCommandTransport::AllocateCores(
    uint32_t q_id, const CommandMessage::IpuAcquireResources& wanted) {
  mirlox::Cores record = {wanted.stp_id_mask(), wanted.lbp_id_mask(),
                          wanted.dma_chan_id_mask(), wanted.timeout_ns()};
  // Called without the lock, so that statuses of other queues can go on while the driver works on
  // it.
  if (TEMP_FAILURE_RETRY(platform::DeviceNodeIoctl(
          ipu_fd_, mirlox::kAllocateCores, &record)) < 0) {
    return -errno;
  }
  absl::MutexLock lock(&mutex_);
  queues_[q_id].has_cores = true;
  return 0;
}

void MirloxCommandTransport::FreeCores(uint32_t q_id) {
  absl::MutexLock lock(&mutex_);
  // Clears the queue's own mark first, then looks for others. If queues 0 and 1 both have cores,
  // the first to come here just loses its mark, and the second frees everything. A queue without
  // cores changes nothing, so a second call does no harm.
  if (!std::exchange(queues_[q_id].has_cores, false) ||
      std::any_of(queues_.begin(), queues_.end(),
                  [](const Queue& queue) { return queue.has_cores; })) {
    return;
  }
  // Bindings belong to units that nobody has any more.
  adapter_.ClearInterrupts();
  if (TEMP_FAILURE_RETRY(
          platform::DeviceNodeIoctl(ipu_fd_, mirlox::kFreeCores)) < 0) {
    PLOG(WARNING) << "No cores were freed.";
  }
}

void MirloxCommandTransport::OnStatus(uint32_t q_id, absl::string_view record) {
  std::vector<LocalStatus> statuses;
  {
    absl::MutexLock lock(&mutex_);
    Queue& queue = queues_[q_id];
    LocalStatus answer;
    answer.status = adapter_.TranslateStatus(record);
    const uint64_t id = WidenId(answer.status.cmd_id(), queue.last_id);
    if (id > queue.last_id) {
      // It would speak for whatever was sent.
      LOG(ERROR) << "The chip answers a command that it does not have";
      return;
    }
    answer.status.set_cmd_id(id);
    // Local statuses also wait until the last piece is answered, or they could not be told apart
    // from those sent later.
    if (!CompletePieces(&queue, &answer.status)) return;
    // Local statuses stand in the order of sending, so ids have to rise within a queue. If 1 and 3
    // wait and the chip answers 4, then 1, 3 and 4 are delivered.
    while (!queue.local_statuses.empty() &&
           queue.local_statuses.front().status.cmd_id() < id) {
      statuses.push_back(std::move(queue.local_statuses.front()));
      queue.local_statuses.pop_front();
    }
    statuses.push_back(std::move(answer));
  }
  // mutex_ is free by now, so the handler can call Send.
  absl::MutexLock lock(&delivery_mutex_);
  for (LocalStatus& status : statuses) Deliver(q_id, std::move(status));
}

bool MirloxCommandTransport::CompletePieces(Queue* queue,
                                            CommandStatusMessage* status) {
  // Only commands of more than one record are in the map. The others are complete with their first
  // answer.
  const auto found = queue->pieces.find(status->cmd_id());
  if (found == queue->pieces.end()) return true;
  Pieces& pieces = found->second;
  std::string* const data = status->has_lbp_read_ram()
                                ? status->mutable_lbp_read_ram()->mutable_data()
                            : status->has_stp_read_ram()
                                ? status->mutable_stp_read_ram()->mutable_data()
                                : nullptr;
  if (data != nullptr) pieces.data += *data;
  // The first failure is that of the command.
  if (status->error() == Status::ERROR_NONE && --pieces.num_unanswered > 0) {
    // Three pieces count down to 2 and 1, which end here, and to 0, which goes on. A failure goes
    // on at once, without counting.
    return false;
  }
  // The last answer carries the bytes of all pieces, in the order in which they came.
  if (data != nullptr) *data = std::move(pieces.data);
  // Comes last, since it destroys what pieces refers to.
  queue->pieces.erase(found);
  return true;
}

void MirloxCommandTransport::OnBreak(uint32_t q_id) {
  {
    absl::MutexLock lock(&mutex_);
    // The JobQueue itself stays, so that Send returns -EPIPE until the queue is unregistered. So
    // does the mark for its cores, which UnregisterQueue needs.
    queues_[q_id].Clear(&lost_buffers_);
  }
  absl::MutexLock lock(&delivery_mutex_);
  // The handler takes a mask: queue 2 is 4.
  handler_->OnBreak(uint32_t{1} << q_id);
}

// Sends one status at a time, so that it is clear to which one the payload belongs. The payload
// can only be fetched while OnReceive runs, and is dropped after it.
void MirloxCommandTransport::Deliver(uint32_t q_id, LocalStatus status) {
  CommandStatusMessages batch;
  batch.set_q_id(q_id);
  *batch.add_statuses() = std::move(status.status);
  payload_ = std::move(status.payload);
  handler_->OnReceive(batch);
  payload_.clear();
}

bool MirloxCommandTransport::HasPayload() { return !payload_.empty(); }

int MirloxCommandTransport::ReceivePayload(void* payload,
                                           uint32_t payload_size) {
  // The size must match exactly. Nothing is used up, so a caller with a wrong size can try again.
  if (payload_size != payload_.size()) return -EINVAL;
  std::memcpy(payload, payload_.data(), payload_size);
  return 0;
}

}  // namespace ipu
