/*
 * Brings a sheet to a requested offset by linking shifts before an instruction. ShiftTo lets
 * FindNearest pick a starting register from states_, then closes the distance in rows and after
 * that in columns. Shift appends each register it makes to states_, where later calls find the
 * intermediate ones too.
 */
#include "korvane/compiler/memory_translation/shifted_sheets.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

#include "base/check.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {
namespace {

// Older registers are likely to be spilled.
constexpr int kMaxCandidates = 16;
// Processors need that many steps along x for one along y.
constexpr int64_t kCostOfRows = 4;

}  // namespace

Operand* ShiftedSheets::ShiftTo(int64_t x, int64_t y, Instruction* before) {
  // A copy, since Shift appends to states_ and may move its elements.
  State state = FindNearest(x, y, before);
  while (state.y != y) {
    // Has to be positive, or the loop would not end. A distance of 5 with a limit of 2 takes steps
    // of 2, 2 and 1.
    const int64_t limit = limits_.y;
    state = Shift(state, 0, std::clamp(y - state.y, -limit, limit), before);
  }
  while (state.x != x) {
    const int64_t limit = limits_.x;
    state = Shift(state, std::clamp(x - state.x, -limit, limit), 0, before);
  }
  return state.sheet;
}

const ShiftedSheets::State& ShiftedSheets::FindNearest(
    int64_t x, int64_t y, const Instruction* before) const {
  const State* nearest = nullptr;
  int64_t least_cost = std::numeric_limits<int64_t>::max();
  int count = 0;
  for (auto state = states_.rbegin();
       state != states_.rend() && count < kMaxCandidates; ++state, ++count) {
    CHECK(state->sheet->producer() == nullptr ||
          IsSurroundingOrSameBlock(GetProducerBlock(state->sheet), before))
        << *state->sheet << " is not visible in " << *before;
    const int64_t cost =
        std::abs(state->x - x) + kCostOfRows * std::abs(state->y - y);
    // The search runs from the newest, so of equal costs the newest wins.
    if (cost < least_cost) {
      least_cost = cost;
      nearest = &*state;
    }
  }
  // Not null: the constructor puts in one state and none is removed.
  return *nearest;
}

ShiftedSheets::State ShiftedSheets::Shift(const State& from, int64_t dx,
                                          int64_t dy, Instruction* before) {
  const Instruction* const producer = from.sheet->producer();
  // The shift takes over the modifiers of what made the sheet, such as its signedness.
  const Emitter emit(before, producer == nullptr ? InstructionModifiers()
                                                 : producer->modifiers());
  const Instruction* const shift = emit.EmitInto(
      CreateOperandLike(from.sheet), OPCODE_shift, {from.sheet, dx, dy});
  states_.push_back({from.x + dx, from.y + dy, shift->Output(0)});
  return states_.back();
}

}  // namespace korvane::translation
