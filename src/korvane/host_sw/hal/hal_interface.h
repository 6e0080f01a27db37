#ifndef KORVANE_HOST_SW_HAL_HAL_INTERFACE_H_
#define KORVANE_HOST_SW_HAL_HAL_INTERFACE_H_

#include <cstddef>
#include <cstdint>
#include <string>

#include "absl/types/span.h"
#include "korvane/base/ipu_memory.h"
#include "korvane/compiler/common/interrupt_config.h"
#include "korvane/interfaces/hardware/dma_channel_config.h"
#include "korvane/interfaces/hardware/hal_types.h"
#include "korvane/interfaces/hardware/line_buffer_config.h"
#include "korvane/interfaces/software/buffer_description.h"

namespace imx_hal {

// In place of an interrupt id, to unbind.
constexpr int32_t kNoInterrupt = -1;

// Drives one image processor, wherever it is: each of its units, and the
// transfers between them and memory. A HardwareSetup makes the right one:
//
//   const std::unique_ptr<HalInterface> hal = setup->CreateHal();
//   if (hal == nullptr || hal->Initialize() != 0) return false;
//   hal->AllocateBulkResources(stps, lbps, channels, interrupts, timeout_ns);
//   ...
//   hal->Cleanup();
//
// Results are 0 or a negative errno, unless said otherwise; failures are
// logged. An implementation may send operations later, in order. Then it fills
// in results at the next wait, and what they point to must live until there.
//
// Stencil processors count from 1, everything else from 0. In masks, bit i
// stands for id i. What a configuration asks for must be possible on the
// processor; drivers and processors may refuse anything. One thread at a time.
class HalInterface {
 public:
  virtual ~HalInterface() = default;

  virtual int32_t Initialize() = 0;  // First of all.
  virtual int32_t ResetIpu() = 0;
  // Gives back whatever is still allocated, where that does not happen by
  // itself.
  virtual void Cleanup() {}

  // Allocation. Everything belongs to one user at a time.
  virtual int32_t AllocateProcessor(int32_t stp_id) = 0;
  virtual int32_t AllocateLineBufferPool(int32_t lbp_id) = 0;
  virtual int32_t AllocateDmaChannel(int32_t channel_id) = 0;
  virtual int32_t AllocateInterrupt(int32_t interrupt_id) = 0;
  // All or nothing. Waits until others have freed what is missing.
  virtual int32_t AllocateBulkResources(uint64_t stp_id_mask,
                                        uint64_t lbp_id_mask,
                                        uint64_t dma_channel_id_mask,
                                        uint64_t interrupt_id_mask,
                                        uint64_t timeout_ns) = 0;

  // Transfers.
  virtual int32_t AttachDmaBuffer(
      int32_t channel_id, const common::hardware::DmaChannelConfig& config,
      bool auto_start, bool notify_on_completion) = 0;
  virtual int32_t StartDmaTransfer(int32_t channel_id) = 0;
  virtual int32_t BindDmaInterrupt(int32_t channel_id,
                                   int32_t interrupt_id) = 0;

  // Line buffers.
  virtual int32_t SetupLineBuffer(
      int32_t lbp_id, int32_t lb_id,
      const common::hardware::LineBufferConfig& config) = 0;

  // Stencil processors. Programs get there through WriteBlobToMemory().
  virtual int32_t StartProcessor(int32_t stp_id) = 0;
  virtual int32_t ResetProcessor(int32_t stp_id) = 0;
  virtual int32_t ResetAllProcessors() = 0;
  virtual int32_t GetProcessorState(int32_t stp_id, ProcessorState* state) = 0;
  // Either may be null.
  virtual int32_t GetAllProcessorStates(uint64_t* enabled_mask,
                                        uint64_t* stalled_mask) = 0;
  virtual bool WaitForAllProcessorsIdle() = 0;  // False after a failure.
  virtual int32_t BindStpInterrupt(int32_t stp_id, int32_t interrupt_id) = 0;
  virtual void SetProgramName(int32_t /*stp_id*/, const std::string& /*name*/) {
  }

  // Adds what has fired, also when it fails. After -ETIMEDOUT it may be called
  // again. The mask of a wait that is over is then acknowledged.
  virtual int32_t WaitForInterrupts(const WaitInterrupts& wait,
                                    TriggeredInterrupts* fired) = 0;
  virtual int32_t AcknowledgeInterrupts(uint64_t /*interrupts_mask*/) {
    return 0;
  }

  // Memories of stencil processors and line-buffer pools. The other side is
  // host memory.
  virtual int32_t WriteBlobToMemory(
      const common::software::BufferDescription& blob,
      const common::hardware::IpuMemoryLocation& location) = 0;
  virtual int32_t ReadBlobFromMemory(
      const common::hardware::IpuMemoryLocation& location, uint32_t size,
      const DramLocation& destination) = 0;

