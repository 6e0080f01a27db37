#ifndef KORVANE_HOST_SW_COMMAND_QUEUE_COMMAND_QUEUE_H_
#define KORVANE_HOST_SW_COMMAND_QUEUE_COMMAND_QUEUE_H_

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "absl/time/time.h"
#include "korvane/compiler/common/interrupt_config.h"
#include "korvane/host_sw/command/proto/command.pb.h"
#include "korvane/host_sw/command/queue/command_issuer.h"
#include "korvane/host_sw/command/queue/command_state.h"
#include "korvane/interfaces/hardware/dma_channel_config.h"
#include "korvane/interfaces/hardware/hal_types.h"
#include "korvane/interfaces/hardware/line_buffer_config.h"

namespace ipu {

class CommandQueue;

// One operation of an image processor on another chip. Made by its queue, which
// must live longer. It may be destroyed at any time after it was sent, and is
// performed all the same.
//
// What it returns goes to the variables that its creator named. They must live
// until the command is over, or cancelled.
class Command {
 public:
  Command(CommandQueue* queue, std::shared_ptr<CommandState> state);

  // Only before it is sent. Called once, on any thread, when the command is
  // over. It may send others, but not free queues.
  void SetCompletionCallback(std::function<void()> callback);

  // Puts it into the queue, whose next flush takes it along.
  void Send();
  // False if it could not be flushed.
  bool SendAndFlush();
  // Whether it has succeeded in time. If not in time, it is cancelled.
  bool SendAndWait(absl::Duration timeout);

  // Whether it is over in time. One that was not flushed is not waited for.
  bool Wait(absl::Duration timeout) const;
  // Afterwards, the creator's variables are left alone. It may still be
  // performed.
  void Cancel();
  CommandResult GetResult() const;

  CommandQueue* queue() const { return queue_; }

 private:
  friend class CommandQueue;

  CommandMessage& message() { return state_->message; }

  CommandQueue* const queue_;
  const std::shared_ptr<CommandState> state_;
};

// Operations that an image processor on another chip performs in their order:
//
//   const std::unique_ptr<CommandQueue> queue = CommandQueue::Create(issuer);
//   int32_t handle;
//   if (!queue->CreateBufferAlloc(4096, 64, &handle)->SendAndWait(timeout)) ...
//   queue->CreateStpReset(1)->Send();
//   queue->CreateStpStart(1)->Send();
//   if (!queue->FlushAndWait(timeout)) ...
//
// Nothing travels before a flush. The queue has to be destroyed before its
// issuer, and cancels its commands then. Any thread may call.
class CommandQueue {
 public:
  // Null if there are too many.
  static std::unique_ptr<CommandQueue> Create(CommandIssuer* issuer);
  ~CommandQueue();
  CommandQueue(const CommandQueue&) = delete;
  CommandQueue& operator=(const CommandQueue&) = delete;

  bool Flush();
  // Whether everything that was sent is over in time.
  bool FlushAndWait(absl::Duration timeout);

  using CommandPtr = std::unique_ptr<Command>;

  // Asks for all statuses, so that those before it are over as well.
  CommandPtr CreateCtrlFlushStatuses();
  CommandPtr CreateCtrlGetTimestamp(int64_t* timestamp_ns);  // May be null.

  CommandPtr CreateIpuInit(const std::string& path);
  CommandPtr CreateIpuCleanup();
  CommandPtr CreateIpuGetHwConfig(proto::HardwareConfig* config);
  CommandPtr CreateIpuReset();
  CommandPtr CreateIpuAcquireResources(uint64_t stp_id_mask,
                                       uint64_t lbp_id_mask,
                                       uint64_t dma_chan_id_mask,
                                       uint64_t irq_id_mask,
                                       uint64_t timeout_ns);

  // Memory beside the image processor.
  CommandPtr CreateBufferAlloc(uint32_t size, uint32_t align, int32_t* handle);
  CommandPtr CreateBufferFree(int32_t handle);
  CommandPtr CreateBufferRead(int32_t handle, int32_t offset, void* data,
                              uint32_t size);
  CommandPtr CreateBufferWrite(int32_t handle, int32_t offset, const void* data,
                               uint32_t size);

  CommandPtr CreateDmaAcquire(int32_t chan_id);
  CommandPtr CreateDmaBindIrq(int32_t chan_id, int32_t irq_id);  // -1 unbinds.
  // Null if the protocol has no such image.
  CommandPtr CreateDmaSetup(int32_t chan_id,
                            const common::hardware::DmaChannelConfig& config,
                            bool auto_start, bool notify_on_done);
  CommandPtr CreateDmaStart(int32_t chan_id);

