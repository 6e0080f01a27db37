#include "korvane/host_sw/command/transport/mirlox_command_transport.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>
#include <vector>

#include "absl/time/clock.h"
#include "base/log.h"
#include "korvane/simulator/proto/hardware_config_converter.h"
#include "platform/device_node.h"

namespace ipu {
namespace {

using Status = CommandStatusMessage;

Status::Error ToError(int result) {
  if (result >= 0) return Status::ERROR_NONE;
  if (result == -ETIMEDOUT) return Status::ERROR_TIMEOUT;
  return result == -EINVAL ? Status::ERROR_INVALID : Status::ERROR_FAILED;
}

template <typename Masks>
bool HaveCommon(const Masks& a, const Masks& b) {
  for (size_t i = 0; i < a.size(); ++i) {
    if ((a[i] & b[i]) != 0) return true;
  }
  return false;
}

// For a single unit, if it is free now.
CommandMessage::IpuAcquireResources MakeRequest(const CommandMessage& command) {
  CommandMessage::IpuAcquireResources wanted;
  if (command.type() == CommandMessage::STP_ACQUIRE) {
    wanted.set_stp_id_mask(uint64_t{1} << command.stp_acquire().stp_id());
  } else if (command.type() == CommandMessage::LBP_ACQUIRE) {
    wanted.set_lbp_id_mask(uint64_t{1} << command.lbp_acquire().lbp_id());
  } else {
    wanted.set_dma_chan_id_mask(uint64_t{1} << command.dma_acquire().chan_id());
  }
  return wanted;
}

// How long the chip may take to say that a wait is over.
constexpr absl::Duration kAnswerDelay = absl::Milliseconds(100);

}  // namespace

MirloxCommandTransport::MirloxCommandTransport(const std::string& device_path,
                                               const CommandTimeouts& timeouts)
    : device_path_(device_path), timeouts_(timeouts) {}

MirloxCommandTransport::~MirloxCommandTransport() {
  for (uint32_t q_id = 0; q_id < kNumJobQueues; ++q_id) UnregisterQueue(q_id);
  memory_.reset();
  if (ipu_fd_ >= 0) platform::CloseDeviceNode(ipu_fd_);
}

int MirloxCommandTransport::Start() {
  if (memory_ != nullptr) return ReopenQueues();
  int error = setup_.ConfigureHardwareFromDevPath(device_path_);
  if (error == 0 && ipu_fd_ < 0) {
    ipu_fd_ = platform::OpenDeviceNode(mirlox::kIpuNode, O_RDWR | O_CLOEXEC);
    if (ipu_fd_ < 0) {
      error = -errno;
      PLOG(ERROR) << "Open 'dev/ipu' failed.";
    }
  }
  if (error == 0) {
    auto memory = std::make_unique<MirloxMemory>();
    error = memory->Open(ipu_fd_);
    if (error == 0) memory_ = std::move(memory);
  }
  if (error != 0) {
    LOG(ERROR) << "MirloxHardwareCommandTransport Init failed. err=" << error;
  }
  return error;
}

int MirloxCommandTransport::ReopenQueues() {
  for (uint32_t q_id = 0; q_id < kNumJobQueues; ++q_id) {
    std::shared_ptr<JobQueue> broken;  // Its thread may want the mutex.
    {
      absl::MutexLock lock(&mutex_);
      if (!queues_[q_id].IsBroken()) continue;
      broken.swap(queues_[q_id].jobs);
    }
    // It may not have said yet that it is broken.
    if (broken != nullptr) broken->Close();
    OnBreak(q_id);
    if (!RegisterQueue(q_id)) return -EIO;  // It stays broken.
  }
  return 0;
}

bool MirloxCommandTransport::IsWorking() {
  absl::MutexLock lock(&mutex_);
  return std::none_of(queues_.begin(), queues_.end(),
                      [](const Queue& queue) { return queue.IsBroken(); });
}

bool MirloxCommandTransport::RegisterQueue(uint32_t q_id) {
  if (q_id >= kNumJobQueues) return false;
  const int fd = TEMP_FAILURE_RETRY(
      platform::DeviceNodeIoctl(ipu_fd_, mirlox::kOpenJobQueue));
  if (fd < 0) {
    PLOG(ERROR) << "Cannot open a job queue.";
    return false;
  }
  auto jobs = std::make_shared<JobQueue>(
      fd, [this, q_id](absl::string_view record) { OnStatus(q_id, record); },
      [this, q_id] { OnBreak(q_id); });
  absl::MutexLock lock(&mutex_);
  queues_[q_id].jobs = std::move(jobs);
  queues_[q_id].is_registered = true;
  return true;
}

bool MirloxCommandTransport::UnregisterQueue(uint32_t q_id) {
  if (q_id >= kNumJobQueues) return false;
  std::shared_ptr<JobQueue> jobs;
  bool has_cores, was_registered;
  {
    absl::MutexLock lock(&mutex_);
    Queue& queue = queues_[q_id];
    jobs.swap(queue.jobs);
    queue.Clear(&lost_buffers_);
    has_cores = queue.cores != CoreMasks();
    was_registered = std::exchange(queue.is_registered, false);
  }
  jobs.reset();  // Its thread may want the mutex.
  // A queue that has broken down took no clean-up.
  if (has_cores) FreeCores(q_id, kAllCores);
  return was_registered;
}

int MirloxCommandTransport::Send(const CommandMessages& commands,
                                 const void* payload, uint32_t payload_size) {
  const absl::string_view data(static_cast<const char*>(payload), payload_size);
  if (commands.q_id() >= kNumJobQueues) return -EINVAL;
  std::shared_ptr<JobQueue> jobs;
  std::vector<int32_t> unused_buffers;
  {
    absl::MutexLock lock(&mutex_);
    jobs = queues_[commands.q_id()].jobs;
    unused_buffers.swap(lost_buffers_);
  }
  const bool is_broken = jobs == nullptr || jobs->IsBroken();
  for (const CommandMessage& command : commands.cmds()) {
    // Nobody will ask for it again.
    if (!is_broken || command.type() != CommandMessage::BUFFER_FREE) continue;
    unused_buffers.push_back(command.buf_free().handle());
  }
  for (const int32_t handle : unused_buffers) memory_->Free(handle);
  if (is_broken) return jobs == nullptr ? -EINVAL : -EPIPE;

  std::string records;
  for (const CommandMessage& command : commands.cmds()) {
    if (command.type() == CommandMessage::IPU_CLEANUP) {
      // What comes before needs the cores.
      const int error = jobs->Write(records, timeouts_.payload);
      if (error != 0) return error;
      records.clear();
      AwaitWaits(commands.q_id());
    }
    const size_t size_before = records.size();
    LocalStatus local;
    const bool has_status =
        Perform(commands.q_id(), command, data, &records, &local);

    absl::MutexLock lock(&mutex_);
    Queue& queue = queues_[commands.q_id()];
    Register(command, absl::MakeSpan(records).subspan(size_before), &queue);
    if (!has_status) continue;
    local.status.set_cmd_id(command.cmd_id());
    queue.local_statuses.push_back(std::move(local));
  }
  return jobs->Write(records, timeouts_.payload);
}

void MirloxCommandTransport::Register(const CommandMessage& command,
                                      absl::Span<char> records, Queue* queue) {
  if (records.empty()) return;
  while (!records.empty()) {
    jqs::Command header;
    std::memcpy(&header, records.data(), sizeof(header));
    header.id = queue->next_id++;
    std::memcpy(records.data(), &header, sizeof(header));
    records.remove_prefix(header.size);
    queue->records.push_back({command.cmd_id(), /*is_last=*/records.empty()});
  }
  if (command.type() != CommandMessage::IRQ_WAIT) return;
  Record& wait = queue->records.back();
  wait.adapter = std::make_shared<JqsCommandAdapter>(adapter_);
  wait.timeout = std::min(absl::Nanoseconds(command.irq_wait().timeout_ns()),
                          timeouts_.payload);
}

void MirloxCommandTransport::AwaitWaits(uint32_t q_id) {
  absl::MutexLock lock(&mutex_);
  const std::deque<Record>& records = queues_[q_id].records;
  const auto find_next = [&records] {
    return std::find_if(
        records.begin(), records.end(),
        [](const Record& record) { return record.adapter != nullptr; });
  };
  // The time of each begins when the one before is over.
  for (auto wait = find_next(); wait != records.end(); wait = find_next()) {
    const auto is_over = [&records, id = wait->command_id] {
      return records.empty() || records.front().command_id > id;
    };
    if (!mutex_.AwaitWithTimeout(absl::Condition(&is_over),
                                 wait->timeout + kAnswerDelay)) {
      queues_[q_id].may_be_busy = true;
      return;
    }
  }
}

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
      absl::MutexLock lock(&mutex_);
      status->set_error(adapter_.BindInterrupt(command));
      return status->error() != Status::ERROR_NONE;
    }
    case CommandMessage::IPU_CLEANUP:
      FreeCores(q_id, kAllCores);
      break;
    case CommandMessage::IPU_GET_HW_CONFIG:
      HardwareConfigToProto(setup_.hw_config(),
                            status->mutable_ipu_get_hw_config());
      break;
    case CommandMessage::IPU_ACQUIRE_RESOURCES:
      result = AllocateCores(q_id, command.ipu_acquire_resources());
      break;
    case CommandMessage::STP_ACQUIRE:
    case CommandMessage::LBP_ACQUIRE:
    case CommandMessage::DMA_ACQUIRE:
      result = AllocateCores(q_id, MakeRequest(command));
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
      LOG(ERROR) << "Unexpected command: " << command.ShortDebugString();
      return true;
    }
  }
  status->set_error(ToError(result));
  return true;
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
    default: {
      const auto& read = command.buf_read();
      if (read.offset() != 0 || read.size() > UINT32_MAX) return -EINVAL;
      local->payload.resize(read.size());
      const int error = memory_->Read(read.handle(), local->payload.data(),
                                      static_cast<uint32_t>(read.size()));
      if (error != 0) local->payload.clear();
      return error;
    }
  }
}

