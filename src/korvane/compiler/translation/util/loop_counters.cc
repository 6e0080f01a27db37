#include "korvane/compiler/translation/util/loop_counters.h"

#include <algorithm>
#include <cstdint>
#include <vector>

#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/bounds.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

constexpr int32_t kCounterWidth = 16;

bool Fits(const Bounds& numbers, bool is_signed) {
  return numbers.IsWithin(Bounds::ForBitWidth(kCounterWidth, is_signed));
}

// Loops of 16 bits are taken at their word: few numbers are as large as they
// might be. This is how large they are at least.
Bounds TakeLeast(const Bounds& numbers) {
  return {std::max<double>(numbers.min, INT16_MIN), std::max(numbers.min, 0.0)};
}

// What a boundary of the loop reads, but for the counter itself. Without a
// sign, a register still holds a number below 0 if its writer had one.
Bounds GetInput(const Instruction& loop, const Instruction& boundary,
                int input) {
  const bool is_signed = loop.is_signed() && input != kLoopStep;
  const Bounds range = Bounds::ForBitWidth(loop.width(), is_signed);
  Bounds result(0);
  for (const Operand* origin : GetOrigins(boundary.Input(input))) {
    if (origin == loop.Output(kLoopCounter)) continue;
    Bounds numbers =
        HasSignOfReader(origin) ? range : InferBoundsOf(loop.program(), origin);
    if (numbers == Bounds() || (is_signed && !numbers.IsWithin(range))) {
      numbers = range;
    }
    result = result.Union(loop.width() > kCounterWidth ? numbers
                                                       : TakeLeast(numbers));
  }
  return result;
}

// All that the loop compares: where it begins and ends, what the block writes,
// and a step beyond.
Bounds GetNumbers(const Instruction& loop) {
  const Instruction& end = *GetBlockHandleTarget(&loop);
  const Bounds start = GetInput(loop, loop, kLoopCounter);
  const Bounds limit =
      GetInput(loop, loop, kLoopLimit).Union(GetInput(loop, end, kLoopLimit));
  // Loops count up, also where nothing else is known of the step.
  const Bounds step = GetInput(loop, end, kLoopStep).Max(Bounds(1));
  return start.Union(limit)
      .Union(start + step)
      .Union(Bounds(limit.max + step.max - 1))
      .Union(GetInput(loop, end, kLoopCounter) + step);
}

// With a sign, 65530 is -6.
void AddSign(Instruction* loop) {
  for (Instruction* boundary : {loop, GetBlockHandleTarget(loop)}) {
    boundary->AddModifier(INSTRUCTION_MODIFIER_s);
    for (const int i : {kLoopCounter, kLoopLimit}) {
      if (!boundary->HasConstantInput(i)) continue;
      SetInput(boundary, i,
               CreateNumber(base::ExtendBits(boundary->ReadConstantInput(i),
                                             loop->width(),
                                             /*is_signed=*/true)));
    }
  }
}

// With 32 bits, as the loop reads it. Where that has 16 and no sign, registers
// keep their writer's.
Operand* ReadNumber(const InstructionModifiers& loop, Instruction* boundary,
                    int input) {
  Operand* const number = boundary->Input(input);
  const bool has_any_sign = loop.width() <= kCounterWidth &&
                            !loop.is_signed() && !HasSignOfReader(number);
  return Emitter(boundary,
                 has_any_sign ? InstructionModifiers::Signed32() : loop)
      .Into(OPERAND_REGISTER_ScalarTemp, OPCODE_mov, {number});
}

// Computes the numbers beside the counter, which only tells in each round
// whether it is the last one: from 0 to below 2, the loop goes on after 0, and
// ends after 1.
void CountBeside(Instruction* loop) {
  Instruction* const end = GetBlockHandleTarget(loop);
  const InstructionModifiers old = loop->modifiers();
  const InstructionModifiers wide =
      old.width() > kCounterWidth ? old : InstructionModifiers::Signed32();
  Operand* const start = ReadNumber(old, loop, kLoopCounter);
  const LoopCarriedValue number = AddLoopCarriedValue(loop, start);
  Emitter(end, wide).EmitInto(
      number.bottom, OPCODE_add,
      {ReadNumber(old, end, kLoopCounter), end->Input(kLoopStep)});
  ReplaceOperandIf(loop->Output(kLoopCounter), number.top,
                   [end](const Instruction* reader) { return reader != end; });
  ReplaceAllUses(end->Output(kLoopCounter), end->Outputs().back());

  std::vector<Operand*> old_registers;
  for (const int i : {kLoopCounter, kLoopLimit, kLoopStep}) {
    if (loop->Input(i)->IsRegister()) old_registers.push_back(loop->Input(i));
  }
  const auto count = [&](Instruction* boundary, Operand* next, int over) {
    const Emitter emit(boundary, wide);
    Operand* const limit = ReadNumber(old, boundary, kLoopLimit);
    SetInput(boundary, kLoopCounter,
             emit(OPCODE_sel, {emit(OPCODE_slt, {next, limit}), 0, over}));
    SetInput(boundary, kLoopLimit, CreateNumber(2));
    SetInput(boundary, kLoopStep, CreateNumber(1));
    boundary->set_modifiers(InstructionModifiers::Unsigned16());
  };
  count(loop, start, 2);
  count(end, number.bottom, 1);
  // The block may also compute with its old limit.
  for (Operand* value : old_registers) ImportForAllConsumers(value);
}

}  // namespace

void FitLoopCounters(Program* program) {
  const std::vector<Instruction*> instructions(program->instructions().begin(),
                                               program->instructions().end());
  for (Instruction* loop : instructions) {
    if (loop->Opcode() != OPCODE_loop) continue;
    if (loop->is_signed()) AddSign(loop);
    const Bounds numbers = GetNumbers(*loop);
    const bool fits = Fits(numbers, numbers.min < 0 || loop->is_signed());
    if (numbers.min < 0 && (fits || loop->width() > kCounterWidth)) {
      AddSign(loop);
    }
    if (!fits) CountBeside(loop);
  }
}

}  // namespace korvane::translation
