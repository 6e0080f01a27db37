/*
 * Translates host calls into protobuf command messages for an image processor, and the statuses
 * that come back into the callers' variables. A creator makes a shared CommandState with a message
 * type, fills in the payload and, where something is returned, installs a parser or notes a
 * destination buffer. Send then passes that state to the issuer, and flushing, waiting, cancelling
 * and reading the result go through the issuer too, by queue id or by state. The creators for DMA
 * and line buffer setups can return null, so their result has to be tested before it is used; the
 * others always return a command.
 */
#include "korvane/host_sw/command/queue/command_queue.h"

#include <cstring>
#include <utility>
#include <vector>

#include "base/check.h"
#include "base/log.h"

namespace ipu {
namespace {

using common::hardware::DmaChannelConfig;
using common::hardware::LineBufferConfig;
using common::software::BufferDescription;
using imx_hal::PerformanceMonitorBlock;
using imx_hal::PerformanceMonitorCounterConfig;
using imx_hal::PerformanceMonitorValue;
using DmaSetup = CommandMessage::DmaSetup;
using LbSetup = CommandMessage::LbSetup;
using Status = CommandStatusMessage;

// Enumerations travel as their value + 1.
template <typename Sent, typename Host>
Sent ToSent(Host value) {
  // A host value of 0 goes out as 1 and 3 goes out as 4, so reordering the host's enumerators
  // changes what the other side reads. The cast does not check that Sent declares the result; for
  // the two setup messages HasKnownValues does that once they are filled.
  return static_cast<Sent>(static_cast<int32_t>(value) + 1);
}

// Takes any host structure with x and y, which lets line buffer offset, image offset and sheet
// size share it. The DmaSetup::Coord destination keeps it from competing with the other overloads.
template <typename Coordinates>
void Fill(const Coordinates& from, DmaSetup::Coord* coordinates) {
  coordinates->set_x(from.x);
  coordinates->set_y(from.y);
}

void Fill(const common::hardware::LineBufferAddress& from,
          DmaSetup::LbAddress* address) {
  address->set_base_pool(from.pool_id);
  address->set_lb_id(from.lb_id);
  address->set_ptr_id(from.ptr_id);
  address->set_slice_id_width(from.slice_id_width);
  address->set_slice_id_lsb(from.slice_id_lsb);
  address->set_x_abstract_min(static_cast<int32_t>(from.x_abstract_min));
  address->set_x_abstract_max(static_cast<int32_t>(from.x_abstract_max));
}

void Fill(const BufferDescription& from, DmaSetup::BufferDesc* buffer) {
  buffer->set_width(from.width);
  buffer->set_height(from.height);
  buffer->set_planes(from.planes);
  buffer->set_components_per_plane(from.components_per_plane);
  // Layout, packing, encoding and swizzle are the shifted fields here; the rest is copied as it
  // is. A shifted value without a counterpart is noticed only when CreateDmaSetup checks the
  // finished message.
  buffer->set_layout(ToSent<DmaSetup::BufferDesc::Layout>(from.layout));
  buffer->set_is_raw_packing(from.is_raw_packing);
  buffer->set_rgba_packing(
      ToSent<DmaSetup::BufferDesc::RgbaPacking>(from.rgba_packing));
  buffer->set_encoding(ToSent<DmaSetup::BufferDesc::Encoding>(from.encoding));
  buffer->set_base_address(from.base_address);
  buffer->set_bits_per_component(from.bits_per_component);
  buffer->set_pixelgroup_size_in_pixels(from.pixelgroup_size_in_pixels);
  buffer->set_pixelgroup_stride_in_bits(from.pixelgroup_stride_in_bits);
  buffer->set_row_stride_in_bytes(from.row_stride_in_bytes);
  buffer->set_plane_stride_in_bytes(from.plane_stride_in_bytes);
  buffer->set_swizzle(ToSent<DmaSetup::BufferDesc::Swizzle>(from.swizzle));
  buffer->set_manually_configured(from.manually_configured);
  buffer->set_shareable(from.shareable);
  buffer->set_share_fd(from.share_fd);
  buffer->set_share_offset_bytes(from.share_offset_bytes);
  // Nobody reads these, but they have always been sent.
  buffer->set_alloc_alignment(4);
  buffer->set_alloc_address_base(4096);
}

// Covers what the host configuration knows. Channel id, auto start and notification are not part
// of it, and CreateDmaSetup sets them itself.
void Fill(const DmaChannelConfig& from, DmaSetup* setup) {
  setup->set_src_terminal(ToSent<DmaSetup::Terminal>(from.src_terminal));
  setup->set_dst_terminal(ToSent<DmaSetup::Terminal>(from.dst_terminal));
  // Each mutable_ accessor creates the nested message within setup, which owns it, so it is
  // present in what is sent even if its values are all defaults.
  Fill(from.line_buffer_address, setup->mutable_lb_addr());
  Fill(from.buffer_description, setup->mutable_buf_desc());
  Fill(from.line_buffer_offset, setup->mutable_lb_offset());
  Fill(from.image_offset, setup->mutable_image_offset());
  Fill(from.sheet_size, setup->mutable_sheet_size());
  setup->set_stripe_height(from.stripe_height);
  setup->set_gather_mode(from.gather_mode);
  setup->set_length_in_bytes(from.length_in_bytes);
  setup->set_noc_outstanding(from.noc_outstanding);
  setup->set_retry_interval(from.retry_interval);
  setup->set_noc_terminal_index(from.noc_terminal_index);
}

void Fill(const common::hardware::BufferPadding& from,
          LbSetup::Padding* padding) {
  padding->set_method(ToSent<LbSetup::Padding::Method>(from.method));
  padding->set_value_or_period(from.value_or_period);
  LbSetup::Padding::Region* const region = padding->mutable_region();
  region->set_left(from.padding_region.left);
  region->set_right(from.padding_region.right);
  region->set_top(from.padding_region.top);
  region->set_bottom(from.padding_region.bottom);
}

// Leaves lbp_id and lb_id alone, since they say which line buffer is meant and come from the
// arguments of CreateLbSetup.
void Fill(const LineBufferConfig& from, LbSetup* setup) {
  setup->set_image_width(from.image_width);
  setup->set_image_height(from.image_height);
  setup->set_num_components(from.num_components);
  // This offset has a z as well, so the x and y template above does not fit.
  setup->mutable_image_offset()->set_x(from.image_offset.x);
  setup->mutable_image_offset()->set_y(from.image_offset.y);
  setup->mutable_image_offset()->set_z(from.image_offset.z);
  setup->set_num_consumers(from.num_consumers);
  setup->set_fb_rows(from.fb_rows);
  setup->set_num_reuse_rows(from.num_reuse_rows);
  setup->set_fb_base_addr(from.fb_base_address);
  setup->set_sb_enable(from.sb_enable);
  setup->set_sb_rows(from.sb_rows);
  setup->set_sb_cols(from.sb_cols);
  setup->set_fb_offset(from.fb_offset);
  setup->set_sb_base_addr(from.sb_base_address);
  Fill(from.padding, setup->mutable_padding());
  setup->set_enable_chaining(from.enable_chaining);
  setup->set_addr_mode(ToSent<LbSetup::AddressMode>(from.address_mode));
}

// Lets callers pass a block without naming the target type. The call inside names it explicitly
// and so picks the template, because this overload is no template; without the angle brackets it
// would call itself forever.
CommandMessage::PmonBlock ToSent(PerformanceMonitorBlock block) {
  return ToSent<CommandMessage::PmonBlock>(block);
}

// Configuring, reading and writing a counter all address it by the same three parts, block, core
// and counter, so they share this.
void Fill(PerformanceMonitorBlock block, int32_t core_id, int32_t counter_id,
          CommandMessage::PmonId* id) {
  id->set_block(ToSent(block));
  id->set_core_id(core_id);
  id->set_counter_id(counter_id);
}

// Used twice for each counter configuration, once for the decrement and once for the increment
// operand.
void Fill(const PerformanceMonitorCounterConfig::Operand& from,
          CommandMessage::PmonOp* operand) {
  operand->set_inv(from.inv);
  operand->set_sel(from.sel);
  operand->set_match(from.match);
  operand->set_mask(from.mask);
}

// Whether the other side knows all values of enumerations, also in messages
// within this one.
bool HasKnownValues(const google::protobuf::Message& message) {
  // Walks the message by reflection, so a new singular enumeration or nested message in a setup is
  // checked without a change here. For example, a terminal sent as 6 when the protocol ends at 5
  // is logged and makes CreateDmaSetup return null.
  const google::protobuf::Reflection& reflection = *message.GetReflection();
  std::vector<const google::protobuf::FieldDescriptor*> fields;
  // Lists only fields that are present, so nested messages that were never created are not
  // visited.
  reflection.ListFields(message, &fields);
  for (const auto* const field : fields) {
    // The descriptor gives a message type only for message fields and an enum type only for enum
    // fields; numbers, flags and strings match neither branch and pass. GetMessage and
    // GetEnumValue work on singular fields, so a repeated message or enumeration in a setup would
    // need a branch of its own.
    if (field->message_type() != nullptr) {
      if (!HasKnownValues(reflection.GetMessage(message, field))) return false;
    } else if (field->enum_type() != nullptr) {
      // Reads the raw number, which may be one that the enumeration does not declare. The lookup
      // below then finds no descriptor for it.
      const int value = reflection.GetEnumValue(message, field);
      if (field->enum_type()->FindValueByNumber(value) != nullptr) continue;
      LOG(ERROR) << "The command protocol has no " << field->full_name() << " "
                 << value;
      return false;
    }
  }
  return true;
}

// Lets a parser log and fail in a single return. Parsers have to test for presence first, because
// protobuf getters answer for an absent message with a default one, whose zeros would look like a
// real result.
Status::Error ReportMissing(const char* command, const char* field) {
  LOG(ERROR) << command << " status missing " << field << " field";
  return Status::ERROR_INTERNAL;
}

// Takes exactly what was asked for.
Status::Error CopyData(const std::string& from, void* data, uint32_t size) {
  // A reply of 12 bytes to a request for 16 is refused just like one of 20. The caller's memory is
  // untouched in both cases, so it never holds a partial result.
  if (from.size() != size) return Status::ERROR_INVALID;
  // With a size of 0 the caller may have passed null, and memcpy must not be given a null pointer
  // even for no bytes.
  if (size != 0) std::memcpy(data, from.data(), size);
  return Status::ERROR_NONE;
}

// An interrupt that fired before is known already.
Status::Error AddInterrupts(const Status::IrqWait& from,
                            imx_hal::TriggeredInterrupts* fired) {
  // Adds to what the caller has collected so far rather than replacing it. If 3 is recorded
  // already and the status lists 3 and 5, only 5 is added and 3 keeps its first timestamp and
  // data.
  for (const Status::IrqWait::Irq& irq : from.irqs()) {
    if (fired->HasInterrupt(irq.irq_id())) continue;
    // The data is cut to its low 16 bits, so 0x12345 is recorded as 0x2345. If an interrupt is
    // refused, the loop stops, and those added before it stay in the caller's object.
    if (!fired->AddTriggeredInterrupt(irq.irq_id(), irq.timestamp(),
                                      irq.error(),
                                      static_cast<uint16_t>(irq.data()))) {
      return Status::ERROR_INVALID;
    }
  }
  return Status::ERROR_NONE;
}

}  // namespace

// The state is shared rather than owned alone, because the issuer works with it after Send while
// this object may already be gone. The queue is held as a plain pointer, which is why it has to
// live longer.
Command::Command(CommandQueue* queue, std::shared_ptr<CommandState> state)
    : queue_(queue), state_(std::move(state)) {}

void Command::SetCompletionCallback(std::function<void()> callback) {
  // Writes straight into the shared state without going through the issuer, so it must come before
  // Send makes that state known to it.
  state_->callback = std::move(callback);
}

void Command::Send() { queue_->issuer_->Enqueue(queue_->q_id_, state_); }

// Flushes the whole queue, so commands sent earlier but not yet flushed go along with this one.
bool Command::SendAndFlush() {
  Send();
  return queue_->Flush();
}

// Does not wait for this command itself but for a status flush queued behind it, and so for the
// earlier commands of the queue as well. True needs both, that it was over in time and that it
// succeeded.
bool Command::SendAndWait(absl::Duration timeout) {
  Send();
  const bool is_over = queue_->FlushAndWait(timeout);
  // Reached when the flush failed as well as when time ran out. The caller may drop its variables
  // as soon as this returns false, so a late status must no longer write to them.
  if (!is_over) Cancel();
  return is_over && GetResult() == CommandResult::kSuccess;
}

// True says only that the command is over; whether it succeeded has to be asked with GetResult.
bool Command::Wait(absl::Duration timeout) const {
  return queue_->issuer_->Wait(*state_, timeout);
}

void Command::Cancel() { queue_->issuer_->Cancel(state_.get()); }

CommandResult Command::GetResult() const {
  return queue_->issuer_->GetResult(*state_);
}

std::unique_ptr<CommandQueue> CommandQueue::Create(CommandIssuer* issuer) {
  // A null issuer is a programming error and ends the process, while running out of queues is
  // reported to the caller as null.
  CHECK(issuer != nullptr);
  const std::optional<uint32_t> q_id = issuer->AllocateQueue();
  if (q_id.has_value()) {
    // The constructor is private, so std::make_unique could not reach it.
    return std::unique_ptr<CommandQueue>(new CommandQueue(issuer, *q_id));
  }
  LOG(ERROR) << "CommandQueueImpl AllocateQueue failed.";
  return nullptr;
}

// Gives the id back to the issuer, which is why the issuer has to be alive at this point.
CommandQueue::~CommandQueue() { issuer_->FreeQueue(q_id_); }

bool CommandQueue::Flush() { return issuer_->Flush(q_id_); }

bool CommandQueue::FlushAndWait(absl::Duration timeout) {
  // Queues one more command behind everything sent so far and waits for that one alone. If the
  // flush fails, the wait is skipped. After a timeout the extra command needs no cancelling, as it
  // has no parser and no buffer that could touch the caller's memory. True does not mean that the
  // earlier commands succeeded.
  const CommandPtr last = CreateCtrlFlushStatuses();
  return last->SendAndFlush() && last->Wait(timeout);
}

// Every creator starts here. Only the type is set, and nothing ties it to the payload, so the
// creator has to fill in the payload that belongs to its type. A command left as it is here has no
// arguments and returns no data.
CommandQueue::CommandPtr CommandQueue::Create(CommandMessage::Type type) {
  auto state = std::make_shared<CommandState>();
  state->message.set_type(type);
  return std::make_unique<Command>(this, std::move(state));
}

CommandQueue::CommandPtr CommandQueue::CreateCtrlFlushStatuses() {
  return Create(CommandMessage::CTRL_FLUSH_STATUSES);
}

CommandQueue::CommandPtr CommandQueue::CreateCtrlGetTimestamp(
    int64_t* timestamp_ns) {
  CommandPtr command = Create(CommandMessage::CTRL_GET_TIMESTAMP);
  // The parser captures the pointer, not a value, and runs later on the status. A null pointer
  // drops the timestamp, but a status without one still counts as an error.
  command->state_->parser = [timestamp_ns](const Status& status) {
    if (!status.has_ctrl_get_timestamp()) {
      return ReportMissing("CtrlGetTimestamp", "ctrl_get_timestamp");
    }
    if (timestamp_ns != nullptr) {
      *timestamp_ns = status.ctrl_get_timestamp().timestamp_ns();
    }
    return Status::ERROR_NONE;
  };
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateIpuInit(const std::string& path) {
  CommandPtr command = Create(CommandMessage::IPU_INIT);
  command->message().mutable_ipu_init()->set_cfg_or_dev_path(path);
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateIpuCleanup() {
  return Create(CommandMessage::IPU_CLEANUP);
}

CommandQueue::CommandPtr CommandQueue::CreateIpuGetHwConfig(
    proto::HardwareConfig* config) {
  CommandPtr command = Create(CommandMessage::IPU_GET_HW_CONFIG);
  // The assignment replaces the whole message, including anything the caller had put in it. Here
  // config must not be null.
  command->state_->parser = [config](const Status& status) {
    if (!status.has_ipu_get_hw_config()) {
      return ReportMissing("IpuGetHwConfig", "ipu_get_hw_config");
    }
    *config = status.ipu_get_hw_config();
    return Status::ERROR_NONE;
  };
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateIpuReset() {
  return Create(CommandMessage::IPU_RESET);
}

CommandQueue::CommandPtr CommandQueue::CreateIpuAcquireResources(
    uint64_t stp_id_mask, uint64_t lbp_id_mask, uint64_t dma_chan_id_mask,
    uint64_t irq_id_mask, uint64_t timeout_ns) {
  CommandPtr command = Create(CommandMessage::IPU_ACQUIRE_RESOURCES);
  auto* const payload = command->message().mutable_ipu_acquire_resources();
  payload->set_stp_id_mask(stp_id_mask);
  payload->set_lbp_id_mask(lbp_id_mask);
  payload->set_dma_chan_id_mask(dma_chan_id_mask);
  payload->set_irq_id_mask(irq_id_mask);
  // This timeout is an argument sent with the request. It does not limit how long the host waits,
  // which is given to Wait or SendAndWait separately.
  payload->set_timeout_ns(timeout_ns);
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateBufferAlloc(uint32_t size,
                                                         uint32_t align,
                                                         int32_t* handle) {
  CommandPtr command = Create(CommandMessage::BUFFER_ALLOC);
  auto* const payload = command->message().mutable_buf_alloc();
  payload->set_size(size);
  payload->set_align(align);
  // The handle is written when the status is parsed, while the other buffer creators take it by
  // value. So this command has to be over before a read, write or free for the buffer is created;
  // their order in the queue is not enough. On an error the variable keeps its old content.
  command->state_->parser = [handle](const Status& status) {
    if (!status.has_buf_alloc()) {
      return ReportMissing("BufferAlloc", "buf_alloc");
    }
    *handle = status.buf_alloc().handle();
    return Status::ERROR_NONE;
  };
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateBufferFree(int32_t handle) {
  CommandPtr command = Create(CommandMessage::BUFFER_FREE);
  command->message().mutable_buf_free()->set_handle(handle);
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateBufferRead(int32_t handle,
                                                        int32_t offset,
                                                        void* data,
                                                        uint32_t size) {
  CommandPtr command = Create(CommandMessage::BUFFER_READ);
  auto* const payload = command->message().mutable_buf_read();
  payload->set_handle(handle);
  payload->set_offset(offset);
  payload->set_size(size);
  // The destination is noted in the state instead of being captured by a parser, unlike the RAM
  // reads below. The size is kept twice, in the message for the other side and here for the host,
  // and both have to agree.
  command->state_->read_data = data;
  command->state_->read_size = size;
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateBufferWrite(int32_t handle,
                                                         int32_t offset,
                                                         const void* data,
                                                         uint32_t size) {
  CommandPtr command = Create(CommandMessage::BUFFER_WRITE);
  auto* const payload = command->message().mutable_buf_write();
  payload->set_handle(handle);
  payload->set_offset(offset);
  payload->set_size(size);
  // Only the pointer is kept, so the data has to stay valid and unchanged after this call returns.
  // CreateLbpWriteRam and the STP writes differ, as they copy the bytes into the message.
  command->state_->write_data = data;
  command->state_->write_size = size;
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateDmaAcquire(int32_t chan_id) {
  CommandPtr command = Create(CommandMessage::DMA_ACQUIRE);
  command->message().mutable_dma_acquire()->set_chan_id(chan_id);
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateDmaBindIrq(int32_t chan_id,
                                                        int32_t irq_id) {
  CommandPtr command = Create(CommandMessage::DMA_BIND_IRQ);
  auto* const payload = command->message().mutable_dma_bind_irq();
  payload->set_chan_id(chan_id);
  // A -1 gets no special treatment here and travels like any other id.
  payload->set_irq_id(irq_id);
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateDmaSetup(
    int32_t chan_id, const DmaChannelConfig& config, bool auto_start,
    bool notify_on_done) {
  CommandPtr command = Create(CommandMessage::DMA_SETUP);
  DmaSetup* const setup = command->message().mutable_dma_setup();
  setup->set_chan_id(chan_id);
  // Fill does not touch the channel id or the two flags, so they may be set before or after it.
  Fill(config, setup);
  setup->set_auto_start(auto_start);
  setup->set_notify_on_done(notify_on_done);
  // The check has to follow Fill, as it reads the finished message. On null nothing was queued and
  // the half-made command is dropped, so callers must test the pointer before chaining Send. The
  // explicit move is needed because a conditional expression does not move a local by itself.
  return HasKnownValues(*setup) ? std::move(command) : nullptr;
}

CommandQueue::CommandPtr CommandQueue::CreateDmaStart(int32_t chan_id) {
  CommandPtr command = Create(CommandMessage::DMA_START);
  command->message().mutable_dma_start()->set_chan_id(chan_id);
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateIrqAcquire(int32_t irq_id) {
  CommandPtr command = Create(CommandMessage::IRQ_ACQUIRE);
  command->message().mutable_irq_acquire()->set_irq_id(irq_id);
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateIrqRelease(int32_t irq_id) {
  CommandPtr command = Create(CommandMessage::IRQ_RELEASE);
  command->message().mutable_irq_release()->set_irq_id(irq_id);
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateIrqAck(uint64_t irq_id_mask) {
  CommandPtr command = Create(CommandMessage::IRQ_ACK);
  // The field is signed, and the cast keeps all 64 bits: a mask with every bit set travels as -1,
  // and one with only bit 63 as the lowest negative number. The receiver has to take it as a bit
  // pattern, not as an amount.
  command->message().mutable_irq_ack()->set_irq_id_mask(
      static_cast<int64_t>(irq_id_mask));
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateIrqWait(
    const imx_hal::WaitInterrupts& wait, imx_hal::TriggeredInterrupts* fired) {
  CommandPtr command = Create(CommandMessage::IRQ_WAIT);
  auto* const payload = command->message().mutable_irq_wait();
  // Whole nanoseconds, so 1.5 microseconds become 1500. An infinite duration becomes the largest
  // 64-bit value rather than overflowing.
  payload->set_timeout_ns(absl::ToInt64Nanoseconds(wait.timeout()));
  for (const imx_hal::WaitInterrupts::Entry& entry : wait.entries()) {
    auto* const irq = payload->add_irqs();
    irq->set_irq_id(entry.interrupt_id);
    irq->set_required(entry.required);
    irq->set_priority(entry.priority);
  }
  // Without a place for the interrupts there is no parser, so the caller learns only how the
  // command ended, and the status is not checked for a list.
  if (fired == nullptr) return command;
  command->state_->parser = [fired](const Status& status) {
    if (!status.has_irq_wait()) return ReportMissing("IrqWait", "irq_wait");
    return AddInterrupts(status.irq_wait(), fired);
  };
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateLbpAcquire(int32_t lbp_id) {
  CommandPtr command = Create(CommandMessage::LBP_ACQUIRE);
  command->message().mutable_lbp_acquire()->set_lbp_id(lbp_id);
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateLbSetup(
    int32_t lbp_id, int32_t lb_id, const LineBufferConfig& config) {
  CommandPtr command = Create(CommandMessage::LB_SETUP);
  LbSetup* const setup = command->message().mutable_lb_setup();
  setup->set_lbp_id(lbp_id);
  setup->set_lb_id(lb_id);
  // As with DMA setups, the ids lie outside the configuration, and the padding method and address
  // mode are the shifted values that the check below can refuse.
  Fill(config, setup);
  return HasKnownValues(*setup) ? std::move(command) : nullptr;
}

CommandQueue::CommandPtr CommandQueue::CreateLbpWriteRam(int32_t lbp_id,
                                                         int32_t offset,
                                                         const void* data,
                                                         uint32_t size) {
  CommandPtr command = Create(CommandMessage::LBP_WRITE_RAM);
  auto* const payload = command->message().mutable_lbp_write_ram();
  payload->set_lbp_id(lbp_id);
  payload->set_offset(offset);
  // Copies the bytes into the message, so the caller may reuse or free its memory as soon as this
  // returns.
  payload->set_data(data, size);
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateLbpReadRam(int32_t lbp_id,
                                                        int32_t offset,
                                                        void* data,
                                                        uint32_t size) {
  CommandPtr command = Create(CommandMessage::LBP_READ_RAM);
  auto* const payload = command->message().mutable_lbp_read_ram();
  payload->set_lbp_id(lbp_id);
  payload->set_offset(offset);
  // The field is signed, so the size must not exceed 2147483647. The parser keeps the unsigned
  // original to compare with the length of the reply.
  payload->set_size(static_cast<int32_t>(size));
  command->state_->parser = [data, size](const Status& status) {
    if (!status.has_lbp_read_ram()) {
      return ReportMissing("LbpReadRam", "lbp_read_ram");
    }
    // The bytes arrive within the status itself and are copied only if their number is exactly the
    // size asked for.
    return CopyData(status.lbp_read_ram().data(), data, size);
  };
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateStpAcquire(int32_t stp_id) {
  CommandPtr command = Create(CommandMessage::STP_ACQUIRE);
  command->message().mutable_stp_acquire()->set_stp_id(stp_id);
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateStpBindIrq(int32_t stp_id,
                                                        int32_t irq_id) {
  CommandPtr command = Create(CommandMessage::STP_BIND_IRQ);
  auto* const payload = command->message().mutable_stp_bind_irq();
  payload->set_stp_id(stp_id);
  payload->set_irq_id(irq_id);
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateStpUnbindIrq(int32_t stp_id) {
  CommandPtr command = Create(CommandMessage::STP_UNBIND_IRQ);
  command->message().mutable_stp_unbind_irq()->set_stp_id(stp_id);
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateStpStart(int32_t stp_id) {
  CommandPtr command = Create(CommandMessage::STP_START);
  command->message().mutable_stp_start()->set_stp_id(stp_id);
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateStpResumeOrStart(int32_t stp_id) {
  CommandPtr command = Create(CommandMessage::STP_RESUME_OR_START);
  command->message().mutable_stp_resume_or_start()->set_stp_id(stp_id);
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateStpGetState(
    int32_t stp_id, imx_hal::ProcessorState* processor) {
  CommandPtr command = Create(CommandMessage::STP_GET_STATE);
  command->message().mutable_stp_get_state()->set_stp_id(stp_id);
  command->state_->parser = [processor](const Status& status) {
    if (!status.has_stp_get_state()) {
      return ReportMissing("StpGetState", "stp_get_state");
    }
    // The structure is filled by position, so enabled, stalled and pc must stay in the order in
    // which ProcessorState takes them.
    const Status::StpGetState& result = status.stp_get_state();
    *processor = {result.enabled(), result.stalled(), result.pc()};
    return Status::ERROR_NONE;
  };
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateStpGetAllState(
    uint64_t* enabled_mask, uint64_t* stalled_mask) {
  CommandPtr command = Create(CommandMessage::STP_GET_ALL_STATE);
  command->state_->parser = [enabled_mask, stalled_mask](const Status& status) {
    if (!status.has_stp_get_all_state()) {
      return ReportMissing("StpGetAllState", "stp_get_all_state");
    }
    const Status::StpGetAllState& result = status.stp_get_all_state();
    // Each mask can be left out on its own. With both null the command still checks that the
    // status carries the states.
    if (enabled_mask != nullptr) *enabled_mask = result.enabled_mask();
    if (stalled_mask != nullptr) *stalled_mask = result.stalled_mask();
    return Status::ERROR_NONE;
  };
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateStpSetProgramName(
    int32_t stp_id, const std::string& name) {
  CommandPtr command = Create(CommandMessage::STP_SET_PROGRAM_NAME);
  auto* const payload = command->message().mutable_stp_set_program_name();
  payload->set_stp_id(stp_id);
  payload->set_program_name(name);
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateStpReset(int32_t stp_id) {
  CommandPtr command = Create(CommandMessage::STP_RESET);
  command->message().mutable_stp_reset()->set_stp_id(stp_id);
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreateStpResetAll() {
  return Create(CommandMessage::STP_RESET_ALL);
}

// Creating this does not wait. It is queued like the other commands, and the host notices its end
// through Wait, FlushAndWait or the completion callback.
CommandQueue::CommandPtr CommandQueue::CreateStpWaitAll() {
  return Create(CommandMessage::STP_WAIT_ALL);
}

CommandQueue::CommandPtr CommandQueue::CreateStpWriteScram(int32_t stp_id,
                                                           int32_t offset,
                                                           const void* data,
                                                           uint32_t size) {
  // The three writes differ only in their type and share one payload, so the type is all that
  // tells the other side which memory is meant.
  return CreateStpWriteRam(CommandMessage::STP_WRITE_SCRAM, stp_id, offset,
                           data, size);
}

CommandQueue::CommandPtr CommandQueue::CreateStpWriteSdram(int32_t stp_id,
                                                           int32_t offset,
                                                           const void* data,
                                                           uint32_t size) {
  return CreateStpWriteRam(CommandMessage::STP_WRITE_SDRAM, stp_id, offset,
                           data, size);
}

CommandQueue::CommandPtr CommandQueue::CreateStpWriteIram(int32_t stp_id,
                                                          int32_t offset,
                                                          const void* data,
                                                          uint32_t size) {
  return CreateStpWriteRam(CommandMessage::STP_WRITE_IRAM, stp_id, offset, data,
                           size);
}

CommandQueue::CommandPtr CommandQueue::CreateStpReadScram(int32_t stp_id,
                                                          int32_t offset,
                                                          void* data,
                                                          uint32_t size) {
  // As with the writes, only the type tells the memories apart; request and reply have the same
  // form for all three.
  return CreateStpReadRam(CommandMessage::STP_READ_SCRAM, stp_id, offset, data,
                          size);
}

CommandQueue::CommandPtr CommandQueue::CreateStpReadSdram(int32_t stp_id,
                                                          int32_t offset,
                                                          void* data,
                                                          uint32_t size) {
  return CreateStpReadRam(CommandMessage::STP_READ_SDRAM, stp_id, offset, data,
                          size);
}

CommandQueue::CommandPtr CommandQueue::CreateStpReadIram(int32_t stp_id,
                                                         int32_t offset,
                                                         void* data,
                                                         uint32_t size) {
  return CreateStpReadRam(CommandMessage::STP_READ_IRAM, stp_id, offset, data,
                          size);
}

// The type has to be one of the three STP write types, since the payload filled in is always
// stp_write_ram. The bytes are copied, so data need not outlive the call.
CommandQueue::CommandPtr CommandQueue::CreateStpWriteRam(
    CommandMessage::Type type, int32_t stp_id, int32_t offset, const void* data,
    uint32_t size) {
  CommandPtr command = Create(type);
  auto* const payload = command->message().mutable_stp_write_ram();
  payload->set_stp_id(stp_id);
  payload->set_offset(offset);
  payload->set_data(data, size);
  return command;
}

// The type has to be one of the three STP read types. In contrast to the writes, data is kept as a
// pointer and filled when the status is parsed, so it must live until the command is over or
// cancelled.
CommandQueue::CommandPtr CommandQueue::CreateStpReadRam(
    CommandMessage::Type type, int32_t stp_id, int32_t offset, void* data,
    uint32_t size) {
  CommandPtr command = Create(type);
  auto* const payload = command->message().mutable_stp_read_ram();
  payload->set_stp_id(stp_id);
  payload->set_offset(offset);
  // Signed in the message, so the same upper limit of 2147483647 applies as for line buffer RAM.
  payload->set_size(static_cast<int32_t>(size));
  command->state_->parser = [data, size](const Status& status) {
    if (!status.has_stp_read_ram()) {
      return ReportMissing("StpReadRam", "stp_read_ram");
    }
    return CopyData(status.stp_read_ram().data(), data, size);
  };
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreatePmonAcquire(
    PerformanceMonitorBlock block) {
  CommandPtr command = Create(CommandMessage::PMON_ACQUIRE);
  command->message().mutable_pmon_acquire()->set_block(ToSent(block));
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreatePmonRelease(
    PerformanceMonitorBlock block) {
  CommandPtr command = Create(CommandMessage::PMON_RELEASE);
  command->message().mutable_pmon_release()->set_block(ToSent(block));
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreatePmonWriteConfig(
    PerformanceMonitorBlock block, int32_t core_id, int32_t counter_id,
    const PerformanceMonitorCounterConfig& config) {
  CommandPtr command = Create(CommandMessage::PMON_WRITE_CONFIG);
  auto* const payload = command->message().mutable_pmon_write_config();
  // The config holds no address of its own; block, core and counter come from the arguments and go
  // into the nested id.
  Fill(block, core_id, counter_id, payload->mutable_id());
  payload->set_mode(ToSent<CommandMessage::PmonMode>(config.mode));
  payload->set_label(config.label);
  Fill(config.decrement, payload->mutable_dec());
  Fill(config.increment, payload->mutable_inc());
  payload->set_threshold(config.threshold);
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreatePmonReadVal(
    PerformanceMonitorBlock block, int32_t core_id, int32_t counter_id,
    PerformanceMonitorValue* value) {
  CommandPtr command = Create(CommandMessage::PMON_READ_VAL);
  Fill(block, core_id, counter_id,
       command->message().mutable_pmon_read_val()->mutable_id());
  command->state_->parser = [value](const Status& status) {
    if (!status.has_pmon_read_val()) {
      return ReportMissing("CreatePmonReadVal", "pmon_read_val");
    }
    // The value is nested one level deeper than other results, so it needs a second test. Without
    // it, a reply lacking the value would read as a counter that stands at zero.
    if (!status.pmon_read_val().has_pmon_val()) {
      return ReportMissing("CreatePmonReadVal", "pmon_val");
    }
    // Filled by position below, so the order must match PerformanceMonitorValue: count,
    // accumulator, count overflow, accumulator overflow, accumulator underflow. CreatePmonWriteVal
    // sends the same five, so a value that was read can be written back whole.
    const CommandMessage::PmonVal& result = status.pmon_read_val().pmon_val();
    *value = {result.count(), result.accumulator(), result.count_overflow(),
              result.accumulator_overflow(), result.accumulator_underflow()};
    return Status::ERROR_NONE;
  };
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreatePmonWriteVal(
    PerformanceMonitorBlock block, int32_t core_id, int32_t counter_id,
    const PerformanceMonitorValue& value) {
  CommandPtr command = Create(CommandMessage::PMON_WRITE_VAL);
  auto* const payload = command->message().mutable_pmon_write_val();
  Fill(block, core_id, counter_id, payload->mutable_id());
  // The request calls this field value while the read reply calls it pmon_val, but both have the
  // type PmonVal.
  CommandMessage::PmonVal* const sent = payload->mutable_value();
  sent->set_count(value.count);
  sent->set_accumulator(value.accumulator);
  sent->set_count_overflow(value.count_overflow);
  sent->set_accumulator_overflow(value.accumulator_overflow);
  sent->set_accumulator_underflow(value.accumulator_underflow);
  return command;
}

CommandQueue::CommandPtr CommandQueue::CreatePmonEnable(
    PerformanceMonitorBlock block, int32_t core_id, bool enable,
    int32_t channel_id_0, int32_t channel_id_1, int32_t rd_pointer) {
  CommandPtr command = Create(CommandMessage::PMON_ENABLE);
  auto* const payload = command->message().mutable_pmon_enable();
  payload->set_block(ToSent(block));
  payload->set_core_id(core_id);
  // Disabling uses the same message with false here, and the channel ids and read pointer are sent
  // in that case too.
  payload->set_enable(enable);
  payload->set_channel_id_0(channel_id_0);
  payload->set_channel_id_1(channel_id_1);
  payload->set_rd_pointer(rd_pointer);
  return command;
}

}  // namespace ipu