int MirloxCommandTransport::AllocateCores(
    uint32_t q_id, const CommandMessage::IpuAcquireResources& wanted) {
  const CoreMasks cores = {wanted.stp_id_mask(), wanted.lbp_id_mask(),
                           wanted.dma_chan_id_mask()};
  const absl::Time deadline =
      absl::Now() +
      absl::Nanoseconds(std::min<uint64_t>(wanted.timeout_ns(), INT64_MAX));
  CoreMasks missing;
  {
    absl::MutexLock lock(&mutex_);
    const auto are_free = [this, &cores] {
      mutex_.AssertReaderHeld();
      return !AreUsed(cores) && !HaveCommon(busy_cores_, cores);
    };
    if (!mutex_.AwaitWithDeadline(absl::Condition(&are_free), deadline)) {
      return -ETIMEDOUT;
    }
    for (size_t i = 0; i < cores.size(); ++i) {
      missing[i] = cores[i] & ~cores_[i];
      queues_[q_id].cores[i] |= cores[i];
    }
  }
  if (missing != CoreMasks() && !RequestCores(missing, deadline)) {
    const int error = -errno;
    FreeCores(q_id, cores);
    return error;
  }
  absl::MutexLock lock(&mutex_);
  for (size_t i = 0; i < cores.size(); ++i) cores_[i] |= missing[i];
  return 0;
}

