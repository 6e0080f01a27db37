/*
 * Turns HAL calls into requests to a kernel driver through one device node, which the object owns.
 * Arguments travel as plain numbers or as driver records, and a negative answer becomes an errno
 * for the caller. Some state outlives a call. read_backs_ lists images whose pixels the driver
 * still holds: AttachDmaBuffer() adds them, a successful WaitForInterrupts() copies out those that
 * are ready, and DMA resets or freeing the channel drop them. time_left_ns_ and waited_mask_ let a
 * wait that ended early continue with its remaining time until ResetAllProcessors() begins another
 * job.
 */
#include "korvane/host_sw/hal/ipu_hardware_hal.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <vector>

#include "absl/strings/str_cat.h"
#include "absl/time/clock.h"
#include "absl/time/time.h"
#include "base/check.h"
#include "base/log.h"
#include "korvane/compiler/common/line_buffer_util.h"
#include "korvane/host_sw/hal/driver_answer.h"
#include "korvane/host_sw/hal/driver_records.h"

namespace imx_hal {
namespace {

using common::hardware::DmaChannelConfig;
using common::hardware::HardwareVersionMajor;
using common::hardware::IpuDescription;
using common::hardware::LineBufferConfig;
using common::software::BufferDescription;

using Address = uintptr_t;

constexpr char kRecoverable[] = " (Note: IPU Runtime may be able to recover)";

// Like Report(), for what others may have allocated.
template <typename... Text>
int32_t ReportAllocation(int answer, const Text&... text) {
  if (answer >= 0) return 0;
  // Taken before logging, which may change errno. Positive answers have already left as 0, so
  // callers need only compare with 0.
  const int32_t error = -errno;
  LOG(WARNING) << absl::StrCat(text...) << ", error = " << error
               << kRecoverable;
  return error;
}

Address ToAddress(const void* data) { return reinterpret_cast<Address>(data); }

// Each interrupt once, also if the wait had to go on. The ids are the caller's
// own, whatever the driver has done to them.
void AddFired(const WaitInterrupts& wait, const driver::InterruptWait& record,
              TriggeredInterrupts* fired) {
  // Entry i of the record answers entry i of the wait, because WaitForInterrupts() fills the
  // record in that order. The two loops have to change together.
  for (size_t i = 0; i < wait.entries().size(); ++i) {
    const auto& entry = record.entries[i];
    const int32_t id = wait.entries()[i].interrupt_id;
    // Interrupts that *fired already holds go to the driver marked as fired and may come back that
    // way. Skipping them keeps the first timestamp, error and payload.
    if (entry.fired == 0 || fired->HasInterrupt(id)) continue;
    CHECK(fired->AddTriggeredInterrupt(id, entry.timestamp_ns, entry.error,
                                       entry.payload));
  }
}

uint32_t NumberOf(PerformanceMonitorBlock block) {
  // A number beyond the last block is a programming error and ends the process before a record is
  // sent.
  CHECK_LE(block, PERFORMANCE_MONITOR_STP) << "Unreachable code ";
  return block;
}

driver::CounterConfig::Operand MakeOperand(
    const PerformanceMonitorCounterConfig::Operand& operand) {
  return {operand.sel, operand.mask, operand.match, operand.inv};
}

}  // namespace

// Takes over fd and closes it in the destructor, so the caller must not close it too. The
// description is only pointed to and has to outlive this object.
IpuHardwareHal::IpuHardwareHal(int32_t fd, const IpuDescription* ipu_desc)
    : fd_(fd), ipu_desc_(ipu_desc) {
  CHECK(fd_ != -1);
}

IpuHardwareHal::~IpuHardwareHal() { platform::CloseDeviceNode(fd_); }

int32_t IpuHardwareHal::Initialize() {
  read_backs_.clear();
  auto capabilities = driver::Capabilities();
  int answer =
      TEMP_FAILURE_RETRY(Request(driver::kGetCapabilities, &capabilities));
  // ENOTTY is how a driver says that it does not know a request, so the other capabilities request
  // gets its turn. Any other failure is final, except EINTR, for which TEMP_FAILURE_RETRY repeats
  // the same request.
  if (answer < 0 && errno == ENOTTY) {
    answer =
        TEMP_FAILURE_RETRY(Request(driver::kGetIpuCapabilities, &capabilities));
  }
  return Report(answer, "unable to get IPU capabilities");
}

int32_t IpuHardwareHal::ResetIpu() {
  // Dropped before the request, and so also if the reset fails. Images of earlier transfers are
  // then no longer filled in, and their channels accept new destinations.
  read_backs_.clear();
  return Report(Request(driver::kResetIpu), "IPU reset failed");
}

int32_t IpuHardwareHal::AllocateProcessor(int32_t stp_id) {
  return ReportAllocation(Request(driver::kAllocateProcessor, stp_id), "stp",
                          stp_id, ": unable to allocate processor ");
}

int32_t IpuHardwareHal::AllocateLineBufferPool(int32_t lbp_id) {
  return ReportAllocation(Request(driver::kAllocateLineBufferPool, lbp_id),
                          "lbp", lbp_id,
                          ": unable to allocate line buffer pool");
}

int32_t IpuHardwareHal::AllocateDmaChannel(int32_t channel_id) {
  return ReportAllocation(Request(driver::kAllocateDmaChannel, channel_id),
                          "dma_ch", channel_id,
                          ": unable to allocate dma channel");
}

int32_t IpuHardwareHal::AllocateInterrupt(int32_t interrupt_id) {
  return ReportAllocation(Request(driver::kAllocateInterrupt, interrupt_id),
                          "int", interrupt_id,
                          ": unable to allocate interrupt ");
}

int32_t IpuHardwareHal::AllocateBulkResources(uint64_t stp_id_mask,
                                              uint64_t lbp_id_mask,
                                              uint64_t dma_channel_id_mask,
                                              uint64_t interrupt_id_mask,
                                              uint64_t timeout_ns) {
  // Stencil processors count from 1, but the driver's mask starts with the first one at bit 0.
  // Processors 1 and 3 are 0b1010 for the caller and 0b101 in the record; the caller's bit 0
  // stands for no processor and falls out.
  driver::BulkAllocation record = {stp_id_mask >> 1, lbp_id_mask,
                                   dma_channel_id_mask, interrupt_id_mask,
                                   timeout_ns};
  // Fixed before the first request, so that signals cannot stretch the wait. The cap keeps
  // timeouts above INT64_MAX from turning negative in a signed duration.
  const absl::Time deadline =
      absl::Now() +
      absl::Nanoseconds(std::min<uint64_t>(timeout_ns, INT64_MAX));
  int answer = Request(driver::kAllocateBulk, &record);
  while (answer < 0 && errno == EINTR) {
    // If 5 s were asked for and a signal came after 2 s, the next request asks for about 3 s. Past
    // the deadline it asks for 0, since a negative time would become a huge one in the unsigned
    // field.
    record.timeout_ns = absl::ToInt64Nanoseconds(
        std::max(deadline - absl::Now(), absl::ZeroDuration()));
    answer = Request(driver::kAllocateBulk, &record);
  }
  return ReportAllocation(
      answer, "Unable to allocate bulk resources; stp_id_mask = ",
      absl::Hex(stp_id_mask), " lbp_id_mask = ", absl::Hex(lbp_id_mask),
      " dma_channel_id_mask = ", absl::Hex(dma_channel_id_mask),
      " interrupt_id_mask = ", absl::Hex(interrupt_id_mask),
      " timeout_ns = ", absl::Hex(timeout_ns), " ");
}

int32_t IpuHardwareHal::FreeProcessor(int32_t stp_id) {
  return Report(Request(driver::kFreeProcessor, stp_id), "stp", stp_id,
                ": unable to release processor ");
}

int32_t IpuHardwareHal::FreeLineBufferPool(int32_t lbp_id) {
  return Report(Request(driver::kFreeLineBufferPool, lbp_id), "lbp", lbp_id,
                ": unable to release line buffer pool ");
}

int32_t IpuHardwareHal::FreeDmaChannel(int32_t channel_id) {
  // An image still waiting for its pixels is forgotten here. Whoever needs the data has to let a
  // successful wait fetch it before freeing the channel.
  read_backs_.erase(channel_id);
  return Report(Request(driver::kFreeDmaChannel, channel_id), "dma_ch",
                channel_id, ": unable to release dma channel ");
}

int32_t IpuHardwareHal::FreeInterrupt(int32_t interrupt_id) {
  return Report(Request(driver::kFreeInterrupt, interrupt_id), "int",
                interrupt_id, ": unable to release interrupt ");
}

int32_t IpuHardwareHal::ResetDma() {
  read_backs_.clear();
  return Report(Request(driver::kResetDma), "DMA reset failed");
}

int32_t IpuHardwareHal::ResetDmaChannel(int32_t channel_id) {
  read_backs_.erase(channel_id);
  return Report(Request(driver::kResetDmaChannel, channel_id),
                "dma channel reset failed");
}

int32_t IpuHardwareHal::AttachDmaBuffer(int32_t channel_id,
                                        const DmaChannelConfig& config,
                                        bool auto_start,
                                        bool notify_on_completion) {
  const BufferDescription& image = config.buffer_description;
  // Memory that is not shareable gets its pixels in a second step: the driver holds them until
  // FetchReadBacks() copies them out. Transfers into line buffers or shareable memory need no such
  // entry.
  const bool needs_read_back =
      config.dst_terminal == common::hardware::DMA_CHANNEL_TERMINAL_DRAM &&
      !image.shareable;
  // There is one entry per channel, so attaching another such buffer now would replace the one
  // that the waiting data belongs to. Fetching the data, freeing the channel or resetting DMA
  // makes room again.
  if (needs_read_back && read_backs_.count(channel_id) != 0) {
    LOG(ERROR) << "dma" << channel_id
               << " still has data for the buffer before";
    return -EBUSY;
  }
  // The record type and the request have to be chosen together, because each request goes with one
  // layout of the record.
  const int32_t error = HasFirstRecordForms()
                            ? SetUpDmaChannel<driver::FirstTerminal<Address>>(
                                  driver::kSetUpDmaChannel, channel_id, config,
                                  auto_start, notify_on_completion)
                            : SetUpDmaChannel<driver::SecondTerminal<Address>>(
                                  driver::kSetUpDmaChannelSecond, channel_id,
                                  config, auto_start, notify_on_completion);
  // Entered only once the driver has accepted the transfer. Otherwise later waits would ask for
  // the status of a transfer that was never set up.
  if (error == 0 && needs_read_back) {
    BufferDescription& result = read_backs_[channel_id];
    result = image;
    // Nothing comes for what lies before the image.
    result.width =
        std::max<int64_t>(0, image.width + std::min(config.image_offset.x, 0));
    // With a height of 480 and an offset of -16, 464 rows remain; with +16, min() gives 0 and the
    // height stays 480. An offset that lies further out than the image is high gives 0, not a
    // negative height. The width is treated likewise.
    result.height =
        std::max<int64_t>(0, image.height + std::min(config.image_offset.y, 0));
  }
  return error;
}

template <typename Terminal>
int32_t IpuHardwareHal::SetUpDmaChannel(driver::Request request,
                                        int32_t channel_id,
                                        const DmaChannelConfig& config,
                                        bool auto_start,
                                        bool notify_on_completion) {
  // Both checks come before the record is made, because MakeDmaChannelRecord() expects a transfer
  // without a fault and the driver does not check sizes. A refusal sends nothing, and
  // AttachDmaBuffer() then enters no read-back.
  const char* const fault =
      FindFault(config, *ipu_desc_, /*has_slices=*/!HasFirstRecordForms());
  if (fault != nullptr) return Refuse(fault);
  const util::Status alignment =
      korvane::CheckDmaChannelConfigAlignment(config, ipu_desc_->dma_desc);
  if (!alignment.ok()) return Refuse(alignment.ToString());

  auto record = MakeDmaChannelRecord<Terminal>(config);
  record.channel_id = channel_id;
  record.notify_on_completion = notify_on_completion;
  record.auto_start = auto_start;
  return Report(Request(request, &record), "setup dma channel", channel_id,
                " failed");
}

// The description's version counts, not the driver's own.
bool IpuHardwareHal::HasFirstRecordForms() const {
  // Three choices hang on this and have to agree: the layout of the DMA record with its request,
  // whether FindFault() allows for slices, and which request sets up a line buffer.
  return ipu_desc_->hardware_version_major < HardwareVersionMajor::MIRLOX_MAJOR;
}

int32_t IpuHardwareHal::StartDmaTransfer(int32_t channel_id) {
  return Report(Request(driver::kStartDmaTransfer, channel_id),
                "start dma transfer failed");
}

int32_t IpuHardwareHal::BindDmaInterrupt(int32_t channel_id,
                                         int32_t interrupt_id) {
  return BindInterrupt(driver::kBindDmaInterrupt, driver::kUnbindDmaInterrupt,
                       "dma", channel_id, interrupt_id);
}

int32_t IpuHardwareHal::BindInterrupt(driver::Request bind,
                                      driver::Request unbind, const char* unit,
                                      int32_t id, int32_t interrupt_id) {
  // The two requests take different arguments: binding needs a record with both ids, unbinding
  // just the unit's number.
  if (interrupt_id != kNoInterrupt) {
    driver::InterruptBinding record = {id, interrupt_id};
    return Report(Request(bind, &record), unit, id, ": bind to int",
                  interrupt_id, " failed");
  }
  const int answer = Request(unbind, id);
  // ENOENT means that nothing was bound, which is the state the caller asked for. It counts as
  // success, so unbinding twice does no harm.
  if (answer < 0 && errno == ENOENT) {
    LOG(WARNING) << unit << id << ": no interrupt to unbind";
    return 0;
  }
  return Report(answer, unit, id, ": unbind failed");
}

int32_t IpuHardwareHal::WriteToBuffer(void* device_address, size_t size,
                                      const void* data) {
  CHECK(device_address != nullptr);
  CHECK(data != nullptr);
  // Shared memory may be filled in place, and then both pointers are equal. memcpy() must not be
  // given overlapping ranges, so that case is left out; ranges that overlap only partly are not
  // allowed.
  if (device_address != data) std::memcpy(device_address, data, size);
  return 0;
}

int32_t IpuHardwareHal::ReadFromBuffer(const void* device_address, size_t size,
                                       void* data) {
  // The same copy in the other direction: data is now the destination and device_address the
  // source. Neither may be null, even for a size of 0.
  return WriteToBuffer(data, size, device_address);
}

int32_t IpuHardwareHal::SetupLineBuffer(int32_t lbp_id, int32_t lb_id,
                                        const LineBufferConfig& config) {
  // First the configuration has to be consistent in itself, then MakeLineBufferRecord() decides
  // whether its numbers and the two ids fit into the record. Either refusal comes before any
  // request.
  const util::Status status = korvane::CheckLineBufferConfig(config);
  if (!status.ok()) return Refuse(status.ToString());
  auto record = MakeLineBufferRecord(lbp_id, lb_id, config);
  if (!record.has_value()) {
    return Refuse(absl::StrCat("No line buffer ", lb_id, " of pool ", lbp_id,
                               " holds this image"));
  }
  // Both kinds of driver take the same record here; only the request differs, unlike for DMA
  // channels.
  return Report(Request(HasFirstRecordForms() ? driver::kSetUpLineBuffer
                                              : driver::kSetUpLineBufferSecond,
                        &*record),
                "setup line buffer failed");
}

int32_t IpuHardwareHal::StartProcessor(int32_t stp_id) {
  return Report(Request(driver::kStartProcessor, stp_id),
                "start processor failed");
}

int32_t IpuHardwareHal::StopProcessor(int32_t stp_id) {
  return Report(Request(driver::kStopProcessor, stp_id),
                "stop processor failed");
}

int32_t IpuHardwareHal::ResumeProcessor(int32_t stp_id) {
  return Report(Request(driver::kResumeProcessor, stp_id),
                "resume processor failed");
}

int32_t IpuHardwareHal::ResetProcessor(int32_t stp_id) {
  return Report(Request(driver::kResetProcessor, stp_id),
                "reset processor failed");
}

int32_t IpuHardwareHal::ResetAllProcessors() {
  // Without this, a wait for the same interrupts in the next job would get only what an unfinished
  // wait had left. At 0, WaitForInterrupts() starts from the timeout it is given.
  time_left_ns_ = 0;  // What comes is another job.
  return Report(Request(driver::kResetAllProcessors),
                "reset all processors failed");
}

int32_t IpuHardwareHal::GetProcessorState(int32_t stp_id,
                                          ProcessorState* state) {
  auto record = driver::ProcessorState();
  record.stp_id = static_cast<uint8_t>(stp_id);
  const int32_t error = Report(Request(driver::kGetProcessorState, &record),
                               "get program state failed");
  // A failure leaves *state untouched.
  if (error != 0) return error;
  *state = {record.enabled != 0, record.stalled != 0,
            static_cast<int32_t>(record.program_counter)};
  return 0;
}

int32_t IpuHardwareHal::GetAllProcessorStates(uint64_t* enabled_mask,
                                              uint64_t* stalled_mask) {
  auto record = driver::AllProcessorStates();
  const int32_t error = Report(Request(driver::kGetAllProcessorStates, &record),
                               "get all processor states failed");
  if (error != 0) return error;
  if (enabled_mask != nullptr) *enabled_mask = record.enabled_mask;
  if (stalled_mask != nullptr) *stalled_mask = record.stalled_mask;
  return 0;
}

bool IpuHardwareHal::WaitForAllProcessorsIdle() {
  return Report(Request(driver::kWaitForAllProcessorsIdle),
                "wait for all stps to go idle failed") == 0;
}

bool IpuHardwareHal::IsProcessorIdle(int32_t stp_id) {
  const int answer = Request(driver::kIsProcessorIdle, stp_id);
  // The answer carries data as well as success: 1 means idle, 0 means busy. Report() maps both to
  // 0, so the answer has to be looked at again.
  return Report(answer, "get processor idle failed") == 0 && answer == 1;
}

int32_t IpuHardwareHal::BindStpInterrupt(int32_t stp_id, int32_t interrupt_id) {
  if (interrupt_id == kNoInterrupt) {
    return Report(Request(driver::kUnbindStpInterrupt, stp_id),
                  "unbind stp interrupt failed");
  }
  driver::InterruptBinding record = {stp_id, interrupt_id};
  return Report(Request(driver::kBindStpInterrupt, &record),
                "bind stp interrupt failed");
}

int32_t IpuHardwareHal::SetupStencilProcessor(int32_t stp_id,
                                              const std::string& program) {
  // With its final zero.
  return Report(SendProgram(stp_id, program.c_str(), program.size() + 1),
                "setup stencil processor failed");
}

int32_t IpuHardwareHal::SetupStencilProcessorBinary(
    int32_t stp_id, absl::Span<const uint8_t> program) {
  if (SendProgram(stp_id, program.data(), program.size()) >= 0) return 0;
  // Saved before logging can change it, and returned positive, as the interface says for encoded
  // programs. A caller that tests for a result below 0 would miss the failure.
  const int32_t error = errno;
  LOG(ERROR) << "setup stencil processor failed, error = " << error;
  return error;
}

int IpuHardwareHal::SendProgram(int32_t stp_id, const void* program,
                                size_t size) {
  // The record holds only the address, so the program has to stay in place until the request
  // returns. The size includes the final zero for text, but is just the number of bytes for an
  // encoded program.
  driver::UnitData<Address> record = {stp_id, ToAddress(program),
                                      static_cast<uint32_t>(size)};
  return Request(driver::kSetProgram, &record);
}

int32_t IpuHardwareHal::StencilProcessorPcHistogramEnable(uint64_t stp_mask) {
  return Report(
      Request(driver::kEnableHistogram, static_cast<uint32_t>(stp_mask)),
      "KV_STP_PC_HISTOGRAM_ENABLE failed");
}

int32_t IpuHardwareHal::StencilProcessorPcHistogramClear(uint64_t stp_mask) {
  return Report(
      Request(driver::kClearHistogram, static_cast<uint32_t>(stp_mask)),
      "KV_STP_PC_HISTOGRAM_CLEAR failed");
}

int32_t IpuHardwareHal::StencilProcessorPcHistogramRead(
    int32_t stp_id, StencilProcessorPcHistogram* histogram) {
  // The bins follow the record.
  constexpr size_t kHeaderWords = sizeof(driver::Histogram) / sizeof(uint32_t);
  // One block of memory takes the record and, right behind it, one word for each entry of the
  // instruction memory. With 2048 entries, that is kHeaderWords + 2048 words, and the caller gets
  // 2048 bins.
  std::vector<uint32_t> words(kHeaderWords +
                              ipu_desc_->stp_desc.instruction_memory_entries);
  driver::Histogram record = {stp_id, 0, 0};
  // Copied in and back out, because the vector holds plain words and not a driver::Histogram. The
  // driver writes to the vector, so record shows the new flags only after the second copy.
  std::memcpy(words.data(), &record, sizeof(record));
  const int32_t error = Report(Request(driver::kReadHistogram, words.data()),
                               "KV_STP_PC_HISTOGRAM_READ failed");
  if (error != 0) return error;
  std::memcpy(&record, words.data(), sizeof(record));
  *histogram = {record.disabled,
                record.running,
                {words.begin() + kHeaderWords, words.end()}};
  return 0;
}

// Makes one record from the wait, repeats the request while signals interrupt it, and collects
// what fired after each round, so that a failing round loses nothing. Read-backs are fetched only
// after a successful request: after -ETIMEDOUT, destination images may still lack their pixels.
int32_t IpuHardwareHal::WaitForInterrupts(const WaitInterrupts& wait,
                                          TriggeredInterrupts* fired) {
  auto record = driver::InterruptWait();
  for (const WaitInterrupts::Entry& entry : wait.entries()) {
    auto& interrupt = record.entries[record.num_entries++];
    interrupt.interrupt_id = entry.interrupt_id;
    // What the caller has collected before counts as fired from the start, so a continued wait can
    // build on it. Such an entry still adds to num_required if it is required.
    interrupt.fired = fired->HasInterrupt(entry.interrupt_id);
    if (entry.priority) interrupt.flags |= driver::kPriority;
    if (!entry.required) continue;
    interrupt.flags |= driver::kRequired;
    ++record.num_required;
  }
  // Say a wait of 100 ms returns after 30 ms without all required interrupts. Calling again with
  // the same interrupts goes on with 70 ms, not with another 100. Other interrupts, or nothing
  // left, start from the wait's own timeout.
  const bool goes_on =
      time_left_ns_ != 0 && waited_mask_ == wait.interrupts_mask();
  record.time_left_ns =
      goes_on ? time_left_ns_ : absl::ToInt64Nanoseconds(wait.timeout());
  waited_mask_ = wait.interrupts_mask();

  int error;
  do {
    // Whatever the driver says, waits only get shorter.
    const int64_t longest_ns = std::max<int64_t>(record.time_left_ns, 0);
    // errno is read at once, before the calls below can change it.
    error = Request(driver::kWaitForInterrupts, &record) < 0 ? errno : 0;
    // If 50 ms were left and the driver reports 80, 50 are kept; a negative value becomes 0. The
    // next round after EINTR starts from this value.
    record.time_left_ns =
        std::clamp<int64_t>(record.time_left_ns, 0, longest_ns);
    // This is the time that is left, not the time spent waiting.
    fired->set_wait_time(absl::Nanoseconds(record.time_left_ns));
    AddFired(wait, record, fired);
  } while (error == EINTR);

  // Only a wait that ended too early goes on with the next one.
  const bool is_over = fired->HasAllInterrupts(wait.required_mask());
  // Time is kept after a success that lacks required interrupts and after a timeout; any other
  // error drops it. If a timeout leaves 0, there is nothing to continue, and the next wait gets
  // its full timeout.
  const bool goes_on_later = error == 0 ? !is_over : error == ETIMEDOUT;
  time_left_ns_ = goes_on_later ? record.time_left_ns : 0;
  return error == 0 ? FetchReadBacks() : -error;
}

// The driver returns all bytes from the first pixel to the end of the last row.
// Where an image is wider than its part, others write what lies between.
int32_t IpuHardwareHal::FetchReadBack(int32_t channel_id,
                                      const BufferDescription& image) {
  // A buffer of its own, since the driver's bytes include the gaps between rows. Received straight
  // into the image, they would overwrite what others have put there.
  std::vector<uint8_t> bytes(image.ComputeSize());
  driver::UnitData<Address> record = {channel_id, ToAddress(bytes.data()),
                                      static_cast<uint32_t>(bytes.size())};
  const int32_t error =
      Report(Request(driver::kReadBack, &record), "read dma transfer failed");
  if (error != 0) {
    LOG(ERROR) << "error reading data for dma channel_id " << channel_id
               << " err = " << error;
    return error;
  }
  // Of pixels, or of tiles.
  BufferDescription row = image;
  // Cut down to a single row of a single plane, the description yields the number of bytes for one
  // copy.
  row.planes = row.height = 1;
  const auto row_size = static_cast<size_t>(row.ComputeUsedSize());
  // Tiles are 4 rows high, so one copy covers 4 rows. A tiled image of height 10 is copied at y =
  // 0, 4 and 8, the last time for a row of tiles that is only partly used.
  const int64_t row_height =
      image.layout == common::software::BUFFER_LAYOUT_TILED ? 4 : 1;
  uint8_t* const pixels = image.GetBaseAddressAsPointer();
  for (int64_t plane = 0; plane < image.planes; ++plane) {
    for (int64_t y = 0; y < image.height; y += row_height) {
      // The same offset serves both sides, because the received bytes are laid out like the image
      // from its first pixel. The division needs rows that start on a whole byte.
      const int64_t offset = image.GetBitOffset(0, y, plane) / 8;
      std::memcpy(pixels + offset, &bytes[offset], row_size);
    }
  }
  return 0;
}

int32_t IpuHardwareHal::FetchReadBacks() {
  // A negative status is a failure, 0 means that the data is not there yet, and a positive one
  // that it can be fetched. Entries that are not ready stay for a later wait, so a success does
  // not mean that every image is complete.
  for (auto it = read_backs_.begin(); it != read_backs_.end();) {
    const auto& [channel_id, image] = *it;
    const int is_ready = Request(driver::kGetReadBackStatus, channel_id);
    int32_t error = Report(is_ready, "error getting status for dma channel_id ",
                           channel_id);
    if (error == 0 && is_ready > 0) {
      error = FetchReadBack(channel_id, image);
    }
    // The first failure ends the round. Images fetched before it are done and gone from the list;
    // this one and those behind it are kept, and the next successful wait asks for them again.
    if (error != 0) return error;
    // Moves on only now, because channel_id and image refer into the entry that may be erased.
    it = is_ready > 0 ? read_backs_.erase(it) : std::next(it);
  }
  return 0;
}

int32_t IpuHardwareHal::PerformanceMonitorAllocate(
    PerformanceMonitorBlock block) {
  // The driver's answer goes out as it is, neither logged nor turned into a negative errno. After
  // a failure, the reason is in errno.
  return Request(driver::kAllocateCounters, static_cast<int32_t>(block));
}

int32_t IpuHardwareHal::PerformanceMonitorRelease(
    PerformanceMonitorBlock block) {
  return Request(driver::kFreeCounters, static_cast<int32_t>(block));
}

int32_t IpuHardwareHal::PerformanceMonitorConfigWrite(
    PerformanceMonitorBlock block, int32_t core_id, int32_t counter_id,
    const PerformanceMonitorCounterConfig& config) {
  // Like an unknown block, a mode beyond the last one is a programming error and ends the process.
  CHECK(config.mode <= PerformanceMonitorMode::kCountIncrement)
      << "Unreachable code ";
  // Filled by position, so the values have to keep the order of the fields in
  // driver::CounterConfig.
  driver::CounterConfig record = {NumberOf(block),
                                  core_id,
                                  counter_id,
                                  static_cast<uint32_t>(config.mode),
                                  config.threshold,
                                  MakeOperand(config.increment),
                                  MakeOperand(config.decrement)};
  return Report(Request(driver::kConfigureCounter, &record),
                "PerformanceMonitorConfigWrite failed");
}

int32_t IpuHardwareHal::PerformanceMonitorValueRead(
    PerformanceMonitorBlock block, int32_t core_id, int32_t counter_id,
    PerformanceMonitorValue* value) {
  auto record = driver::CounterValue();
  record.block = NumberOf(block);
  record.core_id = core_id;
  record.counter_id = counter_id;
  const int32_t error = Report(Request(driver::kReadCounter, &record),
                               "PerformanceMonitorValueRead failed");
  // *value is written only after a success. The driver's overflow and underflow fields are
  // numbers, and anything but 0 becomes true.
  if (error != 0) return error;
  *value = {record.count, record.accumulator, record.count_overflow != 0,
            record.accumulator_overflow != 0,
            record.accumulator_underflow != 0};
  return 0;
}

int32_t IpuHardwareHal::PerformanceMonitorValueWrite(
    PerformanceMonitorBlock block, int32_t core_id, int32_t counter_id,
    const PerformanceMonitorValue& value) {
  driver::CounterValue record = {NumberOf(block),
                                 core_id,
                                 counter_id,
                                 value.count,
                                 value.accumulator,
                                 value.accumulator_overflow,
                                 value.accumulator_underflow,
                                 value.count_overflow};
  return Report(Request(driver::kWriteCounter, &record),
                "PerformanceMonitorValueWrite failed");
}

int32_t IpuHardwareHal::PerformanceMonitorEnable(PerformanceMonitorBlock block,
                                                 int32_t core_id, bool enable,
                                                 int32_t channel_id_0,
                                                 int32_t channel_id_1,
                                                 int32_t read_pointer) {
  // Disabling sends the same record with the flag off, and the channels and read pointer go along
  // in both cases.
  driver::CounterEnabling record = {NumberOf(block), core_id,
                                    enable,          channel_id_0,
                                    channel_id_1,    read_pointer};
  return Report(Request(driver::kEnableCounters, &record),
                "PerformanceMonitorEnable failed");
}

}  // namespace imx_hal
