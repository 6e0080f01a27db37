#include "korvane/compiler/translation/dead_code_elimination.h"

#include <algorithm>

#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {
namespace {

// What stands between the ends of a block depends on both, used or not.
bool IsNeeded(const Instruction* instruction) {
  return instruction->HasSideEffects() || IsBlockBoundary(instruction) ||
         std::any_of(instruction->Outputs().begin(),
                     instruction->Outputs().end(), [](const Operand* output) {
                       return output->Type() != OPERAND_TYPE_CONSTANT &&
                              !output->consumers().empty();
                     });
}

bool IsKnownChoice(const Instruction& instruction) {
  return instruction.Opcode() == OPCODE_sel && instruction.HasConstantInput(0);
}

void ReplaceByChoice(Instruction* select) {
  const bool is_false = select->IsConstantInt(0, 0);
  ReplaceBy(select, OPCODE_mov, {select->Input(is_false ? 2 : 1)});
}

// Without block gates, readers behind the loop would miss its values.
bool CanRemoveLoop(const Instruction* loop) {
  return loop->program()->has_block_gates() && loop->HasConstantInput(1) &&
         loop->HasConstantInput(2) &&
         loop->ReadConstantInput(1) >= loop->ReadConstantInput(2);
}

// Behind the loop, values are those before it.
void RemoveLoop(Instruction* loop) {
  Instruction* const end = GetBlockHandleTarget(loop);
  for (size_t i = 1; i < end->Outputs().size(); ++i) {
    Operand* const output = end->Outputs()[i];
    if (output->Type() != OPERAND_TYPE_CONSTANT) {
      ReplaceAllUses(output, loop->Input(static_cast<int>(i)));
    }
  }
  const Program* const program = loop->program();
  for (Instruction* instruction = end; instruction != loop;) {
    Instruction* const previous = program->PreviousInstruction(instruction);
    RemoveInstruction(instruction);
    instruction = previous;
  }
  RemoveInstruction(loop);
}

}  // namespace

void DeadCodeElimination::Translate() {
  Instruction* previous = nullptr;
  for (Instruction* instruction = program_->LastInstruction();
       instruction != nullptr; instruction = previous) {
    previous = program_->PreviousInstruction(instruction);
    if (instruction->IsBlockStart() && PruneUnusedBlockImports(instruction)) {
      // What the block computed for them is dead now.
      previous = GetBlockHandleTarget(instruction);
    } else if (!IsNeeded(instruction)) {
      RemoveInstruction(instruction);
    } else if (IsKnownChoice(*instruction)) {
      ReplaceByChoice(instruction);
    } else if (instruction->Opcode() == OPCODE_loop &&
               CanRemoveLoop(instruction)) {
      RemoveLoop(instruction);
    }
  }
}

void MoveKnownChoices(Program* program) {
  Instruction* next = nullptr;
  for (Instruction* i = program->FirstInstruction(); i != nullptr; i = next) {
    next = program->NextInstruction(i);
    if (IsKnownChoice(*i)) ReplaceByChoice(i);
  }
}

}  // namespace korvane::translation