bool MirloxCommandTransport::RequestCores(const CoreMasks& cores,
                                          absl::Time deadline) const {
  int answer;
  do {
    const absl::Duration timeout =
        std::max(deadline - absl::Now(), absl::ZeroDuration());
    mirlox::Cores record = {
        cores[0], cores[1], cores[2],
        static_cast<uint64_t>(absl::ToInt64Nanoseconds(timeout))};
    answer =
        platform::DeviceNodeIoctl(ipu_fd_, mirlox::kAllocateCores, &record);
  } while (answer < 0 && errno == EINTR);
  return answer >= 0;
}

bool MirloxCommandTransport::AreUsed(const CoreMasks& cores) const {
  return std::any_of(
      queues_.begin(), queues_.end(),
      [&cores](const Queue& queue) { return HaveCommon(queue.cores, cores); });
}

void MirloxCommandTransport::FreeCores(uint32_t q_id, const CoreMasks& cores) {
  absl::MutexLock lock(&mutex_);
  Queue& queue = queues_[q_id];
  const bool may_be_busy = std::exchange(queue.may_be_busy, false);
  for (size_t i = 0; i < cores.size(); ++i) {
    if (may_be_busy) busy_cores_[i] |= queue.cores[i] & cores[i];
    queue.cores[i] &= ~cores[i];
  }
  if (AreUsed(kAllCores)) return;
  cores_ = busy_cores_ = {};
  adapter_.ClearInterrupts();
  if (TEMP_FAILURE_RETRY(
          platform::DeviceNodeIoctl(ipu_fd_, mirlox::kFreeCores)) < 0) {
    PLOG(WARNING) << "No cores were freed.";  // There may be none.
  }
}

