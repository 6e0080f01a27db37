#include "korvane/host_sw/command/transport/jqs_command_adapter.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <utility>

#include "base/log.h"

namespace ipu {
namespace {

using DmaSetup = CommandMessage::DmaSetup;
using Status = CommandStatusMessage;

constexpr uint32_t kInterruptsPerGroup = 32;
constexpr uint32_t kMaxMemorySize = 1 << 24;  // More than any unit has.

// The number of the payload that belongs to a command, or 0.
int PayloadOf(CommandMessage::Type type) {
  switch (type) {
    case CommandMessage::CTRL_FLUSH_STATUSES:
    case CommandMessage::CTRL_GET_TIMESTAMP:
    case CommandMessage::STP_GET_ALL_STATE:
    case CommandMessage::STP_RESET_ALL:
      return 0;
    case CommandMessage::STP_WRITE_SDRAM:
    case CommandMessage::STP_WRITE_IRAM:
      return CommandMessage::kStpWriteRam;
    case CommandMessage::STP_READ_SDRAM:
    case CommandMessage::STP_READ_IRAM:
      return CommandMessage::kStpReadRam;
    case CommandMessage::PMON_WRITE_VAL:
      return CommandMessage::kPmonWriteVal;
    case CommandMessage::PMON_READ_VAL:
      return CommandMessage::kPmonReadVal;
    default:
      return type;
  }
}

template <typename Record>
Record Make(const CommandMessage& command) {
  Record record = Record();
  const jqs::Command header = {sizeof(Record),
                               static_cast<uint32_t>(command.type()),
                               static_cast<uint32_t>(command.cmd_id())};
  std::memcpy(&record, &header, sizeof(header));
  return record;
}

template <typename Record>
Status::Error Append(const Record& record, std::string* records) {
  records->append(reinterpret_cast<const char*>(&record), sizeof(record));
  return Status::ERROR_NONE;
}

Status::Error AppendUnit(const CommandMessage& command, uint32_t unit_id,
                         std::string* records) {
  auto record = Make<jqs::UnitCommand>(command);
  record.unit_id = unit_id;
  return Append(record, records);
}

Status::Error AppendRead(const CommandMessage& command, uint32_t unit_id,
                         uint32_t size, uint32_t offset, std::string* records) {
  if (size > kMaxMemorySize) return Status::ERROR_INVALID;
  do {
    auto record = Make<jqs::ReadRam>(command);
    record.unit_id = unit_id;
    record.size = std::min(size, jqs::kMaxReadSize);
    // The last piece is shorter than the others. If the chip answers one of
    // these twice, the read ends without the last, and with too many bytes.
    if (size > record.size && size % record.size == 0) record.size -= 4;
    record.offset = offset;
    Append(record, records);
    size -= record.size;
    offset += record.size;
  } while (size != 0);
  return Status::ERROR_NONE;
}

Status::Error AppendWrite(const CommandMessage& command, uint32_t unit_id,
                          uint32_t offset, absl::string_view data,
                          std::string* records) {
  do {
    const absl::string_view piece = data.substr(0, jqs::kMaxWriteSize);
    const auto size = static_cast<uint32_t>(piece.size());
    const uint32_t padding = (4 - size % 4) % 4;
    auto record = Make<jqs::WriteRam>(command);
    record.command.size += size + padding;
    record.unit_id = unit_id;
    record.size = size;
    record.offset = offset;
    Append(record, records);
    records->append(piece.data(), piece.size());
    records->append(padding, '\0');
    offset += size;
    data.remove_prefix(size);
  } while (!data.empty());
  return Status::ERROR_NONE;
}

// Blocks and modes are sent one higher than the chip counts them. 0 would
// become something that it refuses.
jqs::Counter MakeCounter(const CommandMessage::PmonId& id) {
  return {static_cast<uint32_t>(id.block()) - 1,
          static_cast<uint32_t>(id.core_id()),
          static_cast<uint32_t>(id.counter_id())};
}

jqs::CounterOperand MakeOperand(const CommandMessage::PmonOp& operand) {
  auto record = jqs::CounterOperand();
  record.sel = operand.sel();
  record.mask = operand.mask();
  record.match = operand.match();
  record.inv = operand.inv();
  return record;
}

jqs::ConfigureCounter MakeConfigureCounter(const CommandMessage& command) {
  const CommandMessage::PmonWriteConfig& config = command.pmon_write_config();
  auto record = Make<jqs::ConfigureCounter>(command);
  record.counter = MakeCounter(config.id());
  record.mode = static_cast<uint32_t>(config.mode()) - 1;
  record.threshold = config.threshold();
  record.increment = MakeOperand(config.inc());
  record.decrement = MakeOperand(config.dec());
  return record;
}

jqs::WriteCounter MakeWriteCounter(const CommandMessage& command) {
  const CommandMessage::PmonVal& value = command.pmon_write_val().value();
  auto record = Make<jqs::WriteCounter>(command);
  record.counter = MakeCounter(command.pmon_write_val().id());
  record.count = value.count();
  record.accumulator = value.accumulator();
  record.count_overflow = value.count_overflow();
  record.accumulator_overflow = value.accumulator_overflow();
  record.accumulator_underflow = value.accumulator_underflow();
  return record;
}

jqs::EnableCounters MakeEnableCounters(const CommandMessage& command) {
  const CommandMessage::PmonEnable& enable = command.pmon_enable();
  auto record = Make<jqs::EnableCounters>(command);
  record.block = static_cast<uint32_t>(enable.block()) - 1;
  record.core_id = enable.core_id();
  record.enable = enable.enable();
  record.channel_id_0 = enable.channel_id_0();
  record.channel_id_1 = enable.channel_id_1();
  record.read_pointer = enable.rd_pointer();
  return record;
}

jqs::SetUpLineBuffer MakeSetUpLineBuffer(const CommandMessage& command) {
  const CommandMessage::LbSetup& setup = command.lb_setup();
  auto record = Make<jqs::SetUpLineBuffer>(command);
  record.fb_base_address = setup.fb_base_addr();
  record.sb_base_address = setup.sb_base_addr();
  record.image_offset_x = setup.image_offset().x();
  record.image_offset_y = setup.image_offset().y();
  record.image_offset_z = setup.image_offset().z();
  record.fb_offset = setup.fb_offset();
  record.fb_rows = static_cast<uint16_t>(setup.fb_rows());
  record.image_width = static_cast<uint16_t>(setup.image_width());
  record.image_height = static_cast<uint16_t>(setup.image_height());
  record.sb_rows = static_cast<uint16_t>(setup.sb_rows());
  record.sb_cols = static_cast<uint16_t>(setup.sb_cols());
  record.padding_value_or_period =
      static_cast<uint16_t>(setup.padding().value_or_period());
  record.num_components = static_cast<uint16_t>(setup.num_components());
  record.lb_id = static_cast<uint16_t>(setup.lb_id());
  record.padding_method = static_cast<uint8_t>(setup.padding().method());
  record.lbp_id = static_cast<uint8_t>(setup.lbp_id());
  record.num_consumers = static_cast<uint8_t>(setup.num_consumers());
  record.num_reuse_rows = static_cast<uint8_t>(setup.num_reuse_rows());
  record.enable_chaining = setup.enable_chaining();
  record.address_mode = static_cast<uint8_t>(setup.addr_mode());
  return record;
}

jqs::Image MakeImage(const DmaSetup& setup) {
  const DmaSetup::BufferDesc& image = setup.buf_desc();
  const bool is_tiled = image.layout() == DmaSetup::BufferDesc::LAYOUT_TILED;
  auto record = jqs::Image();
  record.plane_stride = image.plane_stride_in_bytes();
  record.width = static_cast<uint32_t>(image.width());
  record.height = static_cast<uint32_t>(image.height());
  record.offset_x = setup.image_offset().x();
  record.offset_y = setup.image_offset().y();
  record.row_stride = static_cast<uint32_t>(image.row_stride_in_bytes());
  record.bits_per_component = static_cast<uint8_t>(image.bits_per_component());
  record.planes = static_cast<uint8_t>(image.planes());
  record.components_per_plane =
      is_tiled ? 1 : static_cast<uint8_t>(image.components_per_plane());
  record.is_tiled = is_tiled;
  record.is_raw_packing = image.is_raw_packing();
  return record;
}

jqs::Terminal MakeTerminal(DmaSetup::Terminal terminal, const DmaSetup& setup) {
  const DmaSetup::LbAddress& address = setup.lb_addr();
  auto record = jqs::Terminal();
  if (terminal == DmaSetup::TERMINAL_LBP) {
    record.lbp.pool_id = address.base_pool();
    record.lbp.lb_id = address.lb_id();
    record.lbp.ptr_id = address.ptr_id();
    record.lbp.offset_x = setup.lb_offset().x();
    record.lbp.offset_y = setup.lb_offset().y();
    record.lbp.gather_mode = setup.gather_mode();
    record.lbp.noc_terminal_index = setup.noc_terminal_index();
    record.lbp.slice_id_lsb = address.slice_id_lsb();
    record.lbp.slice_id_width = address.slice_id_width();
  } else if (terminal == DmaSetup::TERMINAL_STP) {
    // The row says which memory is meant. The last two are both the lanes'.
    const int32_t memory = setup.lb_offset().y() / 4;
    record.stp.noc_terminal_index = setup.noc_terminal_index();
    record.stp.stp_id = address.base_pool();
    record.stp.offset_x = setup.lb_offset().x();
    record.stp.memory = std::min(memory, 3) + 1;
    record.stp.has_halo = memory == 4;
  } else {
    record.dram.buffer_id = setup.buf_desc().share_fd();
    record.dram.offset =
        static_cast<uint32_t>(setup.buf_desc().share_offset_bytes());
  }
  return record;
}

std::optional<jqs::TransferKind> KindOf(const DmaSetup& setup) {
  const std::pair ends(setup.src_terminal(), setup.dst_terminal());
  if (ends == std::pair(DmaSetup::TERMINAL_DRAM, DmaSetup::TERMINAL_LBP)) {
    return jqs::kDramToLbp;
  }
  if (ends == std::pair(DmaSetup::TERMINAL_DRAM, DmaSetup::TERMINAL_STP)) {
    return jqs::kDramToStp;
  }
  if (ends == std::pair(DmaSetup::TERMINAL_LBP, DmaSetup::TERMINAL_DRAM)) {
    return jqs::kLbpToDram;
  }
  return std::nullopt;
}

Status::Error AppendTransfer(const CommandMessage& command,
                             std::string* records) {
  const DmaSetup& setup = command.dma_setup();
  const std::optional<jqs::TransferKind> kind = KindOf(setup);
  const auto layout = setup.buf_desc().layout();
  const int32_t memory = setup.lb_offset().y();
  if (!kind.has_value() ||
      (layout != DmaSetup::BufferDesc::LAYOUT_LINEAR &&
       layout != DmaSetup::BufferDesc::LAYOUT_TILED) ||
      (kind == jqs::kDramToStp &&
       (memory < 0 || memory > 16 || memory % 4 != 0))) {
    return Status::ERROR_INVALID;
  }
  auto record = Make<jqs::SetUpTransfer>(command);
  record.channel_id = setup.chan_id();
  record.kind = *kind;
  record.image = MakeImage(setup);
  record.source = MakeTerminal(setup.src_terminal(), setup);
  record.destination = MakeTerminal(setup.dst_terminal(), setup);
  record.sheet_width = setup.sheet_size().x();
  record.sheet_height = setup.sheet_size().y();
  record.stripe_height = setup.stripe_height();
  record.noc_outstanding = setup.noc_outstanding();
  record.retry_interval = setup.retry_interval();
  record.notify_on_done = setup.notify_on_done();
  record.auto_start = setup.auto_start();
  return Append(record, records);
}

// False if the record has another size.
template <typename Record>
bool Read(absl::string_view bytes, Record* record) {
  if (bytes.size() != sizeof(*record)) return false;
  std::memcpy(record, bytes.data(), sizeof(*record));
  return true;
}

bool ReadData(absl::string_view bytes, std::string* data) {
  jqs::RamStatus record;
  if (bytes.size() < sizeof(record)) return false;
  std::memcpy(&record, bytes.data(), sizeof(record));
  bytes.remove_prefix(sizeof(record));
  if (record.size > bytes.size()) return false;
  data->assign(bytes.data(), record.size);
  return true;
}

bool ReadProcessor(absl::string_view bytes, Status::StpGetState* result) {
  jqs::ProcessorStatus record;
  if (!Read(bytes, &record)) return false;
  result->set_enabled(record.enabled != 0);
  result->set_stalled(record.stalled != 0);
  result->set_pc(record.program_counter);
  return true;
}

bool ReadAllProcessors(absl::string_view bytes,
                       Status::StpGetAllState* result) {
  jqs::AllProcessorsStatus record;
  if (!Read(bytes, &record)) return false;
  result->set_enabled_mask(record.enabled_mask);
  result->set_stalled_mask(record.stalled_mask);
  return true;
}

bool ReadCounterValue(absl::string_view bytes,
                      CommandMessage::PmonVal* result) {
  jqs::CounterStatus record;
  if (!Read(bytes, &record)) return false;
  result->set_count(record.count);
  result->set_accumulator(record.accumulator);
  result->set_count_overflow(record.count_overflow != 0);
  result->set_accumulator_overflow(record.accumulator_overflow != 0);
  result->set_accumulator_underflow(record.accumulator_underflow != 0);
  return true;
}

}  // namespace

JqsCommandAdapter::Error JqsCommandAdapter::Translate(
    const CommandMessage& command, std::string* records) const {
  if (command.command_oneof_case() != PayloadOf(command.type())) {
    return Status::ERROR_INVALID;
  }
  switch (command.type()) {
    case CommandMessage::CTRL_FLUSH_STATUSES:
    case CommandMessage::CTRL_GET_TIMESTAMP:
    case CommandMessage::STP_GET_ALL_STATE:
    case CommandMessage::STP_RESET_ALL:
      return Append(Make<jqs::Command>(command), records);
    case CommandMessage::STP_START:
      return AppendUnit(command, command.stp_start().stp_id(), records);
    case CommandMessage::STP_GET_STATE:
      return AppendUnit(command, command.stp_get_state().stp_id(), records);
    case CommandMessage::STP_RESET:
      return AppendUnit(command, command.stp_reset().stp_id(), records);
    case CommandMessage::STP_RESUME_OR_START:
      return AppendUnit(command, command.stp_resume_or_start().stp_id(),
                        records);
    case CommandMessage::DMA_START:
      return AppendUnit(command, command.dma_start().chan_id(), records);
    case CommandMessage::PMON_ACQUIRE:
      // The one command that says it as it is sent.
      return AppendUnit(command, command.pmon_acquire().block(), records);
    case CommandMessage::PMON_RELEASE:
      return AppendUnit(command, command.pmon_release().block() - 1, records);
    case CommandMessage::PMON_READ_VAL: {
      auto record = Make<jqs::ReadCounter>(command);
      record.counter = MakeCounter(command.pmon_read_val().id());
      return Append(record, records);
    }
    case CommandMessage::PMON_WRITE_CONFIG:
      return Append(MakeConfigureCounter(command), records);
    case CommandMessage::PMON_WRITE_VAL:
      return Append(MakeWriteCounter(command), records);
    case CommandMessage::PMON_ENABLE:
      return Append(MakeEnableCounters(command), records);
    case CommandMessage::LBP_READ_RAM: {
      const auto& read = command.lbp_read_ram();
      return AppendRead(command, read.lbp_id(), read.size(), read.offset(),
                        records);
    }
    case CommandMessage::STP_READ_SCRAM:
    case CommandMessage::STP_READ_SDRAM:
    case CommandMessage::STP_READ_IRAM: {
      const auto& read = command.stp_read_ram();
      return AppendRead(command, read.stp_id(), read.size(), read.offset(),
                        records);
    }
    case CommandMessage::LBP_WRITE_RAM: {
      const auto& write = command.lbp_write_ram();
      return AppendWrite(command, write.lbp_id(), write.offset(), write.data(),
                         records);
    }
    case CommandMessage::STP_WRITE_SCRAM:
    case CommandMessage::STP_WRITE_SDRAM:
    case CommandMessage::STP_WRITE_IRAM: {
      const auto& write = command.stp_write_ram();
      return AppendWrite(command, write.stp_id(), write.offset(), write.data(),
                         records);
    }
    case CommandMessage::IRQ_WAIT: {
      auto record = Make<jqs::WaitForInterrupts>(command);
      const Error error = TranslateWait(command, &record);
      return error != Status::ERROR_NONE ? error : Append(record, records);
    }
    case CommandMessage::LB_SETUP:
      return Append(MakeSetUpLineBuffer(command), records);
    case CommandMessage::DMA_SETUP:
      return AppendTransfer(command, records);
    default:
      return Status::ERROR_INVALID;
  }
}

JqsCommandAdapter::Error JqsCommandAdapter::TranslateWait(
    const CommandMessage& command, jqs::WaitForInterrupts* record) const {
  record->timeout_ns = command.irq_wait().timeout_ns();
  if (command.irq_wait().irqs().empty()) return Status::ERROR_INVALID;
  for (const CommandMessage::IrqWait::Irq& irq : command.irq_wait().irqs()) {
    const auto found = std::find_if(
        interrupts_.begin(), interrupts_.end(),
        [&irq](const auto& bound) { return bound.second == irq.irq_id(); });
    if (found == interrupts_.end()) {
      LOG(ERROR) << "No unit raises interrupt " << irq.irq_id();
      return Status::ERROR_INVALID;
    }
    const auto [group_id, bit] = found->first;
    auto& group = record->groups[group_id];
    group.interrupts |= 1u << bit;
    if (irq.required()) group.required |= 1u << bit;
    if (irq.priority()) group.priority |= 1u << bit;
  }
  return Status::ERROR_NONE;
}

JqsCommandAdapter::Error JqsCommandAdapter::BindInterrupt(
    const CommandMessage& command) {
  Unit unit;
  int32_t interrupt_id = -1;
  if (command.has_dma_bind_irq()) {
    unit = {jqs::kDmaChannels, command.dma_bind_irq().chan_id()};
    interrupt_id = command.dma_bind_irq().irq_id();
  } else if (command.has_stp_bind_irq()) {
    unit = {jqs::kProcessors, command.stp_bind_irq().stp_id()};
    interrupt_id = command.stp_bind_irq().irq_id();
  } else if (command.has_stp_unbind_irq()) {
    unit = {jqs::kProcessors, command.stp_unbind_irq().stp_id()};
  } else {
    return Status::ERROR_INVALID;
  }
  if (unit.second >= kInterruptsPerGroup) return Status::ERROR_INVALID;
  for (auto it = interrupts_.begin(); it != interrupts_.end();) {
    it = it->first == unit || it->second == interrupt_id ? interrupts_.erase(it)
                                                         : std::next(it);
  }
  if (interrupt_id >= 0) interrupts_[unit] = interrupt_id;
  return Status::ERROR_NONE;
}

CommandStatusMessage JqsCommandAdapter::TranslateStatus(
    absl::string_view record) const {
  jqs::Status header;
  std::memcpy(&header, record.data(), sizeof(header));
  CommandStatusMessage status;
  status.set_cmd_id(header.id);
  status.set_error(static_cast<Error>(header.error));
  bool is_valid = true;
  switch (header.type) {
    case 0:
      break;
    case CommandMessage::CTRL_GET_TIMESTAMP: {
      jqs::TimestampStatus result;
      is_valid = Read(record, &result);
      if (is_valid) {
        status.mutable_ctrl_get_timestamp()->set_timestamp_ns(
            result.timestamp_ns);
      }
      break;
    }
    case CommandMessage::IRQ_WAIT: {
      jqs::WaitStatus result;
      is_valid = Read(record, &result) &&
                 TranslateWaitStatus(result, status.mutable_irq_wait());
      break;
    }
    case CommandMessage::STP_GET_STATE:
      is_valid = ReadProcessor(record, status.mutable_stp_get_state());
      break;
    case CommandMessage::STP_GET_ALL_STATE:
      is_valid = ReadAllProcessors(record, status.mutable_stp_get_all_state());
      break;
    case CommandMessage::PMON_READ_VAL:
      is_valid = ReadCounterValue(
          record, status.mutable_pmon_read_val()->mutable_pmon_val());
      break;
    case CommandMessage::LBP_READ_RAM:
      is_valid =
          ReadData(record, status.mutable_lbp_read_ram()->mutable_data());
      break;
    case CommandMessage::STP_READ_SCRAM:
    case CommandMessage::STP_READ_SDRAM:
    case CommandMessage::STP_READ_IRAM:
      is_valid =
          ReadData(record, status.mutable_stp_read_ram()->mutable_data());
      break;
    default:
      is_valid = false;
  }
  if (!is_valid) {
    LOG(ERROR) << "The chip has answered command " << header.id
               << " with a wrong result of type " << header.type << " and size "
               << header.size;
    status.set_error(Status::ERROR_FAILED);
  }
  return status;
}

bool JqsCommandAdapter::TranslateWaitStatus(
    const jqs::WaitStatus& record,
    CommandStatusMessage::IrqWait* result) const {
  for (const auto group_id : {jqs::kDmaChannels, jqs::kProcessors}) {
    const auto& group = record.groups[group_id];
    if (group.failed != 0) return false;
    for (uint32_t bit = 0; bit < kInterruptsPerGroup; ++bit) {
      if ((group.completed >> bit & 1) == 0) continue;
      const auto found = interrupts_.find({group_id, bit});
      if (found == interrupts_.end()) return false;
      result->add_irqs()->set_irq_id(found->second);
    }
  }
  return true;
}

}  // namespace ipu
