/*
 * Turns calls of the hardware interface into commands on a queue and keeps these in pending_ until
 * somebody waits. A typical method creates a command, passes it to Send and returns 0, which says
 * only that it is on its way. WaitForPendingCommands then flushes the queue, takes the list and
 * reduces it to one answer. Results go straight to the caller's pointers, which therefore have to
 * stay valid until that wait is over. Reading a performance counter is different, as it waits by
 * itself.
 */
#include "korvane/host_sw/command/hal/command_queue_hal.h"

#include <cerrno>
#include <limits>
#include <utility>

#include "korvane/host_sw/hal/driver_answer.h"

namespace ipu {
namespace {

using common::hardware::IpuMemoryLocation;
using common::software::BufferDescription;
using imx_hal::NotSupported;
using imx_hal::PerformanceMonitorBlock;

}  // namespace

void CommandQueueHal::Send(std::unique_ptr<Command> command) {
  command->Send();
  // The command is kept after it was sent because its result is read from it later. Dropping it
  // here would lose the outcome.
  pending_.push_back(std::move(command));
}

int32_t CommandQueueHal::SendIfKnown(std::unique_ptr<Command> command) {
  // The queue gives null for a configuration that it cannot express, such as padding with
  // MIRROR_INTERIOR. Nothing is sent or kept then, so that no later wait reports it: the caller
  // has to look at the return value.
  if (command == nullptr) return -EINVAL;
  Send(std::move(command));
  return 0;
}

bool CommandQueueHal::WaitForPendingCommands(absl::Duration timeout) {
  // Taking the list away first begins a new round, so that a failure is reported once and the next
  // wait judges only what was sent after this one. If the list is empty, the flush alone decides.
  const Commands commands = TakePendingCommands();
  const bool is_over = queue_->FlushAndWait(timeout);
  bool has_succeeded = is_over;
  for (const auto& command : commands) {
    // Commands that are not over may still write to the caller's memory. They have to be cancelled
    // before this returns, as the caller may give up that memory then.
    if (!is_over) command->Cancel();
    // A single failure makes the answer false, but the loop goes on, so that the remaining
    // commands are cancelled as well.
    has_succeeded &= command->GetResult() == CommandResult::kSuccess;
  }
  return has_succeeded;
}

void CommandQueueHal::ResumeOrStartStp(int32_t stp_id) {
  Send(queue_->CreateStpResumeOrStart(stp_id));
}

int32_t CommandQueueHal::ResetIpu() {
  Send(queue_->CreateIpuReset());
  return 0;
}

// Needs no wait before units are acquired again: a processor that was taken before can be acquired
// by the command right behind this one.
void CommandQueueHal::Cleanup() { Send(queue_->CreateIpuCleanup()); }

int32_t CommandQueueHal::AllocateProcessor(int32_t stp_id) {
  // Acquiring the same processor twice returns 0 both times. That the second was refused shows
  // only as false from the next wait.
  Send(queue_->CreateStpAcquire(stp_id));
  return 0;
}

int32_t CommandQueueHal::AllocateLineBufferPool(int32_t lbp_id) {
  Send(queue_->CreateLbpAcquire(lbp_id));
  return 0;
}

int32_t CommandQueueHal::AllocateDmaChannel(int32_t channel_id) {
  Send(queue_->CreateDmaAcquire(channel_id));
  return 0;
}

int32_t CommandQueueHal::AllocateInterrupt(int32_t interrupt_id) {
  Send(queue_->CreateIrqAcquire(interrupt_id));
  return 0;
}

int32_t CommandQueueHal::AllocateBulkResources(uint64_t stp_id_mask,
                                               uint64_t lbp_id_mask,
                                               uint64_t dma_channel_id_mask,
                                               uint64_t interrupt_id_mask,
                                               uint64_t timeout_ns) {
  // In a mask, bit n stands for unit n: an stp_id_mask of 6 is 4 + 2 and asks for processors 2 and
  // 1. The timeout travels with the command and does not make this call wait.
  Send(queue_->CreateIpuAcquireResources(stp_id_mask, lbp_id_mask,
                                         dma_channel_id_mask, interrupt_id_mask,
                                         timeout_ns));
  return 0;
}

int32_t CommandQueueHal::AttachDmaBuffer(
    int32_t channel_id, const common::hardware::DmaChannelConfig& config,
    bool auto_start, bool notify_on_completion) {
  return SendIfKnown(queue_->CreateDmaSetup(channel_id, config, auto_start,
                                            notify_on_completion));
}

int32_t CommandQueueHal::StartDmaTransfer(int32_t channel_id) {
  Send(queue_->CreateDmaStart(channel_id));
  return 0;
}

int32_t CommandQueueHal::BindDmaInterrupt(int32_t channel_id,
                                          int32_t interrupt_id) {
  Send(queue_->CreateDmaBindIrq(channel_id, interrupt_id));
  return 0;
}

int32_t CommandQueueHal::SetupLineBuffer(
    int32_t lbp_id, int32_t lb_id,
    const common::hardware::LineBufferConfig& config) {
  return SendIfKnown(queue_->CreateLbSetup(lbp_id, lb_id, config));
}

int32_t CommandQueueHal::StartProcessor(int32_t stp_id) {
  Send(queue_->CreateStpStart(stp_id));
  return 0;
}

int32_t CommandQueueHal::ResetProcessor(int32_t stp_id) {
  Send(queue_->CreateStpReset(stp_id));
  return 0;
}

int32_t CommandQueueHal::ResetAllProcessors() {
  Send(queue_->CreateStpResetAll());
  return 0;
}

int32_t CommandQueueHal::GetProcessorState(int32_t stp_id,
                                           imx_hal::ProcessorState* state) {
  // The state is not yet there when this returns. It may be read after a wait that has succeeded,
  // and has to live until then.
  Send(queue_->CreateStpGetState(stp_id, state));
  return 0;
}

int32_t CommandQueueHal::GetAllProcessorStates(uint64_t* enabled_mask,
                                               uint64_t* stalled_mask) {
  Send(queue_->CreateStpGetAllState(enabled_mask, stalled_mask));
  return 0;
}

bool CommandQueueHal::WaitForAllProcessorsIdle() {
  // The wait itself is only queued. True does not mean that the processors are idle; whether they
  // became so is part of what the next WaitForPendingCommands returns.
  Send(queue_->CreateStpWaitAll());
  return true;
}

int32_t CommandQueueHal::BindStpInterrupt(int32_t stp_id,
                                          int32_t interrupt_id) {
  Send(queue_->CreateStpBindIrq(stp_id, interrupt_id));
  return 0;
}

void CommandQueueHal::SetProgramName(int32_t stp_id, const std::string& name) {
  Send(queue_->CreateStpSetProgramName(stp_id, name));
}

int32_t CommandQueueHal::WaitForInterrupts(
    const imx_hal::WaitInterrupts& wait, imx_hal::TriggeredInterrupts* fired) {
  // Returns before any interrupt has fired, so the content of fired means nothing until the next
  // wait has succeeded.
  Send(queue_->CreateIrqWait(wait, fired));
  return 0;
}

int32_t CommandQueueHal::AcknowledgeInterrupts(uint64_t interrupts_mask) {
  Send(queue_->CreateIrqAck(interrupts_mask));
  return 0;
}

int32_t CommandQueueHal::WriteBlobToMemory(const BufferDescription& blob,
                                           const IpuMemoryLocation& location) {
  // Refusals come before anything is sent, so they leave pending_ as it was and do not spoil the
  // next wait.
  if (blob.memory_space != common::software::BUFFER_MEMORY_SPACE_HOST) {
    return NotSupported("write blob from other than host RAM is not supported");
  }
  const int64_t size = blob.ComputeSize();
  // The computed size is signed, so a negative one is refused along with those above 2147483647
  // bytes. What remains fits into the 32 bits of the command, and the cast below loses nothing.
  if (size < 0 || size > std::numeric_limits<int32_t>::max()) {
    return NotSupported("Blob is too large");
  }
  const int32_t id = location.memory_identifier.node.id;
  const void* const data = blob.GetBaseAddressAsPointer();
  // The creators for the four memories take the same arguments, so the switch only chooses which
  // of them to call. A new kind of memory needs a creator of this shape and one more case.
  const auto write = [&](auto create) {
    Send((queue_->*create)(id, location.offset, data,
                           static_cast<uint32_t>(size)));
    return 0;
  };
  switch (location.memory_identifier.type) {
    case common::hardware::STP_INSTRUCTION_MEMORY:
      return write(&CommandQueue::CreateStpWriteIram);
    case common::hardware::STP_SCALAR_CONSTANT_MEMORY:
      return write(&CommandQueue::CreateStpWriteScram);
    case common::hardware::STP_SCALAR_DATA_MEMORY:
      return write(&CommandQueue::CreateStpWriteSdram);
    case common::hardware::LBP_MEMORY:
      return write(&CommandQueue::CreateLbpWriteRam);
    default:
      return NotSupported("unsupported memory type");
  }
}

int32_t CommandQueueHal::ReadBlobFromMemory(
    const IpuMemoryLocation& location, uint32_t size,
    const imx_hal::DramLocation& destination) {
  if (destination.dram_type != imx_hal::HOST_DRAM) {
    return NotSupported("read blob to other than host RAM is not supported");
  }
  const int32_t id = location.memory_identifier.node.id;
  // An address in host RAM is a pointer kept as an integer. The bytes arrive there after this
  // method has returned, so the memory has to live until the command is over or cancelled.
  void* const data =
      reinterpret_cast<void*>(static_cast<uintptr_t>(destination.address));
  const auto read = [&](auto create) {
    Send((queue_->*create)(id, location.offset, data, size));
    return 0;
  };
  switch (location.memory_identifier.type) {
    case common::hardware::STP_INSTRUCTION_MEMORY:
      return read(&CommandQueue::CreateStpReadIram);
    case common::hardware::STP_SCALAR_CONSTANT_MEMORY:
      return read(&CommandQueue::CreateStpReadScram);
    case common::hardware::STP_SCALAR_DATA_MEMORY:
      return read(&CommandQueue::CreateStpReadSdram);
    case common::hardware::LBP_MEMORY:
      return read(&CommandQueue::CreateLbpReadRam);
    // Vector memory of processors ends here, for instance, and gives -EOPNOTSUPP without a
    // command.
    default:
      return NotSupported("unsupported memory type");
  }
}

int32_t CommandQueueHal::PerformanceMonitorAllocate(
    PerformanceMonitorBlock block) {
  Send(queue_->CreatePmonAcquire(block));
  return 0;
}

int32_t CommandQueueHal::PerformanceMonitorRelease(
    PerformanceMonitorBlock block) {
  Send(queue_->CreatePmonRelease(block));
  return 0;
}

int32_t CommandQueueHal::PerformanceMonitorConfigWrite(
    PerformanceMonitorBlock block, int32_t core_id, int32_t counter_id,
    const imx_hal::PerformanceMonitorCounterConfig& config) {
  Send(queue_->CreatePmonWriteConfig(block, core_id, counter_id, config));
  return 0;
}

int32_t CommandQueueHal::PerformanceMonitorValueRead(
    PerformanceMonitorBlock block, int32_t core_id, int32_t counter_id,
    imx_hal::PerformanceMonitorValue* value) {
  Send(queue_->CreatePmonReadVal(block, core_id, counter_id, value));
  // The value has to be there on return, so this cannot be left to the caller's next wait. It also
  // uses up the list: if an earlier reset has failed, -EIO comes from here, and a later
  // WaitForPendingCommands knows nothing of it.
  return WaitForPendingCommands(timeouts_.operation) ? 0 : -EIO;
}

int32_t CommandQueueHal::PerformanceMonitorValueWrite(
    PerformanceMonitorBlock block, int32_t core_id, int32_t counter_id,
    const imx_hal::PerformanceMonitorValue& value) {
  Send(queue_->CreatePmonWriteVal(block, core_id, counter_id, value));
  return 0;
}

int32_t CommandQueueHal::PerformanceMonitorEnable(PerformanceMonitorBlock block,
                                                  int32_t core_id, bool enable,
                                                  int32_t channel_id_0,
                                                  int32_t channel_id_1,
                                                  int32_t read_pointer) {
  Send(queue_->CreatePmonEnable(block, core_id, enable, channel_id_0,
                                channel_id_1, read_pointer));
  return 0;
}

}  // namespace ipu
