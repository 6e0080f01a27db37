/*
 * Shortens shifts by constant distances in two steps. For a shift that reads a loaded sheet, the
 * distance common to the sheet's readers moves into the load, and then the shifts that still read
 * the sheet are chained, each starting from the one before where that is possible. For a spilled
 * source, the shifts of the value behind the spill are chained instead. Distances are compared
 * after wrapping them into the ring of lanes, so a shift to the left counts as a long one to the
 * right.
 */
#include "korvane/compiler/translation/shift_optimization.h"

#include <algorithm>
#include <cstdint>
#include <vector>

#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/program_util.h"

namespace korvane::translation {
namespace {

using common::hardware::StencilProcessorDescription;

// Input 0 of a shift is its source; these two hold how far it goes.
constexpr int kX = 1;
constexpr int kY = 2;

// In lanes.
struct Distance {
  int64_t x;
  int64_t y;
};

// DistanceOf reads both distances as numbers, so a shift has to pass this test first.
bool IsConstantShift(const Instruction& instruction) {
  return instruction.Opcode() == OPCODE_shift &&
         instruction.HasConstantInput(kX) && instruction.HasConstantInput(kY);
}

// Lanes form a ring.
Distance Wrap(const StencilProcessorDescription& processor,
              const Instruction& shift, const Distance& distance) {
  // The ring is longer by the halo if the source has one. In a ring of 20 lanes, -1 becomes 19.
  const bool has_halo = shift.Input(0)->HasHalo();
  const auto wrap = [has_halo](int64_t value, int32_t lanes, int32_t halo) {
    return base::remainder_round_minus_inf(value,
                                           lanes + (has_halo ? halo : 0));
  };
  return {wrap(distance.x, processor.simd_width, processor.halo_width),
          wrap(distance.y, processor.simd_height, processor.halo_height)};
}

Distance DistanceOf(const StencilProcessorDescription& processor,
                    const Instruction& shift) {
  return Wrap(processor, shift,
              {shift.ReadConstantInput(kX), shift.ReadConstantInput(kY)});
}

void SetNumber(Instruction* instruction, int input, int64_t value) {
  SetInput(instruction, input, CreateNumber(value));
}

// For a source that is on its way already.
void Shorten(const StencilProcessorDescription& processor, Instruction* shift,
             const Distance& done) {
  // The ring depends on the shift's present source, so this has to run before the source is
  // replaced. With 20 lanes, a whole of (19, 19) of which (19, 0) is done leaves (0, 19).
  const Distance whole = DistanceOf(processor, *shift);
  const Distance rest =
      Wrap(processor, *shift, {whole.x - done.x, whole.y - done.y});
  SetNumber(shift, kX, rest.x);
  SetNumber(shift, kY, rest.y);
}

bool IsUnshifted(const Instruction& load) {
  return load.Opcode() == OPCODE_ldsheet &&
         load.IsConstantInt(IO_INPUT_SHIFT_X, 0) &&
         load.IsConstantInt(IO_INPUT_SHIFT_Y, 0);
}

// Where a value was before it was spilled.
const Operand* FindSpilledValue(const Operand* source) {
  // The caller makes sure that there is a producer and that it has inputs. A spill register leads
  // to what its producer read, an mmov from a spill register to that register.
  const Instruction* const producer = source->producer();
  const Operand* const origin = producer->Input(0);
  const bool is_spilled = source->RegisterType() == OPERAND_REGISTER_Spill ||
                          (producer->Opcode() == OPCODE_mmov &&
                           origin->RegisterType() == OPERAND_REGISTER_Spill);
  return is_spilled ? origin : nullptr;
}

}  // namespace

void ChainShifts(const StencilProcessorDescription& processor,
                 const Operand* value) {
  if (value->consumers().size() < 2) return;
  std::vector<Instruction*> shifts;
  // Collected first, because giving a shift another source changes the consumers of the value.
  for (Instruction* consumer : value->consumers()) {
    if (IsConstantShift(*consumer)) shifts.push_back(consumer);
  }
  if (shifts.empty()) return;
  // The sort relies on sequence numbers, which are brought up to date here. It puts a shift behind
  // those whose results it may read.
  shifts.front()->program()->RenumberInstructions();
  std::stable_sort(shifts.begin(), shifts.end(),
                   [](const Instruction* a, const Instruction* b) {
                     return a->sequence_number() < b->sequence_number();
                   });

  const Instruction* previous = nullptr;
  Distance done = {};
  for (Instruction* shift : shifts) {
    // Read before the shift is shortened, as the next one needs the full distance from the value.
    const Distance distance = DistanceOf(processor, *shift);
    // An earlier result can be read in the same block only.
    if (previous != nullptr && previous->block_head() == shift->block_head() &&
        previous->Output(0)->HasHalo() &&
        (distance.x == done.x || distance.y == done.y)) {
      // What is left runs along one axis at most. After a shift by 2, one by 1 gets 19 in a ring
      // of 20, which is one lane back.
      Shorten(processor, shift, done);
      SetInput(shift, 0, previous->Output(0));
    }
    previous = shift;
    done = distance;
  }
}

void ShiftOptimization::Translate() {
  for (Instruction* shift : program_->instructions()) {
    if (shift->Opcode() != OPCODE_shift) continue;
    const Operand* const source = shift->Input(0);
    const Instruction* const producer = source->producer();
    if (producer == nullptr || producer->Inputs().empty()) continue;
    if (producer->Opcode() == OPCODE_stall) {
      // Folding comes first: once chained, later shifts no longer read the sheet, and their
      // distances would be missing from the common one.
      FoldIntoLoad(*producer);
      ChainShifts(processor_, source);
    } else if (const Operand* const spilled = FindSpilledValue(source)) {
      ChainShifts(processor_, spilled);
    }
  }
}

void ShiftOptimization::FoldIntoLoad(const Instruction& stall) const {
  Instruction* const load = ProducerOfFirstInput(&stall);
  // The common distance replaces the load's shift instead of adding to it, so that shift must
  // still be zero.
  if (load == nullptr || !IsUnshifted(*load) ||
      RepeatsWholeImage(*program_, GetIoBufferConfiguration(load))) {
    return;
  }
  std::vector<Instruction*> shifts;
  Distance common = {INT32_MAX, INT32_MAX};
  for (const Operand* output : stall.Outputs()) {
    if (!output->IsData()) continue;
    for (Instruction* consumer : output->consumers()) {
      // A single other reader needs the sheet where it is. Nothing has been changed yet, so giving
      // up here leaves the program as it was.
      if (!IsConstantShift(*consumer) || !consumer->Output(0)->HasHalo()) {
        return;
      }
      const Distance distance = DistanceOf(processor_, *consumer);
      // The minimum is taken for each axis by itself: (1, 0), (2, 0) and (3, 1) have (1, 0) in
      // common.
      common = {std::min(common.x, distance.x), std::min(common.y, distance.y)};
      shifts.push_back(consumer);
    }
  }
  // Without shifts, the common distance is still INT32_MAX and must not get into the load.
  if (shifts.empty() || (common.x == 0 && common.y == 0)) return;
  SetNumber(load, IO_INPUT_SHIFT_X, common.x);
  SetNumber(load, IO_INPUT_SHIFT_Y, common.y);
  for (Instruction* shift : shifts) Shorten(processor_, shift, common);
}

}  // namespace korvane::translation
