/*
 * Turns calls on an image processor into requests on one open device descriptor. The public
 * methods implement the general hardware interface, and a few private helpers stand behind them.
 * Memory transfers go either as one record or lane group by lane group, while camera streams share
 * one set of helpers for input and output, told apart by a table of request numbers. Request() is
 * the step that hands a request to the driver. Little lasts in the object between calls: the
 * buffers still to be read back, and the time left over from a wait that ended early.
 */
#ifndef KORVANE_HOST_SW_HAL_IPU_HARDWARE_HAL_H_
#define KORVANE_HOST_SW_HAL_IPU_HARDWARE_HAL_H_

#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <string>

#include "absl/types/span.h"
#include "base/flags.h"
#include "korvane/host_sw/hal/driver_interface.h"
#include "korvane/host_sw/hal/hal_interface.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "platform/device_node.h"

// Whether short or unaligned writes to an image processor's memory put zeros
// around their data, rather than keep what is there.
DECLARE_FLAG(bool, sram_write_pad_to_align);

namespace imx_hal {

// Drives an image processor through its kernel driver. Each operation is a
// request or a few.
//
// The driver cannot write into memory that is not shared with it. What a
// transfer brings for such a buffer is fetched at the end of a wait, so the
// buffer must live until that has succeeded, or anything has failed.
class IpuHardwareHal : public HalInterface {
 public:
  // Takes over the driver's descriptor. The description must live longer.
  IpuHardwareHal(int32_t fd, const common::hardware::IpuDescription* ipu_desc);
  ~IpuHardwareHal() override;
  // The object has taken over the descriptor and keeps the list of buffers still to be read back.
  // A copy would share the first and split the second, so copying is ruled out.
  IpuHardwareHal(const IpuHardwareHal&) = delete;
  IpuHardwareHal& operator=(const IpuHardwareHal&) = delete;

