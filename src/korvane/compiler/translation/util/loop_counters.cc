#include "korvane/compiler/translation/util/loop_counters.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

#include "base/check.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/bounds.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/value_inference.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

constexpr int32_t kCounterWidth = 16;

bool Fits(const Bounds& numbers, bool is_signed) {
  return numbers.IsWithin(Bounds::ForBitWidth(kCounterWidth, is_signed));
}

bool IsParameter(const Operand& operand) {
  return operand.IsSymbol() && !operand.IsConstant();
}

// To the loop, a parameter may have all numbers of its width and sign.
Bounds GetInput(Program* program, const Instruction& loop, int input) {
  return IsParameter(*loop.Input(input))
             ? Bounds::ForBitWidth(loop.width(), loop.is_signed())
             : InferBoundsOf(program, loop.Input(input));
}

// The numbers that the counter has or is compared with, the one after the last
// round included. With 16 bits, a limit that is only known at run time is taken
// to fit unless it may be below 0, and so is a parameter as the step. Loops
// with 32 bits count any limit, and also what the block writes to the counter.
Bounds GetNumbers(Program* program, const Instruction& loop) {
  Bounds start = GetInput(program, loop, kLoopCounter);
  const Bounds limit = GetInput(program, loop, kLoopLimit);
  const bool has_any_step =
      loop.width() <= kCounterWidth && IsParameter(*loop.Input(kLoopStep));
  const Bounds step =
      has_any_step ? Bounds(1) : GetInput(program, loop, kLoopStep);
  if (loop.width() > kCounterWidth && ChangesItsRounds(&loop)) {
    const Operand* const written =
        GetBlockHandleTarget(&loop)->Input(kLoopCounter);
    start = start.Union(InferBoundsOf(program, written) + step);
  }
  if (limit.Range() != 0 && loop.width() <= kCounterWidth) {
    return limit.min < 0 ? start.Union(limit) : start;
  }
  if (start.Range() != 0 || limit.Range() != 0 || step.Range() != 0) {
    return start.Union(limit).Union(limit + step - Bounds(1));
  }
  const double rounds = std::ceil((limit.min - start.min) / step.min);
  return start.Union(limit).Union(start + step * Bounds(std::max(rounds, 0.0)));
}

// Whether the block does so, to end the loop.
bool SetsLimitBelow0(Program* program, const Instruction& loop) {
  const Operand* const next = GetBlockHandleTarget(&loop)->Input(kLoopLimit);
  if (next == loop.Input(kLoopLimit)) return false;
  const std::vector<const Operand*> limits = GetOrigins(next);
  return std::any_of(limits.begin(), limits.end(), [=](const Operand* limit) {
    const double least = InferBoundsOf(program, limit).min;
    return std::isfinite(least) && least < 0;
  });
}

// For sums of 32 bits. There, what the loop reads with fewer bits or another
// sign, such as a parameter, might be another number.
Operand* ReadInput(const Instruction& loop, Instruction* boundary, int input) {
  Operand* const number = boundary->Input(input);
  const Bounds range = Bounds::ForBitWidth(loop.width(), loop.is_signed());
  return IsParameter(*number) ||
                 (number->IsRegister() &&
                  !InferBoundsOf(loop.program(), number).IsWithin(range))
             ? Emitter(boundary, loop.modifiers())
                   .Into(OPERAND_REGISTER_ScalarTemp, OPCODE_mov, {number})
             : number;
}

Operand* ComputeRounds(Instruction* loop) {
  const Emitter s32(loop, InstructionModifiers::Signed32());
  Operand* const step = ReadInput(*loop, loop, kLoopStep);
  Operand* const length =
      s32(OPCODE_max, {s32(OPCODE_sub, {ReadInput(*loop, loop, kLoopLimit),
                                        ReadInput(*loop, loop, kLoopCounter)}),
                       0});
  if (loop->IsConstantInt(kLoopStep, 1)) return length;
  return s32(OPCODE_div,
             {s32(OPCODE_add, {length, s32(OPCODE_sub, {step, 1})}), step});
}

Operand* SelectIfBelow(Instruction* before, Operand* number, Operand* limit,
                       int below, int other) {
  const Emitter s32(before, InstructionModifiers::Signed32());
  return s32(OPCODE_sel, {s32(OPCODE_slt, {number, limit}), below, other});
}

