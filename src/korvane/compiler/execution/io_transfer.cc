/*
 * Turns I/O instructions into requests to others. ExecuteTransfer gathers the operands of a load,
 * store, commit or consume in an IoRequest and passes it to the processor's I/O model, while the
 * startio functions hand three numbers and three flags to one of the processor's channels. The
 * request is filled in a fixed order: its type decides which operands are its registers, and the
 * width of a vector is computed from their count. An enable input of 0 ends both kinds early, but
 * ldsheet has copied its old values by then.
 */
#include "korvane/compiler/execution/io_transfer.h"

#include <vector>

#include "korvane/base/integer_math.h"
#include "korvane/compiler/execution/buffer_access.h"
#include "korvane/compiler/execution/io_model.h"
#include "korvane/compiler/representation/io_instruction.h"

namespace korvane {
namespace {

// Line buffers are stored in square blocks, where a vector is one row after the
// other.
constexpr int32_t kBlockSize = 4;
constexpr int32_t kBlockElements = kBlockSize * kBlockSize;

int32_t Read32(const Execution& execution, int input) {
  return static_cast<int32_t>(execution.ReadRaw(input));
}

// Leaves out operands that are not data, so the size of the result is the number of registers that
// take part, which AddVectorPlace relies on. It is empty if there is nothing from the first index
// on.
std::vector<Operand*> OperandsFrom(const std::vector<Operand*>& operands,
                                   size_t first) {
  std::vector<Operand*> result;
  for (size_t i = first; i < operands.size(); ++i) {
    if (operands[i]->IsData()) result.push_back(operands[i]);
  }
  return result;
}

IoRequest::Type TypeOf(Opcode opcode) {
  switch (opcode) {
    case OPCODE_ldvec:
    case OPCODE_ldsheet:
      return IoRequest::kLoad;
    case OPCODE_stvec:
    case OPCODE_stsheet:
      return IoRequest::kStore;
    case OPCODE_commit:
      return IoRequest::kCommit;
    default:
      return IoRequest::kConsume;
  }
}

IoFlags ReadModifiers(const InstructionModifiers& modifiers) {
  IoFlags flags;
  flags.check = modifiers.Has(INSTRUCTION_MODIFIER_chk);
  flags.non_blocking = modifiers.Has(INSTRUCTION_MODIFIER_nb);
  flags.raw = modifiers.Has(INSTRUCTION_MODIFIER_raw);
  return flags;
}

// Input 1 counts elements along a row of blocks, and input 2 counts such rows. Element 32 in row 3
// gives x = 32 / 16 * 4 = 8 and y = 12. With 16 registers the rectangle is 4 wide, with 17 it is
// rounded up to two blocks and 8 wide.
void AddVectorPlace(const Execution& execution, IoRequest* request) {
  const int64_t element = execution.ReadRaw(1);
  // Only from the start of a block do the elements form a rectangle: element 20 would be the
  // beginning of a block's second row.
  if (!execution.Require(element % kBlockElements == 0,
                         "The vector begins within a block")) {
    return;
  }
  request->x = element / kBlockElements * kBlockSize;
  // Widened before the multiplication, so that a large row number does not overflow 32 bits.
  request->y = int64_t{Read32(execution, 2)} * kBlockSize;
  request->width =
      kBlockSize *
      static_cast<int32_t>(base::CeilOfRatio(
          static_cast<int64_t>(request->registers.size()), kBlockElements));
  request->height = kBlockSize;
}

// Reads as many inputs as the type calls for: a commit or consume has a place and flags, a store
// also z and a size, and a load the skips, shifts and flips as well. Fields that are not reached
// keep the defaults of IoRequest.
void AddSheetPlace(const Execution& execution, IoRequest* request) {
  request->x = execution.ReadRaw(1);
  request->y = execution.ReadRaw(2);
  for (int i = 0; i < 3; ++i) {
    request->flags.flag[i] = execution.ReadRaw(IO_INPUT_FLAGS + i) != 0;
  }
  if (request->type != IoRequest::kLoad && request->type != IoRequest::kStore) {
    return;
  }
  request->z = execution.ReadRaw(3);
  request->width = Read32(execution, IO_INPUT_WIDTH);
  request->height = Read32(execution, IO_INPUT_HEIGHT);
  if (request->type != IoRequest::kLoad) return;
  request->skip_x = Read32(execution, IO_INPUT_SKIP_X);
  request->skip_y = Read32(execution, IO_INPUT_SKIP_Y);
  // The sign is turned because the request says where the corner lies as seen from lane 0. An
  // input of 2 gives -2: the corner belongs two lanes before lane 0, so without a flip lane 0 gets
  // column 2.
  request->shift_x = -Read32(execution, IO_INPUT_SHIFT_X);
  request->shift_y = -Read32(execution, IO_INPUT_SHIFT_Y);
  request->flags.flip_x =
      execution.instruction.HasModifier(INSTRUCTION_MODIFIER_flip_x);
  request->flags.flip_y =
      execution.instruction.HasModifier(INSTRUCTION_MODIFIER_flip_y);
}

// A load may bring only a part of a sheet. The inputs behind its rectangle are
// what the rest holds.
void KeepOldValues(const Execution& execution) {
  const Instruction& load = execution.instruction;
  // Not positive if the load has no such inputs, and then the loop does nothing.
  const int count = load.GetNumDataInputs() - IO_INPUT_EXTRA;
  for (int i = 0; i < count; ++i) {
    const Operand& old_sheet = *load.Input(IO_INPUT_EXTRA + i);
    const LaneExtent lanes = LanesOf(old_sheet, execution.processor());
    for (int32_t y = 0; y < lanes.height; ++y) {
      for (int32_t x = 0; x < lanes.width; ++x) {
        const ExecutionContext lane = execution.LaneAt(x, y);
        // Output 0 is the interlock, so the first old sheet belongs to output 1. All lanes are
        // copied here, whatever lane the context names.
        load.Output(1 + i)->Write(lane, old_sheet.Read(lane));
      }
    }
  }
}

IoFlags ReadChannelFlags(const Execution& execution, int first_input) {
  IoFlags flags;
  // The last one comes first.
  for (int i = 0; i < 3; ++i) {
    flags.flag[i] = execution.ReadRaw(first_input + 2 - i) != 0;
  }
  return flags;
}

// Takes six inputs in a row, three numbers and then three flags, and turns both groups around.
// With a first input of 1, as in ExecuteStartio, the numbers come from inputs 3, 2, 1 and the
// flags from 6, 5, 4, which leaves 7 for the interlock.
void StartChannel(const Execution& execution, int32_t channel,
                  int first_input) {
  const auto value = [&](int index) {
    return base::ExtendBits(execution.ReadRaw(first_input + index),
                            execution.width(), true);
  };
  execution.processor().StartIo(channel, {value(2), value(1), value(0)},
                                ReadChannelFlags(execution, first_input + 3));
}

}  // namespace

void ExecuteTransfer(const Execution& execution) {
  const Instruction& instruction = execution.instruction;
  IoModel* const model = execution.processor().io_model();
  // Must come before the returns below, so that the outputs also hold the old values when the load
  // is disabled or there is no model. After Handle() it would overwrite data that a model delivers
  // at once.
  if (instruction.Opcode() == OPCODE_ldsheet) KeepOldValues(execution);
  if (model == nullptr || execution.ReadRaw(IO_INPUT_ENABLE) == 0) return;

  const ProgramBuffer* const buffer = FindBuffer(execution);
  if (buffer == nullptr) return;

  IoRequest request;
  request.buffer = buffer;
  request.type = TypeOf(instruction.Opcode());
  request.processor = &execution.processor();
  if (instruction.GetNumDataOutputs() > 0) {
    request.interlock = instruction.Output(0);
  }
  request.is_physical = instruction.HasModifier(INSTRUCTION_MODIFIER_phys);
  // Replaces all flags, so it has to precede AddSheetPlace, which sets single ones.
  request.flags = ReadModifiers(instruction.modifiers());
  if (request.type == IoRequest::kLoad) {
    request.registers = OperandsFrom(instruction.Outputs(), 1);
  } else if (request.type == IoRequest::kStore) {
    request.registers = OperandsFrom(instruction.Inputs(), IO_INPUT_EXTRA);
  }
  const bool is_vector = instruction.Opcode() == OPCODE_ldvec ||
                         instruction.Opcode() == OPCODE_stvec;
  if (is_vector) {
    AddVectorPlace(execution, &request);
  } else {
    AddSheetPlace(execution, &request);
  }
  model->Handle(request);
}

// The interlock's number says which channel it is: each has 16 registers.
void ExecuteStartio(const Execution& execution) {
  constexpr int64_t kRegistersPerChannel = 16;
  constexpr int kInterlock = 7;
  if (execution.ReadRaw(0) == 0) return;
  // Register 32 is channel 32 / 16 = 2, and output 0 must then have index 2 as well. Register 33
  // is refused, as it is not the first of its channel.
  const int64_t index = execution.instruction.Input(kInterlock)->Index();
  const int64_t channel = index / kRegistersPerChannel;
  if (execution.Require(index % kRegistersPerChannel == 0 &&
                            execution.instruction.Output(0)->Index() == channel,
                        "The interlock is not that of a channel")) {
    StartChannel(execution, static_cast<int32_t>(channel), 1);
  }
}

// The channel is a number in input 1 here, so the six inputs of StartChannel begin at 2. Output 0
// receives that number once the transfer was started, and keeps its value if input 0 is 0.
void ExecuteStartioi(const Execution& execution) {
  if (execution.ReadRaw(0) == 0) return;
  StartChannel(execution, Read32(execution, 1), 2);
  execution.WriteRaw(0, execution.ReadRaw(1));
}

}  // namespace korvane