  int32_t Initialize() override;
  int32_t ResetIpu() override;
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
  int32_t GetProcessorState(int32_t stp_id, ProcessorState* state) override;
  int32_t GetAllProcessorStates(uint64_t* enabled_mask,
                                uint64_t* stalled_mask) override;
  bool WaitForAllProcessorsIdle() override;
  int32_t BindStpInterrupt(int32_t stp_id, int32_t interrupt_id) override;
  int32_t WaitForInterrupts(const WaitInterrupts& wait,
                            TriggeredInterrupts* fired) override;
  // The blob must lie in host memory and its size must fit in 32 bits. For memories that are moved
  // by lane, its width and height must also be multiples of the lane group's. A failure partway
  // leaves the groups sent before it written.
  int32_t WriteBlobToMemory(
      const common::software::BufferDescription& blob,
      const common::hardware::IpuMemoryLocation& location) override;
  // Lane memories are read in whole sheets: where a sheet has 512 bytes, a size of 1024 reads two,
  // while 0 or 700 is refused. The destination must be host memory with room for size bytes.
  int32_t ReadBlobFromMemory(
      const common::hardware::IpuMemoryLocation& location, uint32_t size,
      const DramLocation& destination) override;
  int32_t PerformanceMonitorAllocate(PerformanceMonitorBlock block) override;
  int32_t PerformanceMonitorRelease(PerformanceMonitorBlock block) override;
  int32_t PerformanceMonitorConfigWrite(
      PerformanceMonitorBlock block, int32_t core_id, int32_t counter_id,
      const PerformanceMonitorCounterConfig& config) override;
  int32_t PerformanceMonitorValueRead(PerformanceMonitorBlock block,
                                      int32_t core_id, int32_t counter_id,
                                      PerformanceMonitorValue* value) override;
  int32_t PerformanceMonitorValueWrite(
      PerformanceMonitorBlock block, int32_t core_id, int32_t counter_id,
      const PerformanceMonitorValue& value) override;
  int32_t PerformanceMonitorEnable(PerformanceMonitorBlock block,
                                   int32_t core_id, bool enable,
                                   int32_t channel_id_0, int32_t channel_id_1,
                                   int32_t read_pointer) override;
  int32_t FreeProcessor(int32_t stp_id) override;
  int32_t FreeLineBufferPool(int32_t lbp_id) override;
  int32_t FreeDmaChannel(int32_t channel_id) override;
  int32_t FreeInterrupt(int32_t interrupt_id) override;
  int32_t ResetDma() override;
  int32_t ResetDmaChannel(int32_t channel_id) override;
  int32_t WriteToBuffer(void* device_address, size_t size,
                        const void* data) override;
  int32_t ReadFromBuffer(const void* device_address, size_t size,
                         void* data) override;
  int32_t SetupStencilProcessor(int32_t stp_id,
                                const std::string& program) override;
  int32_t SetupStencilProcessorBinary(
      int32_t stp_id, absl::Span<const uint8_t> program) override;
  int32_t StopProcessor(int32_t stp_id) override;
  int32_t ResumeProcessor(int32_t stp_id) override;
  bool IsProcessorIdle(int32_t stp_id) override;
  int32_t StencilProcessorPcHistogramEnable(uint64_t stp_mask) override;
  int32_t StencilProcessorPcHistogramClear(uint64_t stp_mask) override;
  int32_t StencilProcessorPcHistogramRead(
      int32_t stp_id, StencilProcessorPcHistogram* histogram) override;
  int32_t AllocateMipiInputStream(int32_t stream_id) override;
  int32_t AllocateMipiOutputStream(int32_t stream_id) override;
  int32_t FreeMipiInputStream(int32_t stream_id) override;
  int32_t FreeMipiOutputStream(int32_t stream_id) override;
  // The stripe height must be above zero, or the call is refused before the driver sees it.
  int32_t SetupMipiInputStream(int32_t stream_id,
                               const MipiStreamConfig& config) override;
  // Has the same rule for the stripe height. The segment words per row and the segments per row
  // reach the driver for inputs only, so setting them here has no effect.
  int32_t SetupMipiOutputStream(int32_t stream_id,
                                const MipiStreamConfig& config) override;
  // An empty list is refused rather than taken to mean all streams. Ids travel as bits of a 32-bit
  // mask, so they must lie between 0 and 31.
  int32_t EnableMipiInputStreams(absl::Span<const uint8_t> stream_ids,
                                 int32_t interrupt_id,
                                 bool to_line_buffers) override;
  int32_t EnableMipiOutputStreams(absl::Span<const uint8_t> stream_ids,
                                  int32_t interrupt_id) override;
  int32_t EnableAllMipiInputStreams(int32_t interrupt_id,
                                    bool to_line_buffers) override;
  int32_t EnableAllMipiOutputStreams(int32_t interrupt_id) override;
  int32_t DisableMipiInputStreams(
      absl::Span<const uint8_t> stream_ids) override;
  int32_t DisableMipiOutputStreams(
      absl::Span<const uint8_t> stream_ids) override;
  // Sends a flag for all streams instead of a mask, so the caller need not know which ones are
  // enabled.
  int32_t DisableAllMipiInputStreams() override;
  int32_t DisableAllMipiOutputStreams() override;
  int32_t ResetMipiInputStream(int32_t stream_id) override;
  int32_t ResetMipiOutputStream(int32_t stream_id) override;
  int32_t CleanupMipiInputStream(int32_t stream_id) override;
  int32_t CleanupMipiOutputStream(int32_t stream_id) override;
  int32_t BindMipiInputInterrupt(int32_t stream_id,
                                 int32_t interrupt_id) override;
  int32_t BindMipiOutputInterrupt(int32_t stream_id,
                                  int32_t interrupt_id) override;

