/*
 * Splits accesses that a single instruction can't make, by giving them a register on the way.
 * StageInput loads an input ahead of the instruction, StageOutput stores the result behind it, and
 * both do nothing if the operand is not in memory.
 */
#include "korvane/compiler/machine_specific/lower_memory_copy.h"

#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {
namespace {

void StageInput(Instruction* instruction) {
  Operand* const value = instruction->Input(0);
  if (!IsInMemory(value)) return;
  SetInput(
      instruction, 0,
      Emitter(instruction)
          .EmitInto(CreateRegisterForMemoryOperand(value), OPCODE_mmov, {value})
          ->Output(0));
}

void StageOutput(Instruction* instruction) {
  Operand* const value = instruction->Output(0);
  if (!IsInMemory(value)) return;
  Operand* const staged = CreateRegisterForMemoryOperand(value);
  // The instruction gives up the memory operand before the new mmov writes to it.
  instruction->ReplaceOutputAt(0, staged);
  // Emitting happens in front of an instruction, so the store goes before the next one.
  Emitter(instruction->program()->NextInstruction(instruction),
          instruction->modifiers())
      .EmitInto(value, OPCODE_mmov, {staged});
}

}  // namespace

void LowerMemoryCopy::Translate() {
  VisitInstructions([](Instruction* i) {
    if (i->Opcode() == OPCODE_mmov && IsInMemory(i->Output(0))) {
      StageInput(i);
    } else if (i->Opcode() == OPCODE_vldpm) {
      // The memory operands among its inputs name the vector that it reads, and stay.
      StageOutput(i);
    } else if (IsNeighbourRead(i)) {
      StageInput(i);
      StageOutput(i);
    }
  });
}

}  // namespace korvane::translation
