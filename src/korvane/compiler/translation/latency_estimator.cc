/*
 * Turns a transfer into cycles: the pieces it moves, up to a limit, plus the fixed latency of the
 * line buffer. A stall is first replaced by the instruction it waits for. The stateful estimator
 * takes this number and adds the time until the channel of the transfer is free, which it
 * remembers from call to call.
 */
#include "korvane/compiler/translation/latency_estimator.h"

#include <algorithm>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_buffer.h"
#include "korvane/compiler/representation/sheet_generator_registers.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

constexpr int64_t kMaxTransferTime = 100;
constexpr int kStartioRegisters = 7;  // Its input with the first one.
// Counted from the first register, so the size is input 7 + 6 of a startio.
constexpr int kSizeRegister = 6;
constexpr int kVectorSize = 10;  // The input of ldvec.

// Elements travel in pieces of four.
int64_t Pieces(int64_t elements) { return base::CeilOfRatio(elements, 4); }

int64_t PiecesAlong(const BufferAxis& axis, int64_t positions) {
  // A start inside a piece counts as one piece more: 20 elements from -1 on take 5 + 1. The test
  // also holds for negative offsets, whose remainder is negative but not 0.
  const bool begins_inside = axis.min_offset % 4 != 0;
  return Pieces(positions * axis.scale) + (begins_inside ? 1 : 0);
}

// A startio whose size is only known at run time counts as empty.
int64_t StartioTime(const Instruction* startio) {
  // The size is taken from the mov that fills the register. Any other origin gives no number to
  // decode.
  const Instruction* const move =
      GetDefiningInstruction(startio->Input(kStartioRegisters + kSizeRegister));
  if (move == nullptr || move->Opcode() != OPCODE_mov) return 0;
  SheetGeneratorRegisters registers({});
  registers.DecodeWord(kSizeRegister,
                       static_cast<uint16_t>(move->ReadConstantInputOr(0, 0)));
  return Pieces(registers.x_size) * Pieces(registers.y_size);
}

}  // namespace

int64_t StaticLatencyEstimator::TransferTime(
    const Instruction* transfer) const {
  switch (transfer->Opcode()) {
    case OPCODE_startio:
      return StartioTime(transfer);
    case OPCODE_ldvec:
      // One cycle for 16 elements here too, but in a row instead of a square. Parts of 16 count as
      // a whole.
      return base::CeilOfRatio(transfer->ReadConstantInput(kVectorSize), 16);
    case OPCODE_ldsheet:
    case OPCODE_stsheet: {
      const ProgramBuffer& buffer = GetIoBufferConfiguration(transfer);
      const IoRectangle rectangle = GetIoRectangle(
          transfer, processor_.simd_width, processor_.simd_height);
      // Columns and rows that the load or store skips do not travel.
      return PiecesAlong(buffer.x, rectangle.width - rectangle.skip_x) *
             PiecesAlong(buffer.y, rectangle.height - rectangle.skip_y);
    }
    default:
      // Accesses that only move pointers cost just the fixed latency.
      return 0;
  }
}

int32_t StaticLatencyEstimator::Latency(const Instruction* instruction) {
  if (instruction->Opcode() == OPCODE_stall) {
    instruction = ProducerOfFirstInput(instruction);
    CHECK(instruction != nullptr) << "A stall waits for nothing";
    // Such a stall waits for no transfer, so not even the fixed latency applies.
    if (!instruction->IsLineBufferAccess()) return 0;
  }
  // The limit is applied in 64 bits, so the cast cannot cut off anything.
  return static_cast<int32_t>(
             std::min(TransferTime(instruction), kMaxTransferTime)) +
         processor_.line_buffer_latency;
}

int32_t StatefulLatencyEstimator::Latency(const Instruction* instruction) {
  const int32_t latency = StaticLatencyEstimator::Latency(instruction);
  const bool has_data =
      std::any_of(instruction->Inputs().begin(), instruction->Inputs().end(),
                  [](const Operand* input) { return input->IsData(); });
  // Transfers with data inputs do not wait for those without, and the other way round.
  int32_t& busy_until = busy_until_[has_data ? 1 : 0];
  const int32_t now = clock_();
  // A free channel starts now, a busy one when it is done. The result contains the wait: if two
  // transfers of 28 cycles are asked for at cycle 10, the channel is busy until 38 and then 66, so
  // they take 28 and 56.
  busy_until = std::max(busy_until, now) + latency;
  return busy_until - now;
}

}  // namespace korvane::translation