 private:
  // Only named here and defined beside the memory transfers. That is enough for the declarations
  // below, but a call of FindLaneMemory() needs the full type and must stand where the definition
  // can be seen.
  struct LaneMemory;
  struct MipiDirection;
  // There is one object for each direction, and SetUpStream() recognises inputs by the address of
  // kMipiInput. Helpers must be given these very objects by reference, as a copy of the input
  // table would be treated as an output.
  static const MipiDirection kMipiInput, kMipiOutput;

  // The driver's answer, or -1 and errno.
  int Request(driver::Request request) const {
    // Can be const, because the request acts on the device and leaves the members alone.
    return platform::DeviceNodeIoctl(fd_, request);
  }
  // The argument is a plain number, such as a stream id, or a pointer to a record. Its type is
  // taken from the caller and the request is only a value, so the compiler cannot tell whether the
  // two belong together.
  template <typename Argument>
  int Request(driver::Request request, Argument argument) const {
    return platform::DeviceNodeIoctl(fd_, request, argument);
  }

  bool HasFirstRecordForms() const;
  template <typename Terminal>
  int32_t SetUpDmaChannel(driver::Request request, int32_t channel_id,
                          const common::hardware::DmaChannelConfig& config,
                          bool auto_start, bool notify_on_completion);
  int32_t FetchReadBacks();
  int32_t FetchReadBack(int32_t channel_id,
                        const common::software::BufferDescription& image);
  // Both requests come from the caller, so that one helper can serve different kinds of unit.
  // Camera streams pass the pair from their direction's table.
  int32_t BindInterrupt(driver::Request bind, driver::Request unbind,
                        const char* unit, int32_t id, int32_t interrupt_id);
  int SendProgram(int32_t stp_id, const void* program, size_t size);

  // Gives nothing for memories that are not moved by lane group. WriteLanes() and ReadLanes() turn
  // that into an error.
  std::optional<LaneMemory> FindLaneMemory(
      common::hardware::IpuMemoryType memory) const;
  int32_t WriteLanes(const common::software::BufferDescription& blob,
                     const common::hardware::IpuMemoryLocation& location);
  int32_t ReadLanes(const common::hardware::IpuMemoryLocation& location,
                    uint32_t size, int64_t destination);
  // Works both ways and takes the direction from the request: kWriteLanes writes, anything else
  // reads. The blob's width and height must be whole lane groups, as the loops count groups by
  // division and would leave out a remainder without an error.
  int32_t MoveLanes(driver::Request request,
                    const common::software::BufferDescription& blob,
                    const common::hardware::IpuMemoryLocation& location,
                    const LaneMemory& memory);
  // The offset in the record is in bytes and must be a multiple of a sheet without halo, since the
  // driver is given an entry instead.
  int32_t BroadcastToLanes(const driver::LinearMemory<uintptr_t>& data);

  // Without ids, the last two mean all streams.
  int32_t RequestForStream(const MipiDirection& direction,
                           driver::Request request, int32_t stream_id,
                           const char* what);
  int32_t SetUpStream(const MipiDirection& direction, int32_t stream_id,
                      const MipiStreamConfig& config);
  // The optional keeps apart two cases that a bare span would merge: a missing list selects every
  // stream, while a present but empty one is an error.
  int32_t EnableStreams(const MipiDirection& direction,
                        std::optional<absl::Span<const uint8_t>> stream_ids,
                        int32_t interrupt_id, bool to_line_buffers);
  int32_t DisableStreams(const MipiDirection& direction,
                         std::optional<absl::Span<const uint8_t>> stream_ids);

  const int32_t fd_;
  // Not owned. Transfers by lane read the sizes of sheets and lane groups from it on each call.
  const common::hardware::IpuDescription* const ipu_desc_;
  // What DMA channels write into the host's own memory.
  std::map<int32_t, common::software::BufferDescription> read_backs_;

  // A wait that ended early leaves its time to the next for the same
  // interrupts.
  uint64_t waited_mask_ = 0;
  int64_t time_left_ns_ = 0;
};

}  // namespace imx_hal

#endif  // KORVANE_HOST_SW_HAL_IPU_HARDWARE_HAL_H_