  CommandPtr CreateIrqAcquire(int32_t irq_id);
  CommandPtr CreateIrqRelease(int32_t irq_id);
  CommandPtr CreateIrqAck(uint64_t irq_id_mask);
  // Adds what has fired, unless that is null.
  CommandPtr CreateIrqWait(const imx_hal::WaitInterrupts& wait,
                           imx_hal::TriggeredInterrupts* fired);

  CommandPtr CreateLbpAcquire(int32_t lbp_id);
  // Null if the protocol has no such border.
  CommandPtr CreateLbSetup(int32_t lbp_id, int32_t lb_id,
                           const common::hardware::LineBufferConfig& config);
  CommandPtr CreateLbpWriteRam(int32_t lbp_id, int32_t offset, const void* data,
                               uint32_t size);
  CommandPtr CreateLbpReadRam(int32_t lbp_id, int32_t offset, void* data,
                              uint32_t size);

  CommandPtr CreateStpAcquire(int32_t stp_id);
  CommandPtr CreateStpBindIrq(int32_t stp_id, int32_t irq_id);  // -1 unbinds.
  CommandPtr CreateStpUnbindIrq(int32_t stp_id);
  CommandPtr CreateStpStart(int32_t stp_id);
  CommandPtr CreateStpResumeOrStart(int32_t stp_id);
  CommandPtr CreateStpGetState(int32_t stp_id, imx_hal::ProcessorState* state);
  CommandPtr CreateStpGetAllState(uint64_t* enabled_mask,
                                  uint64_t* stalled_mask);  // May be null.
  CommandPtr CreateStpSetProgramName(int32_t stp_id, const std::string& name);
  CommandPtr CreateStpReset(int32_t stp_id);
  CommandPtr CreateStpResetAll();
  CommandPtr CreateStpWaitAll();
  // Constants, data and instructions.
  CommandPtr CreateStpWriteScram(int32_t stp_id, int32_t offset,
                                 const void* data, uint32_t size);
  CommandPtr CreateStpWriteSdram(int32_t stp_id, int32_t offset,
                                 const void* data, uint32_t size);
  CommandPtr CreateStpWriteIram(int32_t stp_id, int32_t offset,
                                const void* data, uint32_t size);
  CommandPtr CreateStpReadScram(int32_t stp_id, int32_t offset, void* data,
                                uint32_t size);
  CommandPtr CreateStpReadSdram(int32_t stp_id, int32_t offset, void* data,
                                uint32_t size);
  CommandPtr CreateStpReadIram(int32_t stp_id, int32_t offset, void* data,
                               uint32_t size);

  CommandPtr CreatePmonAcquire(imx_hal::PerformanceMonitorBlock block);
  CommandPtr CreatePmonRelease(imx_hal::PerformanceMonitorBlock block);
  CommandPtr CreatePmonWriteConfig(
      imx_hal::PerformanceMonitorBlock block, int32_t core_id,
      int32_t counter_id,
      const imx_hal::PerformanceMonitorCounterConfig& config);
  CommandPtr CreatePmonReadVal(imx_hal::PerformanceMonitorBlock block,
                               int32_t core_id, int32_t counter_id,
                               imx_hal::PerformanceMonitorValue* value);
  CommandPtr CreatePmonWriteVal(imx_hal::PerformanceMonitorBlock block,
                                int32_t core_id, int32_t counter_id,
                                const imx_hal::PerformanceMonitorValue& value);
  CommandPtr CreatePmonEnable(imx_hal::PerformanceMonitorBlock block,
                              int32_t core_id, bool enable,
                              int32_t channel_id_0, int32_t channel_id_1,
                              int32_t rd_pointer);

 private:
  friend class Command;

  CommandQueue(CommandIssuer* issuer, uint32_t q_id)
      : issuer_(issuer), q_id_(q_id) {}

  // The rest of the state is filled in by the caller.
  CommandPtr Create(CommandMessage::Type type);
  CommandPtr CreateStpWriteRam(CommandMessage::Type type, int32_t stp_id,
                               int32_t offset, const void* data, uint32_t size);
  CommandPtr CreateStpReadRam(CommandMessage::Type type, int32_t stp_id,
                              int32_t offset, void* data, uint32_t size);

  CommandIssuer* const issuer_;
  const uint32_t q_id_;
};

}  // namespace ipu

#endif  // KORVANE_HOST_SW_COMMAND_QUEUE_COMMAND_QUEUE_H_