  // Event counters. Allocation and release return what the driver does, where
  // 0 is success.
  virtual int32_t PerformanceMonitorAllocate(PerformanceMonitorBlock block) = 0;
  virtual int32_t PerformanceMonitorRelease(PerformanceMonitorBlock block) = 0;
  virtual int32_t PerformanceMonitorConfigWrite(
      PerformanceMonitorBlock block, int32_t core_id, int32_t counter_id,
      const PerformanceMonitorCounterConfig& config) = 0;
  virtual int32_t PerformanceMonitorValueRead(
      PerformanceMonitorBlock block, int32_t core_id, int32_t counter_id,
      PerformanceMonitorValue* value) = 0;
  virtual int32_t PerformanceMonitorValueWrite(
      PerformanceMonitorBlock block, int32_t core_id, int32_t counter_id,
      const PerformanceMonitorValue& value) = 0;
  // What a core's counters observe: two DMA channels, one read pointer.
  virtual int32_t PerformanceMonitorEnable(PerformanceMonitorBlock block,
                                           int32_t core_id, bool enable,
                                           int32_t channel_id_0,
                                           int32_t channel_id_1,
                                           int32_t read_pointer) = 0;

  // Only some image processors offer the rest. Here, each operation logs that
  // it is missing and returns -ENOSYS.

  virtual int32_t FreeProcessor(int32_t stp_id);
  virtual int32_t FreeLineBufferPool(int32_t lbp_id);
  virtual int32_t FreeDmaChannel(int32_t channel_id);
  virtual int32_t FreeInterrupt(int32_t interrupt_id);

  virtual int32_t ResetDma();
  virtual int32_t ResetDmaChannel(int32_t channel_id);

  // Memory that the image processor shares with the host. Nothing is copied
  // from a place to itself.
  virtual int32_t WriteToBuffer(void* device_address, size_t size,
                                const void* data);
  virtual int32_t ReadFromBuffer(const void* device_address, size_t size,
                                 void* data);

  // A program as text or, encoded, as bytes. For bytes, failures are positive.
  virtual int32_t SetupStencilProcessor(int32_t stp_id,
                                        const std::string& program);
  virtual int32_t SetupStencilProcessorBinary(
      int32_t stp_id, absl::Span<const uint8_t> program);
  virtual int32_t StopProcessor(int32_t stp_id);
  virtual int32_t ResumeProcessor(int32_t stp_id);
  virtual bool IsProcessorIdle(int32_t stp_id);  // False after a failure.
  int32_t GetProgramCounter(int32_t stp_id, int32_t* program_counter);

  // An empty mask disables.
  virtual int32_t StencilProcessorPcHistogramEnable(uint64_t stp_mask);
  virtual int32_t StencilProcessorPcHistogramClear(uint64_t stp_mask);
  virtual int32_t StencilProcessorPcHistogramRead(
      int32_t stp_id, StencilProcessorPcHistogram* histogram);

  // Camera links.
  virtual int32_t AllocateMipiInputStream(int32_t stream_id);
  virtual int32_t AllocateMipiOutputStream(int32_t stream_id);
  virtual int32_t FreeMipiInputStream(int32_t stream_id);
  virtual int32_t FreeMipiOutputStream(int32_t stream_id);
  virtual int32_t SetupMipiInputStream(int32_t stream_id,
                                       const MipiStreamConfig& config);
  virtual int32_t SetupMipiOutputStream(int32_t stream_id,
                                        const MipiStreamConfig& config);
  // Streams go to line buffers, or else straight to memory.
  virtual int32_t EnableMipiInputStreams(absl::Span<const uint8_t> stream_ids,
                                         int32_t interrupt_id,
                                         bool to_line_buffers);
  virtual int32_t EnableMipiOutputStreams(absl::Span<const uint8_t> stream_ids,
                                          int32_t interrupt_id);
  virtual int32_t EnableAllMipiInputStreams(int32_t interrupt_id,
                                            bool to_line_buffers);
  virtual int32_t EnableAllMipiOutputStreams(int32_t interrupt_id);
  virtual int32_t DisableMipiInputStreams(absl::Span<const uint8_t> stream_ids);
  virtual int32_t DisableMipiOutputStreams(
      absl::Span<const uint8_t> stream_ids);
  virtual int32_t DisableAllMipiInputStreams();
  virtual int32_t DisableAllMipiOutputStreams();
  virtual int32_t ResetMipiInputStream(int32_t stream_id);
  virtual int32_t ResetMipiOutputStream(int32_t stream_id);
  virtual int32_t CleanupMipiInputStream(int32_t stream_id);
  virtual int32_t CleanupMipiOutputStream(int32_t stream_id);
  virtual int32_t BindMipiInputInterrupt(int32_t stream_id,
                                         int32_t interrupt_id);
  virtual int32_t BindMipiOutputInterrupt(int32_t stream_id,
                                          int32_t interrupt_id);
};

}  // namespace imx_hal

#endif  // KORVANE_HOST_SW_HAL_HAL_INTERFACE_H_