void MirloxCommandTransport::OnStatus(uint32_t q_id, absl::string_view record) {
  std::vector<LocalStatus> statuses;
  {
    absl::MutexLock lock(&mutex_);
    Queue& queue = queues_[q_id];
    std::optional<CommandStatusMessage> answer = TakeStatus(record, &queue);
    if (!answer.has_value()) return;
    while (!queue.local_statuses.empty() &&
           queue.local_statuses.front().status.cmd_id() < answer->cmd_id()) {
      statuses.push_back(std::move(queue.local_statuses.front()));
      queue.local_statuses.pop_front();
    }
    statuses.push_back({*std::move(answer), ""});
  }
  absl::MutexLock lock(&delivery_mutex_);
  for (LocalStatus& status : statuses) Deliver(q_id, std::move(status));
}

std::optional<CommandStatusMessage> MirloxCommandTransport::TakeStatus(
    absl::string_view record, Queue* queue) {
  jqs::Status header;
  std::memcpy(&header, record.data(), sizeof(header));
  auto& records = queue->records;
  const uint32_t first_id =
      queue->next_id - static_cast<uint32_t>(records.size());
  const uint32_t position = header.id - first_id;
  if (position >= records.size()) {
    // It would speak for whatever was sent.
    LOG(ERROR) << "The chip answers a command that it does not have";
    return std::nullopt;
  }
  const Record sent = std::move(records[position]);
  records.erase(records.begin(), records.begin() + position + 1);
  if (sent.is_ignored) return std::nullopt;

  CommandStatusMessage status =
      (sent.adapter != nullptr ? *sent.adapter : adapter_)
          .TranslateStatus(record);
  status.set_cmd_id(sent.command_id);
  std::string* const data = status.has_lbp_read_ram()
                                ? status.mutable_lbp_read_ram()->mutable_data()
                            : status.has_stp_read_ram()
                                ? status.mutable_stp_read_ram()->mutable_data()
                                : nullptr;
  if (data != nullptr) queue->data += *data;
  // The first failure is that of the command.
  const bool has_failed = status.error() != Status::ERROR_NONE;
  queue->may_be_busy |= has_failed && sent.adapter != nullptr;
  if (!sent.is_last && !has_failed) return std::nullopt;
  for (Record& rest : records) {
    if (rest.command_id != sent.command_id) break;
    rest.is_ignored = true;
  }
  if (data != nullptr) *data = std::move(queue->data);
  queue->data.clear();
  return status;
}

void MirloxCommandTransport::OnBreak(uint32_t q_id) {
  {
    absl::MutexLock lock(&mutex_);
    queues_[q_id].Clear(&lost_buffers_);
  }
  absl::MutexLock lock(&delivery_mutex_);
  handler_->OnBreak(uint32_t{1} << q_id);
}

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
  if (payload_size != payload_.size()) return -EINVAL;
  std::memcpy(payload, payload_.data(), payload_size);
  return 0;
}

}  // namespace ipu
