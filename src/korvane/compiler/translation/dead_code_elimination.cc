#include "korvane/compiler/translation/dead_code_elimination.h"

#include <algorithm>
#include <cstdint>

#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/dependency_edges.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/loop_util.h"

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
  const Program& program = *loop->program();
  const Operand* const start = GetLoopStart(loop);
  if (!program.has_block_gates() || !start->IsData() || !start->IsConstant() ||
      !loop->HasConstantInput(kLoopLimit)) {
    return false;
  }
  int64_t first = start->Read(program.ConstantContext());
  if (start != loop->Input(kLoopCounter)) {  // A move has cut it.
    first = base::ExtendBits(first, loop->width(), loop->is_signed());
  }
  return first >= loop->ReadConstantInput(kLoopLimit);
}

bool IsCarriedByBlocks(const Operand* value) {
  return std::any_of(value->consumers().begin(), value->consumers().end(),
                     [value](const Instruction* consumer) {
                       return IsImportedBy(consumer, value);
                     });
}

// What the value was before the loop.
Operand* FindValueBefore(Instruction* loop, int index, Operand* output) {
  Operand* const value = loop->Input(index);
  if (value->IsRegister() || !output->IsRegister() ||
      !IsCarriedByBlocks(output)) {
    return value;
  }
  // Blocks carry registers only.
  Operand* const number = output->Clone(loop->program());
  Emitter(loop, loop->modifiers()).EmitInto(number, OPCODE_mov, {value});
  return number;
}

// A memdep that waits for all that the loop waited for.
Instruction* InsertMemdepFor(Instruction* loop) {
  Instruction* const memdep = InsertMemdep(loop);
  for (Operand* input : loop->Inputs()) {
    if (!input->IsData() &&
        input->DependencyType() != OPERAND_DEPENDENCY_Null) {
      memdep->AddInput(input);
    }
  }
  return memdep;
}

// Behind the loop, values are those before it.
void RemoveLoop(Instruction* loop) {
  Instruction* const end = GetBlockHandleTarget(loop);
  Instruction* memdep = nullptr;
  for (int i = 1; i < static_cast<int>(end->Outputs().size()); ++i) {
    Operand* const output = end->Output(i);
    if (output->Type() == OPERAND_TYPE_CONSTANT ||
        output->consumers().empty()) {
      continue;
    }
    if (output->IsData()) {
      ReplaceAllUses(output, FindValueBefore(loop, i, output));
      continue;
    }
    if (memdep == nullptr) memdep = InsertMemdepFor(loop);
    memdep->AddOutput(output->Clone(loop->program()));
    ReplaceAllUses(output, memdep->Outputs().back());
  }
  RemoveBlock(loop);
}

// Behind a branch, nobody may read what it has made of a value. Then the value
// leaves the branch as it came, and what computed the other one is dead.
void ForgetUnreadResults(Instruction* start) {
  Instruction* const end = GetBlockHandleTarget(start);
  for (int i = GetBlockImportIndex(end); i < end->GetNumDataInputs(); ++i) {
    Operand* const before = start->Output(i);
    if (before->IsRegister() && end->Output(i)->IsRegister() &&
        end->Output(i)->consumers().empty() && !end->HasInput(before)) {
      SetInput(end, i, before);
    }
  }
}

}  // namespace

void DeadCodeElimination::Translate() {
  Instruction* previous = nullptr;
  for (Instruction* instruction = program_->LastInstruction();
       instruction != nullptr; instruction = previous) {
    previous = program_->PreviousInstruction(instruction);
    if (instruction->Opcode() == OPCODE_endif && program_->has_block_gates()) {
      ForgetUnreadResults(GetBlockHandleSource(instruction));
    }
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
