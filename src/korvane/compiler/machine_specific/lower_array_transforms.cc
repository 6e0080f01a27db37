/*
 * Replaces compact, expand, broadcast and butterfly by chains of neighbour reads. Translate picks
 * a method by opcode; the method reads its constants and calls Move for each step, and what one
 * Move returns goes into the next. The order of steps carries the result: compact works from the
 * lowest bit up, expand from the highest down, and then fills its tiles through Spread, which
 * broadcast uses as well. The steps stand in front of the instruction, whose output the last
 * operand replaces.
 */
#include "korvane/compiler/machine_specific/lower_array_transforms.h"

#include <algorithm>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/machine_specific/util/machine_specific_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

// Whether only a compact reads the broadcast, and undoes it.
bool IsUndone(const Instruction& broadcast, int32_t x, int32_t y) {
  const Operand* const output = broadcast.Output(0);
  // A second reader would need the spread values.
  if (output->consumers().size() != 1) return false;
  const Instruction* const reader =
      SkipMovesForward(output->consumers().front());
  return reader->Opcode() == OPCODE_compact && reader->IsConstantInt(1, x) &&
         reader->IsConstantInt(2, y);
}

}  // namespace

void LowerArrayTransforms::Translate() {
  VisitInstructions([this](Instruction* i) {
    Operand* result = nullptr;
    switch (i->Opcode()) {
      case OPCODE_compact:
        result = Compact(i);
        break;
      case OPCODE_expand:
        result = Expand(i);
        break;
      case OPCODE_broadcast:
        result = Broadcast(i);
        break;
      case OPCODE_butterfly:
        result = Butterfly(i);
        break;
      default:
        return;
    }
    // An expand by 1 and 1, or a broadcast that needs no steps, gives back the input itself; a
    // copy then takes the place of the output.
    ReplaceByResult(i,
                    result == i->Input(0) ? CopyToRegister(i, result) : result);
  });
}

LowerArrayTransforms::Factors LowerArrayTransforms::ReadFactors(
    const Instruction& instruction, int first_input) const {
  const auto read = [&](int32_t axis) {
    const int64_t factor = instruction.ReadConstantInput(first_input + axis);
    // Expand uses bit * factor as a mask, which has to be a single bit, and Spread reaches the
    // factor by doubling. Compact only derives distances and a number of tiles from it, so that 3
    // or 5 will do.
    CHECK(factor > 0 && (instruction.Opcode() == OPCODE_compact ||
                         base::is_power_of_two(factor)))
        << (axis == 0 ? "Invalid X " : "Invalid Y ") << instruction;
    // A factor beyond the array means the whole of it: 32 on 16 lanes becomes 16, which leaves one
    // tile.
    return static_cast<int32_t>(std::min<int64_t>(factor, Lanes(axis)));
  };
  return {read(0), read(1)};
}

int32_t LowerArrayTransforms::CountTiles(const Operand& value, int32_t axis,
                                         int32_t factor) const {
  // A value with a halo counts as twice the lanes. A tile that isn't whole is dropped: 16 lanes by
  // 3 make 5.
  return (value.HasHalo() ? 2 : 1) * Lanes(axis) / factor;
}

Operand* LowerArrayTransforms::Compact(Instruction* compact) const {
  const Factors factors = ReadFactors(*compact, 1);
  Operand* value = compact->Input(0);
  for (const auto& [axis, factor] :
       {std::pair(0, factors.x), std::pair(1, factors.y)}) {
    // Lane n must get what lane n * factor had. By 3, lane 3 reads lane 7 in the step for bit 2,
    // and lane 7 had read lane 9 in the step for bit 1. Each distance is a multiple of its bit, so
    // the lane that is read has the same lower bits, and the earlier steps have already served it.
    for (int32_t bit = 1; bit < CountTiles(*value, axis, factor); bit *= 2) {
      value = Move(compact, value, {axis, bit * (factor - 1), bit});
    }
  }
  return value;
}