void CountRounds(Instruction* loop) {
  Instruction* const end = GetBlockHandleTarget(loop);
  const bool is_changed = ChangesItsRounds(loop);
  Operand* const rounds = is_changed ? CreateNumber(1) : ComputeRounds(loop);
  CHECK(InferBoundsOf(loop->program(), rounds).min <= UINT16_MAX)
      << "More than 65535 rounds in " << *loop;
  Operand* const start = Emitter(loop).Into(
      OPERAND_REGISTER_ScalarTemp, OPCODE_mov, {loop->Input(kLoopCounter)});
  const LoopCarriedValue number = AddLoopCarriedValue(loop, start);
  Emitter(end, loop->modifiers())
      .EmitInto(number.bottom, OPCODE_add,
                {end->Input(kLoopCounter), end->Input(kLoopStep)});
  ReplaceOperandIf(loop->Output(kLoopCounter), number.top,
                   [end](const Instruction* reader) { return reader != end; });
  ReplaceAllUses(end->Output(kLoopCounter), end->Outputs().back());

  std::vector<Operand*> old_registers;
  for (const int i : {kLoopCounter, kLoopLimit, kLoopStep}) {
    if (loop->Input(i)->IsRegister()) old_registers.push_back(loop->Input(i));
  }
  if (is_changed) {
    // Nobody knows the rounds. Each says whether it is the last one: from -1,
    // the loop goes on to 0, and from 0 to its end.
    SetInput(
        loop, kLoopCounter,
        SelectIfBelow(loop, start, ReadInput(*loop, loop, kLoopLimit), 0, 1));
    SetInput(end, kLoopCounter,
             SelectIfBelow(end, number.bottom,
                           ReadInput(*loop, end, kLoopLimit), -1, 0));
  } else {
    SetInput(loop, kLoopCounter, CreateNumber(0));
  }
  for (Instruction* boundary : {loop, end}) {
    SetInput(boundary, kLoopLimit, rounds);
    SetInput(boundary, kLoopStep, CreateNumber(1));
    boundary->set_modifiers(InstructionModifiers::Unsigned16());
  }
  // The block may also compute with its old limit.
  for (Operand* value : old_registers) ImportForAllConsumers(value);
}

// With a sign, 65530 is -6.
void SignNumbers(Instruction* loop) {
  for (Instruction* boundary : {loop, GetBlockHandleTarget(loop)}) {
    for (const int i : {kLoopCounter, kLoopLimit}) {
      if (!boundary->HasConstantInput(i)) continue;
      SetInput(boundary, i,
               CreateNumber(base::ExtendBits(boundary->ReadConstantInput(i),
                                             kCounterWidth,
                                             /*is_signed=*/true)));
    }
  }
}

}  // namespace

void FitLoopCounters(Program* program) {
  const std::vector<Instruction*> instructions(program->instructions().begin(),
                                               program->instructions().end());
  for (Instruction* loop : instructions) {
    if (loop->Opcode() != OPCODE_loop) continue;
    if (loop->is_signed() && loop->width() <= kCounterWidth) SignNumbers(loop);
    // A register may hold a number below 0 that its writer had no sign for, and
    // the block may write one.
    if (loop->is_signed() && loop->width() <= kCounterWidth &&
        (loop->Input(kLoopCounter)->IsRegister() ||
         loop->Input(kLoopLimit)->IsRegister() || ChangesItsRounds(loop))) {
      GetBlockHandleTarget(loop)->AddModifier(INSTRUCTION_MODIFIER_s);
      continue;
    }
    const Bounds numbers = GetNumbers(program, *loop);
    const bool fits_signed = Fits(numbers, /*is_signed=*/true);
    if (Fits(numbers, /*is_signed=*/false) &&
        (fits_signed || !loop->is_signed()) &&
        !(fits_signed && loop->width() <= kCounterWidth &&
          SetsLimitBelow0(program, *loop))) {
      continue;
    }
    // With 16 bits, nobody need know the rounds.
    const bool counts_on =
        loop->width() <= kCounterWidth &&
        (ChangesItsRounds(loop) || IsParameter(*loop->Input(kLoopStep)));
    if (fits_signed || (counts_on && numbers.min < 0)) {
      loop->AddModifier(INSTRUCTION_MODIFIER_s);
      GetBlockHandleTarget(loop)->AddModifier(INSTRUCTION_MODIFIER_s);
    } else if (!counts_on) {
      CountRounds(loop);
    }
  }
}

}  // namespace korvane::translation
