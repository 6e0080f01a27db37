/*
 * Steps a program through a simulated stencil processor and moves its sheets to and from line
 * buffers when somebody waits for them. Work drives this until the program ends, has to wait or
 * interrupts the host, and goes on from there when it is called again. An I/O instruction reaches
 * Lanes::StartIo, which only notes the transfer; reading the interlock later calls FinishTransfer,
 * which runs it once FindReady hands out the line buffer. Line buffers in use collect in used_ and
 * are released together at the end. Memories are read from the SimulatedProcessor on demand and
 * stored back at interrupts and at the end.
 */
#include "korvane/simulator/lane_program.h"

#include <optional>
#include <tuple>
#include <utility>

#include "base/log.h"

namespace korvane {
namespace {

constexpr char kUser[] = "simulated image processor";
// More than any program takes for a picture.
constexpr int64_t kMaxSteps = 100'000'000;
// The registers of channel c begin at 16 * c, see ReadSheetGenerator.
constexpr int32_t kRegistersPerChannel = 16;

ProcessorConfig MakeConfig(
    int32_t stp_id, const common::hardware::StencilProcessorDescription& stp) {
  ProcessorConfig config;
  config.id = stp_id;
  config.lanes_x = stp.simd_width;
  config.lanes_y = stp.simd_height;
  config.halo_x = stp.halo_width;
  config.halo_y = stp.halo_height;
  config.max_offset_x = stp.max_shift_x;
  config.max_offset_y = stp.max_shift_y;
  config.lane_group_width = stp.lane_group_width;
  config.lane_group_height = stp.lane_group_height;
  config.isa_version = stp.isa_version;
  return config;
}

// Scalar programs see the data, and behind them the constants.
uint8_t* FindScalar(SimulatedProcessor* stp, int32_t address) {
  // Addresses count 16-bit words, the memories bytes. If the data has 512 bytes, address 300 is
  // byte 600, which is past them, so it becomes byte 88 of the constants. Past both, the result is
  // null.
  auto offset = static_cast<size_t>(address) * 2;
  for (const auto memory : {common::hardware::STP_SCALAR_DATA_MEMORY,
                            common::hardware::STP_SCALAR_CONSTANT_MEMORY}) {
    std::vector<uint8_t>& bytes = stp->memories[memory];
    if (offset + 1 < bytes.size()) return &bytes[offset];
    offset -= bytes.size();
  }
  return nullptr;
}

// Keeps the low 16 bits of each value. Places that the image doesn't have are left out, such as
// lanes beyond its borders.
void StoreLanes(const SparseMemory& from, int32_t first_entry,
                SimulatedImage* to) {
  for (const auto& [place, value] : from.Contents()) {
    const int32_t entry = first_entry + place.index;
    if (to->Contains(place.x, place.y, entry)) {
      to->At(place.x, place.y, entry) = static_cast<uint16_t>(value);
    }
  }
}

}  // namespace

// The read pointer comes last and is -1 for writing, so {0, 2, -1} sorts right before {0, 2, 0}.
// ReleaseLineBuffers relies on this order.
bool LaneProgram::LineBufferId::operator<(const LineBufferId& other) const {
  return std::tie(pool_id, line_buffer_id, read_pointer) <
         std::tie(other.pool_id, other.line_buffer_id, other.read_pointer);
}

// Nothing moves yet. The sheet generator's registers are decoded at this moment, and the transfer
// waits in transfers_ until FinishTransfer is called for its channel. A transfer that fails its
// check is never noted; Work stops after this step because of the failure.
void LaneProgram::Lanes::StartIo(int32_t channel, const int64_t (&place)[3],
                                 const IoFlags& flags) {
  SheetGeneratorTransfer transfer =
      owner_.ReadSheetGenerator(channel, {place[0], place[1], place[2]});
  const util::Status status = transfer.Check();
  if (!status.ok()) return owner_.Fail(status.ToString());
  // The pointer belongs to the line buffer and not to the transfer, so it lives on in pointers_
  // from one transfer to the next. A map keeps its elements in place when others are added, so the
  // address stays valid.
  transfer.Begin(flags, &owner_.pointers_[owner_.IdOf(transfer)]);
  owner_.transfers_.insert_or_assign(channel, transfer);
}

// Lanes gets this object before the members declared behind lanes_ exist, so its constructor may
// only keep the reference.
LaneProgram::LaneProgram(int32_t stp_id, SimulatedProcessor* stp,
                         std::shared_ptr<Program> program)
    : stp_(*stp),
      program_(std::move(program)),
      lanes_(MakeConfig(stp_id, stp->description), this) {
  // A rehearsal shares the program and comes through here again, so finalizing has to bear
  // repetition.
  for (Instruction* const instruction : program_->instructions()) {
    instruction->FinalizeOperands();
  }
  ShowMemories();
  // Replaces the source that LaneProcessor has set, for which interlocks are always open. Reading
  // an interlock is what carries out the transfer: 0 means that it is done or that there was none,
  // 1 that the line buffer isn't ready.
  lanes_.GetMemory(OPERAND_REGISTER_Interlock)
      ->set_source([this](const SparseMemory::Place& interlock) {
        return FinishTransfer(interlock.index) ? 0 : 1;
      });
  // Machine words name some for the flags of every transfer, also where these
  // are of no interest and nobody has written them.
  lanes_.GetMemory(OPERAND_REGISTER_ScalarPredicate)
      ->set_source([](const SparseMemory::Place&) { return 0; });
  // Only leaves a note. Work looks at it after the step, when the instruction is complete.
  lanes_.set_interrupt_callback([this](int32_t value) {
    stp_.interrupt_payload = static_cast<uint16_t>(value);
    is_interrupted_ = true;
  });
  lanes_.LoadProgram(program_.get());
}

// Sources are asked when the program reads, so it sees what the host has put there in the
// meantime. No value means that the address does not exist.
void LaneProgram::ShowMemories() {
  lanes_.GetDataMemory(DATA_MEMORY_SCALAR)
      ->set_source(
          [this](const SparseMemory::Place& place) -> std::optional<int64_t> {
            const uint8_t* const bytes = FindScalar(&stp_, place.index);
            if (bytes == nullptr) return std::nullopt;
            return bytes[0] | bytes[1] << 8;
          });
  lanes_.GetDataMemory(DATA_MEMORY_VECTOR)
      ->set_source(
          [this](const SparseMemory::Place& place) -> std::optional<int64_t> {
            SimulatedImage& memory = stp_.lane_memory;
            if (!memory.Contains(place.x, place.y, place.index)) {
              return std::nullopt;
            }
            return memory.At(place.x, place.y, place.index);
          });
}

// Scalars are stored with the low byte first, as ShowMemories reads them.
void LaneProgram::StoreMemories() {
  for (const auto& [place, value] :
       lanes_.GetDataMemory(DATA_MEMORY_SCALAR)->Contents()) {
    uint8_t* const bytes = FindScalar(&stp_, place.index);
    if (bytes == nullptr) continue;  // A register of a sheet generator.
    bytes[0] = static_cast<uint8_t>(value);
    bytes[1] = static_cast<uint8_t>(value >> 8);
  }
  StoreLanes(*lanes_.GetDataMemory(DATA_MEMORY_VECTOR), 0, &stp_.lane_memory);
}

void LaneProgram::StoreRegisters() {
  StoreLanes(*lanes_.GetMemory(OPERAND_REGISTER_Shift), 0,
             &stp_.lane_registers);
  // Shift registers come first in the image, and the others behind them: with 4 shift registers,
  // Temp 0 is entry 4.
  StoreLanes(*lanes_.GetMemory(OPERAND_REGISTER_Temp),
             stp_.description.number_of_register[OPERAND_REGISTER_Shift],
             &stp_.lane_registers);
}

bool LaneProgram::IsAtEnd() const {
  const auto end = static_cast<int64_t>(program_->instructions().size());
  // Kernels begin again when they are done. Their last word may have another
  // one behind it, as they are uploaded in pairs.
  const int64_t last = lanes_.current_pc();
  // Of 10 instructions, going to 0 from the one at 8 or 9 is the end, but from 5 it is an ordinary
  // jump. A program with a single instruction has end - 2 = -1, and there last >= 0 prevents that
  // it ends before its first step.
  const bool begins_again = lanes_.pc() == 0 && last >= 0 && last >= end - 2;
  return lanes_.is_halted() || begins_again || lanes_.pc() >= end;
}

SimulatedProgramState LaneProgram::Work(SimulatedUnits* units) {
  units_ = units;
  for (int64_t steps = 0; failure_.empty() && !IsAtEnd(); ++steps) {
    // This only records the failure; the condition of the loop ends it after one more step. Steps
    // count from 0 again in every call.
    if (steps == kMaxSteps) Fail("It does not end");
    lanes_.Step();
    // The program keeps its state, and the next call goes on with the step that has to wait.
    if (lanes_.is_stalled()) return SimulatedProgramState::kWaits;
    // Takes the note back, so that the next call runs on instead of reporting the same interrupt
    // again.
    if (std::exchange(is_interrupted_, false)) {
      // The host may want to see them.
      StoreMemories();
      StoreRegisters();
      return SimulatedProgramState::kStalls;
    }
  }
  if (!lanes_.fault().empty()) Fail(lanes_.fault());
  // Transfers that nobody has waited for still have to take place. If a line buffer isn't ready,
  // the next call finds the program at its end, skips the loop and tries again here.
  if (!failure_.empty() || !FinishAllTransfers()) {
    return SimulatedProgramState::kWaits;
  }
  ReleaseLineBuffers();
  StoreMemories();
  return SimulatedProgramState::kEnds;
}

// Programs write the registers of sheet generators as registers or, once they
// are assembled, as scalar memory.
SheetGeneratorTransfer LaneProgram::ReadSheetGenerator(
    int32_t channel, const SheetGeneratorTransfer::Place& place) {
  const auto& stp = stp_.description;
  SheetGeneratorRegisters registers(
      {stp.lbp_spanning_supported, stp.padding_supported});
  SparseMemory& as_registers =
      *lanes_.GetMemory(OPERAND_REGISTER_SheetGenerator);
  SparseMemory& as_memory = *lanes_.GetDataMemory(DATA_MEMORY_SCALAR);
  for (int32_t word = 0; word < registers.NumWords(); ++word) {
    // Word 3 of channel 2 is at 16 * 2 + 3 = 35. Each word is looked up by itself: in register 35
    // if it was written, otherwise in scalar memory at transaction_register_base + 35.
    const int32_t index = kRegistersPerChannel * channel + word;
    const int64_t value =
        as_registers.IsInitialized(index, 0, 0)
            ? as_registers.Read(index, 0, 0, kUser)
            : as_memory.Read(stp.transaction_register_base + index, 0, 0,
                             kUser);
    registers.DecodeWord(word, static_cast<uint16_t>(value), false);
  }
  return {stp, registers, place};
}

bool LaneProgram::FinishTransfer(int32_t channel) {
  const auto found = transfers_.find(channel);
  if (found == transfers_.end()) return true;
  SimulatedLineBuffer* const line_buffer = FindReady(found->second);
  if (line_buffer == nullptr) return false;
  // A copy, as erasing the entry ends the life of what found points to.
  const SheetGeneratorTransfer transfer = found->second;
  transfers_.erase(found);
  if (!transfer.Run(line_buffer, &lanes_)) {
    Fail("A line buffer's pointer has passed what a transfer moves");
  }
  return true;
}

bool LaneProgram::FinishAllTransfers() {
  // Each success removes the first entry, so this ends when none is left or the first one has to
  // wait.
  while (!transfers_.empty()) {
    if (!FinishTransfer(transfers_.begin()->first)) return false;
  }
  return true;
}

// Runs it on copies of everything, where it doesn't wait for others.
bool LaneProgram::WillWrite(const LineBufferId& id) {
  // The answer is kept, so there is at most one rehearsal. It begins at the first instruction, and
  // as is_rehearsal_ lets FindReady accept every line buffer that exists, it never asks WillWrite
  // itself. The line buffers that it has used with a negative read pointer are those written.
  if (!written_.has_value()) {
    SimulatedUnits units = *units_;
    SimulatedProcessor stp = stp_;
    LaneProgram rehearsal(lanes_.config().id, &stp, program_);
    rehearsal.is_rehearsal_ = true;
    rehearsal.Work(&units);
    written_.emplace();
    for (const auto& [used, line_buffer] : rehearsal.used_) {
      if (used.read_pointer < 0) written_->insert(used);
    }
  }
  return written_->count(id) != 0;
}

LaneProgram::LineBufferId LaneProgram::IdOf(
    const SheetGeneratorTransfer& transfer) {
  LineBufferId id = {transfer.pool_id(), transfer.line_buffer_id(), -1};
  if (transfer.is_load()) {
    id.read_pointer = transfer.read_pointer();
    // Both numbers may change here, so line buffers have to be looked up by this id and not by the
    // numbers in the transfer.
    units_->FollowChain(id.pool_id, &id.line_buffer_id, &id.read_pointer);
  }
  return id;
}

SimulatedLineBuffer* LaneProgram::FindReady(
    const SheetGeneratorTransfer& transfer) {
  const LineBufferId id = IdOf(transfer);
  const LineBufferId written = {id.pool_id, id.line_buffer_id, -1};
  // Once handed out, a line buffer stays ready for this program until its end.
  if (used_.count(id) != 0) return used_[id];

  SimulatedLineBuffer* const line_buffer =
      units_->FindLineBuffer(id.pool_id, id.line_buffer_id);
  if (line_buffer == nullptr) return nullptr;
  // It may read what it writes itself. To find that out takes as long as to run
  // it.
  const bool is_ready =
      is_rehearsal_ || used_.count(written) != 0 ||
      (transfer.is_load()
           ? line_buffer->CanBeRead(id.read_pointer) ||
                 (units_->all_wait && line_buffer->CanBeFilled() &&
                  WillWrite(written))
           : line_buffer->CanBeFilled());
  // Only line buffers that were ready get into used_, so ReleaseLineBuffers touches no others.
  if (!is_ready) return nullptr;
  used_[id] = line_buffer;
  return line_buffer;
}

void LaneProgram::ReleaseLineBuffers() {
  for (const auto& [id, line_buffer] : used_) {
    // Those that it writes come first.
    if (id.read_pointer < 0) {
      line_buffer->SetFilled();
    } else {
      line_buffer->SetRead(id.read_pointer);
    }
  }
}

// Keeps and logs the first failure only. Nothing clears it, so from then on Work returns kWaits
// without another step.
void LaneProgram::Fail(const std::string& why) {
  if (!failure_.empty()) return;
  failure_ = why;
  LOG(ERROR) << "Program " << program_->name() << " on processor "
             << lanes_.config().id << " fails: " << why;
}

}  // namespace korvane
