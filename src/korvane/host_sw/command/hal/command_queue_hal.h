#ifndef KORVANE_HOST_SW_COMMAND_HAL_COMMAND_QUEUE_HAL_H_
#define KORVANE_HOST_SW_COMMAND_HAL_COMMAND_QUEUE_HAL_H_

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "absl/time/time.h"
#include "korvane/host_sw/command/queue/command_queue.h"
#include "korvane/host_sw/command/transport/command_timeouts.h"
#include "korvane/host_sw/hal/hal_interface.h"

namespace ipu {

// Drives an image processor on another chip, through a queue of commands:
//
//   hal->SetupLineBuffer(lbp_id, lb_id, config);
//   hal->GetProcessorState(stp_id, &state);
//   if (!hal->WaitForPendingCommands(timeout)) return false;
//
// Operations only put commands into the queue and return 0, or -EINVAL for what
// no command can say. How these went, and what they return, is known after the
// next wait. The processor frees everything at Cleanup(), so that freeing
// single units does nothing.
class CommandQueueHal : public imx_hal::HalInterface {
 public:
  using Commands = std::vector<std::unique_ptr<Command>>;

  // The same object, or null if the image processor is on this chip.
  static CommandQueueHal* From(imx_hal::HalInterface* hal) {
    return dynamic_cast<CommandQueueHal*>(hal);
  }

  // The queue must live longer.
  CommandQueueHal(CommandQueue* queue, const CommandTimeouts& timeouts)
      : queue_(queue), timeouts_(timeouts) {}

  // Whether everything since the last wait has succeeded. What has not been
  // performed in time is cancelled.
  bool WaitForPendingCommands(absl::Duration timeout);
  void ResumeOrStartStp(int32_t stp_id);

  // For those who wait themselves, or send something of their own.
  CommandQueue* queue() const { return queue_; }
  Commands TakePendingCommands() { return std::move(pending_); }
  void Send(std::unique_ptr<Command> command);

  int32_t Initialize() override { return 0; }
  int32_t ResetIpu() override;
  void Cleanup() override;
  int32_t AllocateProcessor(int32_t stp_id) override;
  int32_t AllocateLineBufferPool(int32_t lbp_id) override;
  int32_t AllocateDmaChannel(int32_t channel_id) override;
  int32_t AllocateInterrupt(int32_t interrupt_id) override;
  int32_t AllocateBulkResources(uint64_t stp_id_mask, uint64_t lbp_id_mask,
                                uint64_t dma_channel_id_mask,
                                uint64_t interrupt_id_mask,
                                uint64_t timeout_ns) override;
  int32_t AttachDmaBuffer(int32_t channel_id,
                          const common::hardware::DmaChannelConfig& config,
                          bool auto_start, bool notify_on_completion) override;
  int32_t StartDmaTransfer(int32_t channel_id) override;
  int32_t BindDmaInterrupt(int32_t channel_id, int32_t interrupt_id) override;
  int32_t SetupLineBuffer(
      int32_t lbp_id, int32_t lb_id,
      const common::hardware::LineBufferConfig& config) override;
  int32_t StartProcessor(int32_t stp_id) override;
  int32_t ResetProcessor(int32_t stp_id) override;
  int32_t ResetAllProcessors() override;
  int32_t GetProcessorState(int32_t stp_id,
                            imx_hal::ProcessorState* state) override;
  int32_t GetAllProcessorStates(uint64_t* enabled_mask,
                                uint64_t* stalled_mask) override;
  bool WaitForAllProcessorsIdle() override;
  int32_t BindStpInterrupt(int32_t stp_id, int32_t interrupt_id) override;
  void SetProgramName(int32_t stp_id, const std::string& name) override;
  int32_t WaitForInterrupts(const imx_hal::WaitInterrupts& wait,
                            imx_hal::TriggeredInterrupts* fired) override;
  int32_t AcknowledgeInterrupts(uint64_t interrupts_mask) override;
  // Scalar memories of processors, and pools.
  int32_t WriteBlobToMemory(
      const common::software::BufferDescription& blob,
      const common::hardware::IpuMemoryLocation& location) override;
  int32_t ReadBlobFromMemory(
      const common::hardware::IpuMemoryLocation& location, uint32_t size,
      const imx_hal::DramLocation& destination) override;
  int32_t PerformanceMonitorAllocate(
      imx_hal::PerformanceMonitorBlock block) override;
  int32_t PerformanceMonitorRelease(
      imx_hal::PerformanceMonitorBlock block) override;
  int32_t PerformanceMonitorConfigWrite(
      imx_hal::PerformanceMonitorBlock block, int32_t core_id,
      int32_t counter_id,
      const imx_hal::PerformanceMonitorCounterConfig& config) override;
  // Waits for everything before it, too, and fails if any of that has.
  int32_t PerformanceMonitorValueRead(
      imx_hal::PerformanceMonitorBlock block, int32_t core_id,
      int32_t counter_id, imx_hal::PerformanceMonitorValue* value) override;
  int32_t PerformanceMonitorValueWrite(
      imx_hal::PerformanceMonitorBlock block, int32_t core_id,
      int32_t counter_id,
      const imx_hal::PerformanceMonitorValue& value) override;
  int32_t PerformanceMonitorEnable(imx_hal::PerformanceMonitorBlock block,
                                   int32_t core_id, bool enable,
                                   int32_t channel_id_0, int32_t channel_id_1,
                                   int32_t read_pointer) override;
  int32_t FreeProcessor(int32_t /*stp_id*/) override { return 0; }
  int32_t FreeLineBufferPool(int32_t /*lbp_id*/) override { return 0; }
  int32_t FreeDmaChannel(int32_t /*channel_id*/) override { return 0; }
  int32_t FreeInterrupt(int32_t /*interrupt_id*/) override { return 0; }
  int32_t FreeMipiInputStream(int32_t /*stream_id*/) override { return 0; }
  int32_t FreeMipiOutputStream(int32_t /*stream_id*/) override { return 0; }

 private:
  int32_t SendIfKnown(std::unique_ptr<Command> command);

  CommandQueue* const queue_;
  const CommandTimeouts timeouts_;
  Commands pending_;  // In their order.
};

}  // namespace ipu

#endif  // KORVANE_HOST_SW_COMMAND_HAL_COMMAND_QUEUE_HAL_H_
