/*
 * Turns each shift into reads from neighbouring lanes, first along x, then along y, with the
 * result of one axis as the source of the next. Constant distances become a fixed chain of reads,
 * while distances in a register are cut into steps by emitted arithmetic. Both count on the lanes
 * forming a ring, so that a long way round can be swapped for a short one.
 */
#include "korvane/compiler/machine_specific/lower_shift.h"

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/machine_specific/util/machine_specific_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {
namespace {

// What lies on the way keeps the halo, which the next lanes read.
RegisterType TypeBetween(const Operand* value) {
  return value->HasHalo() ? OPERAND_REGISTER_Shift : OPERAND_REGISTER_Temp;
}

}  // namespace

void LowerShift::Translate() {
  VisitInstructions([this](Instruction* instruction) {
    if (instruction->Opcode() == OPCODE_shift) Lower(instruction);
  });
}

void LowerShift::Lower(Instruction* shift) const {
  Operand* value = shift->Input(0);
  for (int32_t axis = 0; axis < 2; ++axis) {
    if (!shift->IsConstantInt(1 + axis, 0)) {
      value = MoveAlong(axis, value, shift);
    }
  }
  // With both distances constant zero nothing was emitted, and value is still the shift's own
  // input. The move gives the shift a result of its own.
  if (value == shift->Input(0)) {
    value = Emitter(shift).Into(TypeBetween(value), OPCODE_mmov, {value});
  }
  ReplaceByResult(shift, value);
}

Operand* LowerShift::MoveAlong(int32_t axis, Operand* value,
                               Instruction* shift) const {
  const int32_t ring = RingLength(processor_, axis, value->HasHalo());
  Operand* const distance = shift->Input(1 + axis);
  if (!shift->HasConstantInput(1 + axis)) {
    return MoveBy(distance, axis, ring, value, shift);
  }
  NeighbourRead read;
  read.axis = axis;
  read.distance = ShorterWay(
      static_cast<int32_t>(shift->ReadConstantInput(1 + axis)), ring);
  read.source = value;
  read.result = CreateOperand(TypeBetween(value));
  // Each step goes right before the shift, so the steps run in the order of the list, and the last
  // one is followed by whatever the next axis emits.
  for (Instruction* const step : CreateNeighborReads(processor_, shift, read)) {
    program_->InsertInstruction(shift, step);
  }
  return read.result;
}

Operand* LowerShift::MoveBy(Operand* distance, int32_t axis, int32_t ring,
                            Operand* value, Instruction* shift) const {
  // The shift pair below keeps the low bits of the distance, which equals a remainder only for a
  // power of two.
  CHECK(base::is_power_of_two(ring)) << ring << " lanes for " << *shift;
  const int32_t farthest =
      axis == 0 ? processor_.max_shift_x : processor_.max_shift_y;
  const Emitter s16(shift, InstructionModifiers::Signed16());
  const Emitter emit(shift);
  const auto read = [&](Operand* step) {
    return emit.Into(TypeBetween(value), axis == 0 ? OPCODE_rdnx : OPCODE_rdny,
                     {value, step});
  };
  // The low bits with a sign are the shorter way.
  const int32_t unused_bits = 16 - base::Log2Floor(ring);
  // For a ring of 16, unused_bits is 12: a distance of 13 loses its upper bits and comes back with
  // a sign as -3.
  Operand* rest =
      s16(OPCODE_shr, {s16(OPCODE_shl, {distance, unused_bits}), unused_bits});
  // The number of reads is fixed, since the distance is unknown here. With farthest 4 and a ring
  // of 16 there is one clamped step and the final read: -8 splits into -4 and -4, while -3 becomes
  // -3 and 0. What remains for the final read is never beyond farthest.
  for (int32_t reach = farthest; reach < ring / 2; reach += farthest) {
    Operand* const step =
        s16(OPCODE_min, {s16(OPCODE_max, {rest, -farthest}), farthest});
    value = read(step);
    rest = s16(OPCODE_sub, {rest, step});
  }
  return read(rest);
}

}  // namespace korvane::translation