Operand* LowerArrayTransforms::Expand(Instruction* expand) const {
  const Factors factors = ReadFactors(*expand, 1);
  Operand* value = expand->Input(0);
  for (const auto& [axis, factor] :
       {std::pair(0, factors.x), std::pair(1, factors.y)}) {
    // All distances would be 0.
    if (factor == 1) continue;
    // From the last lanes to the first, which others may still need.
    for (int32_t bit = CountTiles(*value, axis, factor) / 2; bit > 0;
         bit /= 2) {
      // By 2 on 8 lanes, lane 6 reads lane 5 in the last step, which had read lane 3 in the step
      // before. Lanes that aren't the first of their tile hold leftovers until Spread overwrites
      // them.
      value = Move(expand, value, {axis, -bit * (factor - 1), bit * factor});
    }
    value = Spread(expand, value, axis, factor);
  }
  return value;
}

Operand* LowerArrayTransforms::Spread(Instruction* instruction, Operand* value,
                                      int32_t axis, int32_t factor) const {
  // After bit 1, lanes 0 and 1 of a tile agree; after bit 2, lanes 0 to 3 do.
  for (int32_t bit = 1; bit < factor; bit *= 2) {
    value = Move(instruction, value, {axis, -bit, bit});
  }
  return value;
}

Operand* LowerArrayTransforms::Broadcast(Instruction* broadcast) const {
  CHECK(broadcast->IsConstantInt(1, 0) && broadcast->IsConstantInt(2, 0))
      << *broadcast;
  Operand* const value = broadcast->Input(0);
  CHECK(value->IsScalar() || !broadcast->Output(0)->IsScalar())
      << "Broadcast from vector to scalar not implemented: " << *broadcast;
  const Factors factors = ReadFactors(*broadcast, 3);
  // A scalar has no lanes to spread. In front of a compact by the same factors the steps can go as
  // well, because it takes the first lane of each tile, which Spread leaves as it was. The compact
  // must not have been lowered yet to be found.
  if (value->IsScalar() || IsUndone(*broadcast, factors.x, factors.y)) {
    return value;
  }
  return Spread(broadcast, Spread(broadcast, value, 0, factors.x), 1,
                factors.y);
}

Operand* LowerArrayTransforms::Butterfly(Instruction* butterfly) const {
  const int32_t bit = 1 << butterfly->ReadConstantInput(1);
  const int32_t axis = butterfly->IsConstantInt(2, 0) ? 0 : 1;
  Operand* const value = butterfly->Input(0);
  // Lanes whose places differ in this one bit swap values: for bit 4, lanes 1 and 5. Here all
  // lanes read ahead, as the mask is 0, but the result counts only where the bit is clear, as the
  // fallback of the second move.
  Operand* const from_above = Move(butterfly, value, {axis, bit, 0});
  // Unless the last constant is 0, what goes to the upper lane of a pair is negated.
  Operand* const sent_up = butterfly->IsConstantInt(3, 0)
                               ? value
                               : Emitter(butterfly)(OPCODE_sub, {0, value});
  return Move(butterfly, sent_up, {axis, -bit, bit, from_above});
}

Operand* LowerArrayTransforms::Move(Instruction* instruction, Operand* value,
                                    const Step& step) const {
  const int32_t ring = RingLength(processor_, step.axis, value->HasHalo());
  NeighbourRead read;
  read.axis = step.axis;
  read.distance = ShorterWay(step.distance, ring);
  read.edge_mask = step.bit;
  read.source = value;
  // Without a mask no lane is left out, and there is nothing to fall back to.
  if (step.bit != 0) {
    read.fallback = step.fallback != nullptr ? step.fallback : value;
  }
  read.result = CreateOperandLike(value);
  for (Instruction* const next :
       CreateNeighborReads(processor_, instruction, read)) {
    program_->InsertInstruction(instruction, next);
  }
  return read.result;
}

}  // namespace korvane::translation
