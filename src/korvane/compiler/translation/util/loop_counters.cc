#include "korvane/compiler/translation/util/loop_counters.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/bounds.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/value_inference.h"

namespace korvane::translation {
namespace {

constexpr int32_t kCounterWidth = 16;

bool Fits(const Bounds& numbers, bool is_signed) {
  return numbers.IsWithin(Bounds::ForBitWidth(kCounterWidth, is_signed));
}

// All numbers that the counter has, with the one behind the last round. A limit
// that is not known counts as one that fits.
Bounds GetNumbers(Program* program, const Instruction& loop) {
  const Bounds start = InferBoundsOf(program, loop.Input(kLoopCounter));
  const Bounds limit = InferBoundsOf(program, loop.Input(kLoopLimit));
  const Bounds step = InferBoundsOf(program, loop.Input(kLoopStep));
  if (limit.Range() != 0) return start;
  if (start.Range() != 0 || step.Range() != 0) {
    return start.Union(limit + step - Bounds(1));
  }
  const double rounds = std::ceil((limit.min - start.min) / step.min);
  return start.Union(start + step * Bounds(std::max(rounds, 0.0)));
}

Operand* ComputeRounds(Instruction* loop) {
  const Emitter s32(loop, InstructionModifiers::Signed32());
  Operand* const step = loop->Input(kLoopStep);
  Operand* const length = s32(
      OPCODE_max,
      {s32(OPCODE_sub, {loop->Input(kLoopLimit), loop->Input(kLoopCounter)}),
       0});
  if (loop->IsConstantInt(kLoopStep, 1)) return length;
  return s32(OPCODE_div,
             {s32(OPCODE_add, {length, s32(OPCODE_sub, {step, 1})}), step});
}

void CountRounds(Instruction* loop) {
  Instruction* const end = GetBlockHandleTarget(loop);
  Operand* const rounds = ComputeRounds(loop);
  const LoopCarriedValue number = AddLoopCarriedValue(
      loop, Emitter(loop).Into(OPERAND_REGISTER_ScalarTemp, OPCODE_mov,
                               {loop->Input(kLoopCounter)}));
  Emitter(end, loop->modifiers())
      .EmitInto(number.bottom, OPCODE_add,
                {number.top, loop->Input(kLoopStep)});
  ReplaceOperandIf(loop->Output(kLoopCounter), number.top,
                   [end](const Instruction* reader) { return reader != end; });
  ReplaceAllUses(end->Output(kLoopCounter), end->Outputs().back());

  SetInput(loop, kLoopCounter, CreateNumber(0));
  for (Instruction* boundary : {loop, end}) {
    SetInput(boundary, kLoopLimit, rounds);
    SetInput(boundary, kLoopStep, CreateNumber(1));
    boundary->set_modifiers(InstructionModifiers::Unsigned16());
  }
}

// Scalar sums and products whose bits are the same with and without a sign.
bool IsPlainMath(const Instruction& i) {
  return (i.Opcode() == OPCODE_add || i.Opcode() == OPCODE_sub ||
          i.Opcode() == OPCODE_mul) &&
         i.width() == kCounterWidth && i.GetNumDataInputs() == 2 &&
         i.Outputs().size() == 1 && i.Output(0)->IsScalar() &&
         !i.HasModifier(INSTRUCTION_MODIFIER_sat) &&
         i.modifiers().fraction_bits() == 0;
}

// Whether a value only says how far from a position pixels are read.
bool IsOffset(const Operand* value) {
  const auto& readers = value->consumers();
  return !readers.empty() &&
         std::all_of(readers.begin(), readers.end(), [&](const auto* reader) {
           if (IsPlainMath(*reader)) return IsOffset(reader->Output(0));
           if (!IsHighLevelLineBufferAccess(reader)) return false;
           const std::vector<Operand*>& inputs = reader->Inputs();
           for (int i = 0; i < static_cast<int>(inputs.size()); ++i) {
             if (inputs[i] == value && i != GRID_INPUT_X + GRID_OFFSET &&
                 i != GRID_INPUT_Y + GRID_OFFSET) {
               return false;
             }
           }
           return true;
         });
}

// People leave out the sign there, too.
void FitOffsets(Program* program) {
  for (Instruction* i : program->instructions()) {
    if (!IsPlainMath(*i) || i->is_signed() || !IsOffset(i->Output(0))) continue;
    const Bounds a = InferBoundsOf(program, i->Input(0));
    const Bounds b = InferBoundsOf(program, i->Input(1));
    const Bounds result = i->Opcode() == OPCODE_add   ? a + b
                          : i->Opcode() == OPCODE_sub ? a - b
                                                      : a * b;
    if (!Fits(result, /*is_signed=*/false) && Fits(result, /*is_signed=*/true))
      i->AddModifier(INSTRUCTION_MODIFIER_s);
  }
}

}  // namespace

void FitLoopCounters(Program* program) {
  const std::vector<Instruction*> instructions(program->instructions().begin(),
                                               program->instructions().end());
  for (Instruction* loop : instructions) {
    if (loop->Opcode() != OPCODE_loop) continue;
    const Bounds numbers = GetNumbers(program, *loop);
    if (Fits(numbers, /*is_signed=*/false)) continue;
    const bool is_known = !std::isinf(numbers.Range());
    if (Fits(numbers, /*is_signed=*/true) ||
        (!is_known && loop->width() <= kCounterWidth)) {
      loop->AddModifier(INSTRUCTION_MODIFIER_s);
      GetBlockHandleTarget(loop)->AddModifier(INSTRUCTION_MODIFIER_s);
    } else {
      CountRounds(loop);
    }
  }
  FitOffsets(program);
}

}  // namespace korvane::translation
