/*
 * Lets inputs that read close to each other share one input and get their own values from it by
 * shifts. FindGroups sorts the inputs that CanShare accepts by a common place and notes how many
 * lanes each is away from it. For a group of two or more, Translate reads once before the first of
 * them, and ReplaceInput shifts that value for each member.
 */
#include "korvane/compiler/translation/shift_insertion.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <utility>
#include <vector>

#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/instruction_scheduler.h"
#include "korvane/compiler/translation/sheet_repository.h"
#include "korvane/compiler/translation/util/address_forms.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

using common::hardware::StencilProcessorDescription;

// An input, and how many lanes away it reads from the first of its group.
struct Neighbour {
  Instruction* input;
  int64_t x;
  int64_t y;
};

// Inputs of one type that read around this place.
using GroupKey = std::pair<SheetKey, uint32_t>;
using Groups = std::map<GroupKey, std::vector<Neighbour>>;

bool IsAtPositionOfLane(const Instruction& input, int coordinate) {
  const Operand* const position = input.Input(coordinate);
  return position->IsPosition() && !position->IsScalar() &&
         position->Index() == (coordinate == GRID_INPUT_X ? 0 : 1) &&
         input.HasConstantInput(coordinate + GRID_SCALE);
}

bool IsSameForAllLanes(const Operand* base) {
  return base == nullptr || base->IsScalar();
}

bool CanShare(const Instruction& input) {
  // At least one of the two offsets has to be computed: an input with constants for both is left
  // alone.
  if (input.Opcode() != OPCODE_input ||
      GetIoBufferRecord(&input).IsFractional() ||
      !IsAtPositionOfLane(input, GRID_INPUT_X) ||
      !IsAtPositionOfLane(input, GRID_INPUT_Y) ||
      (input.HasConstantInput(GRID_INPUT_X + GRID_OFFSET) &&
       input.HasConstantInput(GRID_INPUT_Y + GRID_OFFSET))) {
    return false;
  }
  const SheetKey key = SheetKeyOfInput(&input);
  // A shift moves all lanes by the same distance, so lanes with offsets of their own can't share.
  // Operands beyond the data ones would be lost with the removed input, so there must be none.
  return IsSameForAllLanes(key.x.base) && IsSameForAllLanes(key.y.base) &&
         IsSameForAllLanes(key.index.base) &&
         input.GetNumDataInputs() == static_cast<int>(input.Inputs().size()) &&
         input.GetNumDataOutputs() == static_cast<int>(input.Outputs().size());
}

// Moves the offset back to where its group begins. Returns by how many lanes.
int64_t TakeDistance(const BufferAxis& axis, int32_t halo, int64_t* offset) {
  // With a halo of 2 and a scale of 1, offset 3 is split into 2 and a distance of 1, and -1 into
  // -2 and 1. With a scale of 2, offsets 5 and 7 both end at 5, but 6 ends at 4 and lands in
  // another group. Distances stay below the halo's size.
  const int64_t lane = base::FloorOfRatio(*offset, axis.scale);
  const int64_t distance = base::remainder_round_minus_inf(lane, halo);
  *offset -= distance * axis.scale;
  return distance;
}

Groups FindGroups(const Program& program,
                  const StencilProcessorDescription& processor) {
  Groups groups;
  for (Instruction* input : program.instructions()) {
    if (!CanShare(*input)) continue;
    const ProgramBuffer& buffer = GetIoBufferRecord(input);
    SheetKey key = SheetKeyOfInput(input);
    const int64_t x =
        TakeDistance(buffer.x, processor.halo_width, &key.x.offset);
    const int64_t y =
        TakeDistance(buffer.y, processor.halo_height, &key.y.offset);
    // Program order is kept within a group, so its front is the earliest input.
    groups[{key, input->modifiers().mask()}].push_back({input, x, y});
  }
  return groups;
}

// Where a loop chooses the place, what lies before all of the group may lie
// before all that the program reads.
void BeginWithFirst(const BufferAxis& axis, int64_t Neighbour::*distance,
                    OffsetOperand* place, std::vector<Neighbour>* neighbours) {
  if (place->base == nullptr) return;
  // Distances 1 and 3 become 0 and 2 while the place moves on by one lane, so each input still
  // reads the same element.
  int64_t least = neighbours->front().*distance;
  for (const Neighbour& neighbour : *neighbours) {
    least = std::min(least, neighbour.*distance);
  }
  place->offset += least * axis.scale;
  for (Neighbour& neighbour : *neighbours) neighbour.*distance -= least;
}

// The input for a whole group, before the first of them.
Operand* ReadForGroup(const SheetKey& key, Instruction* first) {
  const ProgramBuffer& buffer = GetIoBufferRecord(first);
  OffsetOperand x = key.x, y = key.y;
  // Keys count from the first element used, inputs from the position: with a min_offset of -1, a
  // key's 1 is an input's 0.
  x.offset += buffer.x.min_offset;
  y.offset += buffer.y.min_offset;
  const InstructionModifiers address = InstructionModifiers::Signed16();
  Operand* const x_offset = MaterializeOffsetOperand(x, address, first);
  Operand* const y_offset = MaterializeOffsetOperand(y, address, first);

  // The buffer and the index are part of the group's key, so the first input's other operands
  // serve for all.
  std::vector<Operand*> inputs = first->Inputs();
  inputs[GRID_INPUT_X + GRID_OFFSET] = x_offset;
  inputs[GRID_INPUT_Y + GRID_OFFSET] = y_offset;
  return Emitter(first).Into(OPERAND_REGISTER_Shift, OPCODE_input, inputs);
}

Operand* Shift(Instruction* before, Operand* value, int64_t x, int64_t y) {
  if (x == 0 && y == 0) return value;
  return Emitter(before).Into(OPERAND_REGISTER_Shift, OPCODE_shift,
                              {value, x, y});
}

void ReplaceInput(const Neighbour& neighbour, Operand* value) {
  Instruction* const input = neighbour.input;
  // A distance of (1, 1) takes two shifts, one along each axis; a zero adds none.
  value = Shift(input, value, 0, neighbour.y);
  value = Shift(input, value, neighbour.x, 0);
  // Blocks want a register of the type that they know.
  if (HasLiveStartImport(input->Output(0)) ||
      HasLiveEndImport(input->Output(0))) {
    value = EmitMove(input, value, CreateOperandLike(input->Output(0)));
  }
  ReplaceAllUses(input->Output(0), value);
  RemoveInstruction(input);
}

}  // namespace

void ShiftInsertion::Translate() {
  Groups groups = FindGroups(*program_, processor_);
  for (auto& [key, neighbours] : groups) {
    if (neighbours.size() < 2) continue;
    SheetKey first = key.first;
    const ProgramBuffer& buffer = GetIoBufferRecord(neighbours.front().input);
    BeginWithFirst(buffer.x, &Neighbour::x, &first.x, &neighbours);
    BeginWithFirst(buffer.y, &Neighbour::y, &first.y, &neighbours);
    // The first input gives the place and the operands, so this has to come before it is removed.
    Operand* const value = ReadForGroup(first, neighbours.front().input);
    for (const Neighbour& neighbour : neighbours) {
      ReplaceInput(neighbour, value);
    }
  }
  // One input that could have shared is enough for this, even if no group had two.
  if (!groups.empty()) ScheduleInstructions(processor_, {}, program_);
}

}  // namespace korvane::translation
