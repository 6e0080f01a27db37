/*
 * Plays the processor at the far end of a command link: takes batches of commands, carries them
 * out on a HAL and sends back statuses. OnReceive unpacks a message, the batch Perform runs its
 * commands in order through the single Perform and its helpers, and Send passes on the answers,
 * spoiled where a test asked for it. Results share one convention: 0 has nothing to report,
 * kHasStatus has an answer, and a negative errno becomes an error status. IPU_INIT must come
 * before commands that need the HAL. Buffers are memory files in this process, known to the host
 * by handles.
 */
#include "korvane/host_sw/command/hal/simulated_command_processor.h"

#include <sys/mman.h>
#include <unistd.h>

#include <cerrno>
#include <utility>

#include "absl/time/time.h"
#include "absl/types/span.h"
#include "base/check.h"
#include "korvane/compiler/common/interrupt_config.h"
#include "korvane/simulator/proto/hardware_config_converter.h"

namespace ipu {
namespace {

using common::hardware::DmaChannelConfig;
using common::hardware::IpuMemoryLocation;
using common::hardware::IpuMemoryType;
using common::hardware::LineBufferConfig;
using common::software::BufferDescription;
using DmaSetup = CommandMessage::DmaSetup;

constexpr int32_t kService = 13;
constexpr absl::Duration kPatience = absl::Seconds(10);

// The batch Perform drops results of 0, so a command that has filled in its status must return
// this for the host to hear of it.
constexpr int kHasStatus = 1;  // Instead of 0.

// Enumerations come as their value + 1.
template <typename Host, typename Sent>
Host FromSent(Sent value) {
  // So a sent 1 is the host's 0 and a sent 4 its 3; a sent 0 comes out as -1.
  return static_cast<Host>(static_cast<int>(value) - 1);
}

// Leaves share_fd as the host sent it, which is a buffer handle and not a file descriptor;
// SetUpTransfer swaps it. Enumerations go through FromSent and the rest is copied as it is.
BufferDescription ReadBuffer(const DmaSetup::BufferDesc& sent) {
  using namespace common::software;
  BufferDescription buffer;
  buffer.width = sent.width();
  buffer.height = sent.height();
  buffer.planes = sent.planes();
  buffer.components_per_plane = sent.components_per_plane();
  buffer.layout = FromSent<BufferLayout>(sent.layout());
  buffer.is_raw_packing = sent.is_raw_packing();
  buffer.rgba_packing = FromSent<BufferRgbaPacking>(sent.rgba_packing());
  buffer.encoding = FromSent<BufferEncoding>(sent.encoding());
  buffer.bits_per_component = sent.bits_per_component();
  buffer.pixelgroup_size_in_pixels = sent.pixelgroup_size_in_pixels();
  buffer.pixelgroup_stride_in_bits = sent.pixelgroup_stride_in_bits();
  buffer.row_stride_in_bytes = sent.row_stride_in_bytes();
  buffer.plane_stride_in_bytes = sent.plane_stride_in_bytes();
  buffer.swizzle = FromSent<BufferSwizzle>(sent.swizzle());
  buffer.manually_configured = sent.manually_configured();
  buffer.shareable = sent.shareable();
  buffer.share_fd = sent.share_fd();
  buffer.share_offset_bytes = sent.share_offset_bytes();
  return buffer;
}

// The channel number and the two flags for starting and notifying are not part of the config;
// SetUpTransfer takes them from the message.
DmaChannelConfig ReadTransfer(const DmaSetup& sent) {
  using common::hardware::DmaChannelTerminal;
  DmaChannelConfig config;
  config.src_terminal = FromSent<DmaChannelTerminal>(sent.src_terminal());
  config.dst_terminal = FromSent<DmaChannelTerminal>(sent.dst_terminal());
  config.line_buffer_address.pool_id = sent.lb_addr().base_pool();
  config.line_buffer_address.lb_id = sent.lb_addr().lb_id();
  config.line_buffer_address.ptr_id = sent.lb_addr().ptr_id();
  config.line_buffer_address.slice_id_width = sent.lb_addr().slice_id_width();
  config.line_buffer_address.slice_id_lsb = sent.lb_addr().slice_id_lsb();
  config.buffer_description = ReadBuffer(sent.buf_desc());
  config.line_buffer_offset = {sent.lb_offset().x(), sent.lb_offset().y()};
  config.image_offset = {sent.image_offset().x(), sent.image_offset().y()};
  config.sheet_size = {sent.sheet_size().x(), sent.sheet_size().y()};
  config.stripe_height = sent.stripe_height();
  config.gather_mode = sent.gather_mode();
  config.length_in_bytes = sent.length_in_bytes();
  config.noc_outstanding = sent.noc_outstanding();
  config.retry_interval = sent.retry_interval();
  config.noc_terminal_index = sent.noc_terminal_index();
  return config;
}

// The pool and buffer numbers are passed to the HAL separately. The padding method and address
// mode are shifted by one, but the padding value is a plain number, so -9 stays -9.
LineBufferConfig ReadLineBuffer(const CommandMessage::LbSetup& sent) {
  using namespace common::hardware;
  LineBufferConfig config;
  config.image_width = sent.image_width();
  config.image_height = sent.image_height();
  config.num_components = sent.num_components();
  config.image_offset = {sent.image_offset().x(), sent.image_offset().y(),
                         sent.image_offset().z()};
  config.num_consumers = sent.num_consumers();
  config.fb_rows = sent.fb_rows();
  config.num_reuse_rows = sent.num_reuse_rows();
  config.fb_base_address = sent.fb_base_addr();
  config.sb_enable = sent.sb_enable();
  config.sb_rows = sent.sb_rows();
  config.sb_cols = sent.sb_cols();
  config.fb_offset = sent.fb_offset();
  config.sb_base_address = sent.sb_base_addr();
  config.padding.method = FromSent<PaddingMethod>(sent.padding().method());
  config.padding.value_or_period = sent.padding().value_or_period();
  config.enable_chaining = sent.enable_chaining();
  config.address_mode = FromSent<LineBufferAddressMode>(sent.addr_mode());
  return config;
}

imx_hal::PerformanceMonitorBlock ReadBlock(CommandMessage::PmonBlock block) {
  return FromSent<imx_hal::PerformanceMonitorBlock>(block);
}

imx_hal::PerformanceMonitorCounterConfig::Operand ReadOperand(
    const CommandMessage::PmonOp& sent) {
  // Passed by position, so the order must stay the one that Operand expects.
  return {sent.inv(), sent.sel(), sent.match(), sent.mask()};
}

IpuMemoryLocation StpMemory(int32_t stp_id, int32_t memory, int32_t offset) {
  return {{{common::hardware::STP_NODE, stp_id},
           static_cast<IpuMemoryType>(memory)},
          offset};
}

IpuMemoryLocation PoolMemory(int32_t lbp_id, int32_t offset) {
  return {{{common::hardware::LBP_NODE, lbp_id}, common::hardware::LBP_MEMORY},
          offset};
}

// Which scalar memory a command means.
IpuMemoryType MemoryOf(CommandMessage::Type type) {
  // The default stands for STP_WRITE_SDRAM and STP_READ_SDRAM: PerformStpCommand asks just for its
  // six memory commands. A new kind of memory needs a case here, or its commands would reach the
  // data memory.
  switch (type) {
    case CommandMessage::STP_WRITE_IRAM:
    case CommandMessage::STP_READ_IRAM:
      return common::hardware::STP_INSTRUCTION_MEMORY;
    case CommandMessage::STP_WRITE_SCRAM:
    case CommandMessage::STP_READ_SCRAM:
      return common::hardware::STP_SCALAR_CONSTANT_MEMORY;
    default:
      return common::hardware::STP_SCALAR_DATA_MEMORY;
  }
}

CommandStatusMessage::Error ToError(int result) {
  // Positive results such as kHasStatus are successes too. Errors without a code of their own,
  // such as -ENODEV and -EIO, come out as ERROR_FAILED.
  if (result >= 0) return CommandStatusMessage::ERROR_NONE;
  if (result == -ETIMEDOUT) return CommandStatusMessage::ERROR_TIMEOUT;
  return result == -EINVAL ? CommandStatusMessage::ERROR_INVALID
                           : CommandStatusMessage::ERROR_FAILED;
}

}  // namespace

SimulatedCommandProcessor::SimulatedCommandProcessor() {
  comm_.RegisterHandler(0, this);
}

SimulatedCommandProcessor::~SimulatedCommandProcessor() {
  // The link goes first so that the listener leaves OpenPersistent and can be joined; buffers are
  // closed after that, when the listener is done with them. Without a call to Listen there is no
  // thread to join.
  link_.reset();
  if (listener_.joinable()) listener_.join();
  for (const auto& [handle, buffer] : buffers_) close(buffer.fd);
}

// Opens the link on a thread of its own and returns when the server is up. Call it at most once:
// assigning to a thread that is still joinable ends the program. Perform works without it, as in
// the replay test.
void SimulatedCommandProcessor::Listen() {
  link_.emplace();
  listener_ = std::thread([this] { comm_.OpenPersistent(kService); });
  // Hosts only try for a moment.
  link_->WaitForServer();
}

// Counting restarts with the next answer as 1, for earlier faults that are still in the map as
// well. Calls for 1 and 3 made before an answer goes out therefore spoil the first and the third.
void SimulatedCommandProcessor::SpoilAnswer(int number, Fault fault) {
  absl::MutexLock lock(&mutex_);
  next_answer_ = 1;
  faults_[number] = std::move(fault);
}

// Carries out one message. If its payload is ignored or does not come in time, the whole batch is
// dropped without an answer, so the host has to notice by its own timeout.
void SimulatedCommandProcessor::OnReceive(
    std::unique_ptr<tavik::Message> message) {
  CommandMessages commands;
  CHECK(message->ToProto(&commands));
  std::string payload(message->payload_size(), '\0');
  if (!payload.empty()) {
    if (ignores_payloads_) return;
    tavik::HardwareBuffer buffer;
    buffer.address = payload.data();
    buffer.size = message->payload_size();
    if (comm_.ReceivePayload(*message, buffer, kPatience) != 0) return;
  }
  for (Answer& answer : Perform(commands, payload)) Send(std::move(answer));
}

void SimulatedCommandProcessor::Send(Answer answer) {
  // A copy is taken under the lock and called after it is released, so a fault may itself call
  // SpoilAnswer without a deadlock.
  Fault fault;
  {
    absl::MutexLock lock(&mutex_);
    const auto found = faults_.find(next_answer_++);
    if (found != faults_.end()) fault = found->second;
  }
  if (fault != nullptr) fault(&answer);
  tavik::HardwareBuffer payload;
  payload.size = static_cast<uint32_t>(answer.payload.size());
  if (payload.size != 0) payload.address = answer.payload.data();
  if (answer.missing_payload != 0) payload.size = answer.missing_payload;
  // A fault that sets 0 here loses the answer, and 2 sends it twice.
  for (int i = 0; i < answer.num_times; ++i) {
    if (answer.garbage.empty()) {
      comm_.Send(0, answer.statuses, payload, kPatience);
    } else {
      const auto* const bytes =
          reinterpret_cast<const uint8_t*>(answer.garbage.data());
      comm_.Send(0, absl::MakeSpan(bytes, answer.garbage.size()), payload,
                 kPatience);
    }
  }
}

// Gathers statuses into answers that hold at most one payload each. For read A, allocate, read B
// the first answer has the status and bytes of A, and the second the statuses of the allocation
// and of B with the bytes of B. A failed command adds its error and the rest of the batch still
// runs.
std::vector<SimulatedCommandProcessor::Answer>
SimulatedCommandProcessor::Perform(const CommandMessages& commands,
                                   const std::string& payload) {
  std::vector<Answer> answers(1);
  for (const CommandMessage& command : commands.cmds()) {
    // Set in the loop because answers.back() may be a new one after a read.
    answers.back().statuses.set_q_id(commands.q_id());
    CommandStatusMessage status;
    std::string read;
    const int result = Perform(command, payload, &status, &read);
    if (result == 0) continue;
    status.set_cmd_id(command.cmd_id());
    status.set_error(ToError(result));
    *answers.back().statuses.add_statuses() = std::move(status);
    if (read.empty()) continue;
    // One payload for each batch.
    answers.back().payload = std::move(read);
    answers.emplace_back();
  }
  // A read at the end leaves an empty answer behind, and so does a batch with nothing to report,
  // for which the result is an empty vector.
  if (answers.back().statuses.statuses().empty()) answers.pop_back();
  return answers;
}

int SimulatedCommandProcessor::Perform(const CommandMessage& command,
                                       const std::string& payload,
                                       CommandStatusMessage* status,
                                       std::string* read) {
  // The hundreds of a type give the group that it belongs to: 712 would be 7 and go to
  // PerformStpCommand.
  const int unit = command.type() / 100;
  // Units 1 and 3 and IPU_INIT may run without a HAL. The rest use hal_ or setup_ unchecked
  // further on, so they have to stop here until IPU_INIT has made them.
  if (hal_ == nullptr && unit != 1 && unit != 3 &&
      command.type() != CommandMessage::IPU_INIT) {
    return -ENODEV;
  }
  if (unit == 3) return PerformBufferCommand(command, payload, status, read);
  if (unit == 7) return PerformStpCommand(command, status);
  if (unit == 8) return PerformPmonCommand(command, status);
  switch (command.type()) {
    case CommandMessage::CTRL_FLUSH_STATUSES:
      return kHasStatus;
    case CommandMessage::CTRL_GET_TIMESTAMP:
      status->mutable_ctrl_get_timestamp()->set_timestamp_ns(
          absl::GetCurrentTimeNanos());
      return kHasStatus;
    case CommandMessage::IPU_INIT:
      return Initialize(command.ipu_init().cfg_or_dev_path());
    case CommandMessage::IPU_CLEANUP:
      hal_ = nullptr;  // Which gives back its units.
      // The new HAL is made only after the old one has gone, so that it finds the units free. The
      // setup is kept, and so are the host's buffers.
      hal_ = setup_->CreateHal();
      return hal_ != nullptr ? hal_->Initialize() : -ENODEV;
    case CommandMessage::IPU_GET_HW_CONFIG:
      HardwareConfigToProto(setup_->hw_config(),
                            status->mutable_ipu_get_hw_config());
      return kHasStatus;
    case CommandMessage::IPU_RESET:
      return hal_->ResetIpu();
    case CommandMessage::IPU_ACQUIRE_RESOURCES: {
      const auto& wanted = command.ipu_acquire_resources();
      return hal_->AllocateBulkResources(
          wanted.stp_id_mask(), wanted.lbp_id_mask(), wanted.dma_chan_id_mask(),
          wanted.irq_id_mask(), wanted.timeout_ns());
    }
    case CommandMessage::DMA_ACQUIRE:
      return hal_->AllocateDmaChannel(command.dma_acquire().chan_id());
    case CommandMessage::DMA_BIND_IRQ:
      return hal_->BindDmaInterrupt(command.dma_bind_irq().chan_id(),
                                    command.dma_bind_irq().irq_id());
    case CommandMessage::DMA_SETUP:
      return SetUpTransfer(command.dma_setup());
    case CommandMessage::DMA_START:
      return hal_->StartDmaTransfer(command.dma_start().chan_id());
    case CommandMessage::IRQ_ACQUIRE:
      return hal_->AllocateInterrupt(command.irq_acquire().irq_id());
    case CommandMessage::IRQ_RELEASE:
      return hal_->FreeInterrupt(command.irq_release().irq_id());
    case CommandMessage::IRQ_ACK:
      return hal_->AcknowledgeInterrupts(command.irq_ack().irq_id_mask());
    case CommandMessage::IRQ_WAIT:
      return WaitForInterrupts(command.irq_wait(), status);
    case CommandMessage::LBP_ACQUIRE:
      return hal_->AllocateLineBufferPool(command.lbp_acquire().lbp_id());
    case CommandMessage::LB_SETUP:
      return hal_->SetupLineBuffer(command.lb_setup().lbp_id(),
                                   command.lb_setup().lb_id(),
                                   ReadLineBuffer(command.lb_setup()));
    case CommandMessage::LBP_WRITE_RAM:
      return WriteMemory(PoolMemory(command.lbp_write_ram().lbp_id(),
                                    command.lbp_write_ram().offset()),
                         command.lbp_write_ram().data());
    case CommandMessage::LBP_READ_RAM:
      // Bytes go straight into the status, so the read argument stays empty and the batch is not
      // split, unlike for BUFFER_READ.
      return ReadMemory(PoolMemory(command.lbp_read_ram().lbp_id(),
                                   command.lbp_read_ram().offset()),
                        command.lbp_read_ram().size(),
                        status->mutable_lbp_read_ram()->mutable_data());
    default:
      return -EINVAL;
  }
}

int SimulatedCommandProcessor::Initialize(const std::string& path) {
  setup_ = imx_hal::CreateHardwareSetup(path);
  if (setup_ == nullptr) return -ENODEV;
  hal_ = setup_->CreateHal();
  return hal_ != nullptr ? hal_->Initialize() : -ENODEV;
}

// Works on memory files in this process and needs no HAL, so the host may allocate before
// IPU_INIT. Allocation comes first, as the other commands need a handle that is already known.
int SimulatedCommandProcessor::PerformBufferCommand(
    const CommandMessage& command, const std::string& payload,
    CommandStatusMessage* status, std::string* read) {
  if (command.type() == CommandMessage::BUFFER_ALLOC) {
    const Buffer buffer = {memfd_create("buffer", MFD_CLOEXEC),
                           command.buf_alloc().size()};
    CHECK_EQ(ftruncate(buffer.fd, buffer.size), 0);
    // Handles count up and are not used again after a free, so an old handle is refused instead of
    // reaching another buffer.
    buffers_[++last_handle_] = buffer;
    status->mutable_buf_alloc()->set_handle(last_handle_);
    return kHasStatus;
  }
  const int32_t handle = command.has_buf_free() ? command.buf_free().handle()
                         : command.has_buf_read()
                             ? command.buf_read().handle()
                             : command.buf_write().handle();
  const auto found = buffers_.find(handle);
  if (found == buffers_.end()) return -EINVAL;
  const Buffer buffer = found->second;
  switch (command.type()) {
    case CommandMessage::BUFFER_FREE:
      // Erased together with the close, so that the destructor does not close the descriptor
      // again.
      close(buffer.fd);
      buffers_.erase(found);
      return 0;
    case CommandMessage::BUFFER_READ:
      // pread takes its length from the resized string. A read beyond the end falls short and is
      // refused: 100 bytes from offset 1000 of a 1024-byte buffer give just 24.
      read->resize(command.buf_read().size());
      return pread(buffer.fd, read->data(), read->size(),
                   command.buf_read().offset()) ==
                     static_cast<ssize_t>(read->size())
                 ? kHasStatus
                 : -EINVAL;
    case CommandMessage::BUFFER_WRITE:
      // The payload must have the size that the command names and end within the buffer: 1024
      // bytes fit a 1024-byte buffer at offset 0, but at offset 1 they would end at 1025. Without
      // this check pwrite would make the file grow.
      if (payload.size() != command.buf_write().size() ||
          payload.size() + command.buf_write().offset() > buffer.size) {
        return -EINVAL;
      }
      return pwrite(buffer.fd, payload.data(), payload.size(),
                    command.buf_write().offset()) ==
                     static_cast<ssize_t>(payload.size())
                 ? 0
                 : -EIO;
    default:
      return -EINVAL;
  }
}

// Perform has already made sure that hal_ exists. Queries and memory reads fill in their status
// and return kHasStatus; actions hand back the HAL's result, where 0 means that no status is sent.
int SimulatedCommandProcessor::PerformStpCommand(const CommandMessage& command,
                                                 CommandStatusMessage* status) {
  switch (command.type()) {
    case CommandMessage::STP_ACQUIRE:
      return hal_->AllocateProcessor(command.stp_acquire().stp_id());
    case CommandMessage::STP_BIND_IRQ:
      return hal_->BindStpInterrupt(command.stp_bind_irq().stp_id(),
                                    command.stp_bind_irq().irq_id());
    case CommandMessage::STP_UNBIND_IRQ:
      return hal_->BindStpInterrupt(command.stp_unbind_irq().stp_id(),
                                    imx_hal::kNoInterrupt);
    case CommandMessage::STP_START:
      return hal_->StartProcessor(command.stp_start().stp_id());
    case CommandMessage::STP_RESUME_OR_START: {
      const int32_t stp_id = command.stp_resume_or_start().stp_id();
      // The HAL has one call for a stalled processor and another to start one, so the state is
      // asked first; if that fails, neither is made.
      imx_hal::ProcessorState state;
      const int error = hal_->GetProcessorState(stp_id, &state);
      if (error != 0) return error;
      return state.stalled ? hal_->ResumeProcessor(stp_id)
                           : hal_->StartProcessor(stp_id);
    }
    case CommandMessage::STP_GET_STATE: {
      imx_hal::ProcessorState state;
      const int error =
          hal_->GetProcessorState(command.stp_get_state().stp_id(), &state);
      if (error != 0) return error;
      auto* const result = status->mutable_stp_get_state();
      result->set_enabled(state.enabled);
      result->set_stalled(state.stalled);
      result->set_pc(state.program_counter);
      return kHasStatus;
    }
    case CommandMessage::STP_GET_ALL_STATE: {
      uint64_t enabled, stalled;
      const int error = hal_->GetAllProcessorStates(&enabled, &stalled);
      if (error != 0) return error;
      status->mutable_stp_get_all_state()->set_enabled_mask(enabled);
      status->mutable_stp_get_all_state()->set_stalled_mask(stalled);
      return kHasStatus;
    }
    case CommandMessage::STP_SET_PROGRAM_NAME:
      // Accepted without effect, so that a host that names its programs gets no error.
      return 0;
    case CommandMessage::STP_RESET:
      return hal_->ResetProcessor(command.stp_reset().stp_id());
    case CommandMessage::STP_RESET_ALL:
      return hal_->ResetAllProcessors();
    case CommandMessage::STP_WAIT_ALL:
      // The HAL gives a bool here; false becomes -ETIMEDOUT, so the host sees ERROR_TIMEOUT.
      return hal_->WaitForAllProcessorsIdle() ? 0 : -ETIMEDOUT;
    case CommandMessage::STP_WRITE_SCRAM:
    case CommandMessage::STP_WRITE_SDRAM:
    case CommandMessage::STP_WRITE_IRAM: {
      // The three writes share one message field, so the command type alone tells which memory is
      // meant.
      const auto& write = command.stp_write_ram();
      return WriteMemory(
          StpMemory(write.stp_id(), MemoryOf(command.type()), write.offset()),
          write.data());
    }
    case CommandMessage::STP_READ_SCRAM:
    case CommandMessage::STP_READ_SDRAM:
    case CommandMessage::STP_READ_IRAM: {
      const auto& read = command.stp_read_ram();
      return ReadMemory(
          StpMemory(read.stp_id(), MemoryOf(command.type()), read.offset()),
          read.size(), status->mutable_stp_read_ram()->mutable_data());
    }
    default:
      return -EINVAL;
  }
}

int SimulatedCommandProcessor::PerformPmonCommand(
    const CommandMessage& command, CommandStatusMessage* status) {
  switch (command.type()) {
    case CommandMessage::PMON_ACQUIRE:
      return hal_->PerformanceMonitorAllocate(
          ReadBlock(command.pmon_acquire().block()));
    case CommandMessage::PMON_RELEASE:
      return hal_->PerformanceMonitorRelease(
          ReadBlock(command.pmon_release().block()));
    case CommandMessage::PMON_WRITE_CONFIG: {
      const auto& sent = command.pmon_write_config();
      imx_hal::PerformanceMonitorCounterConfig config;
      config.mode = FromSent<imx_hal::PerformanceMonitorMode>(sent.mode());
      config.increment = ReadOperand(sent.inc());
      config.decrement = ReadOperand(sent.dec());
      config.threshold = sent.threshold();
      return hal_->PerformanceMonitorConfigWrite(
          ReadBlock(sent.id().block()), sent.id().core_id(),
          sent.id().counter_id(), config);
    }
    case CommandMessage::PMON_WRITE_VAL: {
      const auto& id = command.pmon_write_val().id();
      const auto& value = command.pmon_write_val().value();
      // Passed by position: count, accumulator, then the three overflow and underflow flags. The
      // order must match PerformanceMonitorValue.
      return hal_->PerformanceMonitorValueWrite(
          ReadBlock(id.block()), id.core_id(), id.counter_id(),
          {value.count(), value.accumulator(), value.count_overflow(),
           value.accumulator_overflow(), value.accumulator_underflow()});
    }
    case CommandMessage::PMON_READ_VAL: {
      const auto& id = command.pmon_read_val().id();
      imx_hal::PerformanceMonitorValue value;
      const int error = hal_->PerformanceMonitorValueRead(
          ReadBlock(id.block()), id.core_id(), id.counter_id(), &value);
      if (error != 0) return error;
      auto* const result = status->mutable_pmon_read_val()->mutable_pmon_val();
      result->set_count(value.count);
      result->set_accumulator(value.accumulator);
      return kHasStatus;
    }
    case CommandMessage::PMON_ENABLE: {
      const auto& enable = command.pmon_enable();
      return hal_->PerformanceMonitorEnable(
          ReadBlock(enable.block()), enable.core_id(), enable.enable(),
          enable.channel_id_0(), enable.channel_id_1(), enable.rd_pointer());
    }
    default:
      return -EINVAL;
  }
}

// Hosts share buffers by their handles.
int SimulatedCommandProcessor::SetUpTransfer(const DmaSetup& setup) {
  DmaChannelConfig config = ReadTransfer(setup);
  const auto found = buffers_.find(config.buffer_description.share_fd);
  if (!config.buffer_description.shareable || found == buffers_.end()) {
    return -EINVAL;
  }
  // The HAL takes a descriptor of this process. Left alone, handle 1 would mean descriptor 1,
  // which is normally standard output.
  config.buffer_description.share_fd = found->second.fd;
  return hal_->AttachDmaBuffer(setup.chan_id(), config, setup.auto_start(),
                               setup.notify_on_done());
}

// Blocks until the interrupts come or the host's timeout runs out, and the later commands of the
// batch wait with it. What fired is copied entry by entry into the status, which stays without
// interrupts after an error.
int SimulatedCommandProcessor::WaitForInterrupts(
    const CommandMessage::IrqWait& sent, CommandStatusMessage* status) {
  const auto& interrupts = setup_->ipu_description().interrupt_desc;
  imx_hal::WaitInterrupts wait(interrupts);
  for (const CommandMessage::IrqWait::Irq& irq : sent.irqs()) {
    wait.AddWaitInterrupt(irq.irq_id(), irq.required(), irq.priority());
  }
  wait.set_timeout(absl::Nanoseconds(sent.timeout_ns()));
  imx_hal::TriggeredInterrupts fired(interrupts);
  const int error = hal_->WaitForInterrupts(wait, &fired);
  if (error != 0) return error;
  auto* const result = status->mutable_irq_wait();
  for (const imx_hal::TriggeredInterrupts::Entry& entry : fired.interrupts()) {
    auto* const irq = result->add_irqs();
    irq->set_irq_id(entry.interrupt_id);
    irq->set_timestamp(entry.timestamp_ns);
    irq->set_error(entry.error);
    irq->set_data(entry.payload);
  }
  return kHasStatus;
}

int SimulatedCommandProcessor::WriteMemory(IpuMemoryLocation location,
                                           const std::string& data) {
  // Describes data in place as a row of 8-bit values, so it has to stay alive until the HAL call
  // returns.
  BufferDescription blob(static_cast<int64_t>(data.size()), 8);
  blob.memory_space = common::software::BUFFER_MEMORY_SPACE_HOST;
  blob.base_address = reinterpret_cast<intptr_t>(data.data());
  return hal_->WriteBlobToMemory(blob, location);
}

int SimulatedCommandProcessor::ReadMemory(IpuMemoryLocation location,
                                          int32_t size, std::string* data) {
  // Must come before the address is taken, since resizing can move the string's storage.
  data->resize(size);
  const int error = hal_->ReadBlobFromMemory(
      location, size,
      {imx_hal::HOST_DRAM, reinterpret_cast<intptr_t>(data->data())});
  // kHasStatus rather than 0, or the bytes read would be dropped with the status.
  return error != 0 ? error : kHasStatus;
}

}  // namespace ipu
