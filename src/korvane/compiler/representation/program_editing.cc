/*
 * Rewires the operands of instructions, and links, replaces or deletes the instructions
 * themselves. New values for inputs go through ExchangeInput(), which keeps the places of a
 * block's two ends paired: import k belongs to output k, at the start as at the end. It hands back
 * the operand that it displaced, so that callers can choose between DeleteIfUnused() and
 * Program::Keep(). Functions that visit readers or dependencies walk a copied list, because their
 * edits change the original. Trees of new instructions get their modifiers first and are linked
 * afterwards.
 */
#include "korvane/compiler/representation/program_editing.h"

#include <algorithm>
#include <vector>

#include "base/check.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"

namespace korvane {
namespace {

int FindIndex(const std::vector<Operand*>& operands, const Operand* operand) {
  const auto found = std::find(operands.begin(), operands.end(), operand);
  return found == operands.end() ? -1
                                 : static_cast<int>(found - operands.begin());
}

// Makes a copy of a value that the end of a block imports elsewhere.
Operand* CopyForImport(Instruction* boundary, int index, Operand* operand) {
  // The copy gets the type of the register that it displaces. If there was none, as with a null or
  // a constant, the output at the same place tells the type.
  const Operand* const old_input = boundary->Input(index);
  Instruction* const copy = CreateInstruction(boundary, OPCODE_set);
  if (operand->producer() != nullptr) {
    copy->set_modifiers(operand->producer()->modifiers());
  }
  copy->AddInput(operand);
  copy->AddOutput(CreateOperand(old_input->IsRegister()
                                    ? old_input->RegisterType()
                                    : boundary->Output(index)->RegisterType()));
  // Right before the boundary means outside the block for its start, but still inside for its end.
  boundary->program()->InsertInstruction(boundary, copy);
  return copy->Output(0);
}

// Whether the input is the import of a value that the block takes in elsewhere.
bool WouldImportTwice(const Instruction* instruction, int index,
                      const Operand* operand) {
  // The place itself still holds its old operand, as callers return early when old and new are the
  // same. A hit is therefore another import. Inputs before the first import may repeat.
  if (!IsBlockBoundary(instruction)) return false;
  const int first_import = GetBlockImportIndex(instruction);
  const auto& inputs = instruction->Inputs();
  return index >= first_import &&
         std::find(inputs.begin() + first_import, inputs.end(), operand) !=
             inputs.end();
}

// SetInput() without deleting the old operand, which it returns.
Operand* ExchangeInput(Instruction* instruction, int index, Operand* operand) {
  if (!WouldImportTwice(instruction, index, operand)) {
    return instruction->ReplaceInputAt(index, operand);
  }
  // Import k of one end of a block is import k of the other: both go, or none.
  if (!operand->IsData()) {
    // The block already waits for this dependency through its other import, so a null dependency
    // just fills the place and keeps the count at both ends.
    return instruction->ReplaceInputAt(
        index, new ImpliedDependency(OPERAND_DEPENDENCY_Null, /*index=*/0));
  }
  // Nobody takes this import out of the block, so the end may name the value twice, as in "endif
  // null, null, t4, null <- handle0, null, t5, t5".
  if (instruction->IsBlockEnd() && IsBlockExportUnused(instruction, index)) {
    return instruction->ReplaceInputAt(index, operand);
  }
  // The place is needed here, so the value comes in under a second name: importing t1 again
  // becomes "set tN <- t1" before the boundary, and tN is the input.
  if (instruction->IsBlockEnd() || !IsImportUnnamed(instruction, index)) {
    return instruction->ReplaceInputAt(
        index, CopyForImport(instruction, index, operand));
  }
  // With t0 in place 2 already, setting place 3 to t0 as well takes place 3 from both ends, which
  // shortens "null, pt, t0, t1" to "null, pt, t0". The input of the start goes last: until then
  // the start still reads it, so that removing the input of the end can't delete it, and the
  // caller gets it alive.
  Instruction* const end = GetBlockHandleTarget(instruction);
  end->RemoveOutputAt(index)->DeleteIfUnused();
  end->RemoveInputAt(index)->DeleteIfUnused();
  instruction->RemoveOutputAt(index)->DeleteIfUnused();
  return instruction->RemoveInputAt(index);
}

// The same for every place of the old operand.
void ExchangeInputs(Instruction* instruction, Operand* old_operand,
                    Operand* new_operand) {
  // If both were the same, the loop below would find the operand again forever.
  if (old_operand == new_operand) return;
  // Searches anew in each round, since an exchange may remove a place and shift those behind it.
  // For "add t2 <- t0, t0" it takes two rounds.
  for (int i; (i = FindInputIndex(instruction, old_operand)) >= 0;) {
    ExchangeInput(instruction, i, new_operand);
  }
}

// Exchanging an input changes the list of consumers, so loops that do this need their own copy. A
// set that CopyForImport() adds meanwhile isn't in it, but that one reads the new value anyway.
std::vector<Instruction*> CopyConsumers(const Operand* operand) {
  return {operand->consumers().begin(), operand->consumers().end()};
}

// Line buffers go with global memory here: a load that doesn't reach them can depend on local
// memory, a stall on global memory. Dependencies of other kinds concern every instruction.
bool UsesMemoryOf(const Instruction* instruction, const Operand* dependency) {
  const Opcode opcode = instruction->Opcode();
  const bool reaches_line_buffers =
      instruction->IsLineBufferAccess() || opcode == OPCODE_input ||
      opcode == OPCODE_output || opcode == OPCODE_stall;
  switch (dependency->DependencyType()) {
    case OPERAND_DEPENDENCY_LocalMemory:
      return !reaches_line_buffers &&
             (instruction->IsLoad() || instruction->IsStore());
    case OPERAND_DEPENDENCY_GlobalMemory:
      return reaches_line_buffers;
    default:
      return true;
  }
}

// Plain AddInput() on the start of a block would leave an import without its output, hence the
// detour. The end can't take in a dependency that the start doesn't have.
void AddDependencyInput(Instruction* instruction, Operand* dependency) {
  CHECK(!instruction->IsBlockEnd()) << *instruction;
  if (instruction->IsBlockStart()) {
    ImportIntoBlock(instruction, dependency);
  } else {
    instruction->AddInput(dependency);
  }
}

// The result is a list of its own, so callers may add and remove operands of the instruction while
// they walk it.
std::vector<Operand*> Dependencies(const std::vector<Operand*>& operands) {
  std::vector<Operand*> dependencies;
  std::copy_if(operands.begin(), operands.end(),
               std::back_inserter(dependencies),
               [](const Operand* operand) { return !operand->IsData(); });
  return dependencies;
}

}  // namespace

int FindInputIndex(const Instruction* instruction, const Operand* operand) {
  return FindIndex(instruction->Inputs(), operand);
}

int FindOutputIndex(const Instruction* instruction, const Operand* operand) {
  return FindIndex(instruction->Outputs(), operand);
}

void SetInput(Instruction* instruction, int index, Operand* operand) {
  // More than a shortcut: at a block boundary, ExchangeInput() would take the operand in this very
  // place for a second import.
  if (instruction->Input(index) == operand) return;
  ExchangeInput(instruction, index, operand)->DeleteIfUnused();
}

bool ReplaceInput(Instruction* instruction, Operand* old_operand,
                  Operand* new_operand) {
  if (!instruction->HasInput(old_operand)) return false;
  ExchangeInputs(instruction, old_operand, new_operand);
  old_operand->DeleteIfUnused();
  return true;
}

// The operand must be an input of the instruction. Only its first place is cleared.
void RemoveInput(Instruction* instruction, Operand* operand) {
  const int index = FindInputIndex(instruction, operand);
  if (!operand->IsData() && IsBlockBoundary(instruction)) {
    // Each import keeps its export.
    SetInput(instruction, index,
             new ImpliedDependency(OPERAND_DEPENDENCY_Null, /*index=*/0));
  } else {
    instruction->RemoveInputAt(index)->DeleteIfUnused();
  }
}

void SetOutput(Instruction* instruction, int index, Operand* operand) {
  instruction->ReplaceOutputAt(index, operand)->DeleteIfUnused();
}

bool ReplaceOutput(Instruction* instruction, Operand* old_operand,
                   Operand* new_operand) {
  CHECK(!old_operand->IsConstant()) << *old_operand;
  const int index = FindOutputIndex(instruction, old_operand);
  if (index < 0) return false;
  SetOutput(instruction, index, new_operand);
  return true;
}

void RemoveOutput(Instruction* instruction, Operand* operand) {
  instruction->RemoveOutputAt(FindOutputIndex(instruction, operand))
      ->DeleteIfUnused();
}

// Between the two calls, the output of b stands in both instructions and that of a in none.
// Neither is tested for use here, so an output without readers survives the swap.
void SwapOutputs(Instruction* a, int a_index, Instruction* b, int b_index) {
  Operand* const a_output = a->Output(a_index);
  a->ReplaceOutputAt(a_index, b->Output(b_index));
  b->ReplaceOutputAt(b_index, a_output);
}

void MoveOutput(Instruction* from, int from_index, Instruction* to,
                int to_index) {
  if (to_index < 0) {
    to->AddOutput(from->RemoveOutputAt(from_index));
    return;
  }
  // The operand in this place is dropped, so a reader of it would lose its producer.
  CHECK(to->Output(to_index)->consumers().empty()) << *to;
  SetOutput(to, to_index, from->RemoveOutputAt(from_index));
}

// The predicate is asked just before each consumer is changed, so it sees the edits made to
// earlier ones.
void ReplaceOperandIf(
    Operand* old_operand, Operand* new_operand,
    absl::FunctionRef<bool(const Instruction* consumer)> predicate) {
  Program* program = nullptr;
  for (Instruction* consumer : CopyConsumers(old_operand)) {
    if (!predicate(consumer)) continue;
    ExchangeInputs(consumer, old_operand, new_operand);
    program = consumer->program();
  }
  // The old operand may have lost its last reader, but callers can go on using it. If no consumer
  // was picked, nothing changed and there is nothing to keep.
  if (program != nullptr) program->Keep(old_operand);
}

void ReplaceAllUses(Operand* old_operand, Operand* new_operand) {
  for (Instruction* consumer : CopyConsumers(old_operand)) {
    ExchangeInputs(consumer, old_operand, new_operand);
  }
  old_operand->DeleteIfUnused();
}

void ReplaceOperandAfter(Operand* old_operand, Operand* new_operand,
                         const Instruction* instruction) {
  const int32_t number = instruction->sequence_number();
  // The instruction itself is neither behind nor before itself, so its own use stays as it is in
  // both functions.
  ReplaceOperandIf(old_operand, new_operand, [number](const Instruction* i) {
    return i->sequence_number() > number;
  });
}

void ReplaceOperandBefore(Operand* old_operand, Operand* new_operand,
                          const Instruction* instruction) {
  const int32_t number = instruction->sequence_number();
  ReplaceOperandIf(old_operand, new_operand, [number](const Instruction* i) {
    return i->sequence_number() < number;
  });
}

void ReplaceOperandBetween(Operand* old_operand, Operand* new_operand,
                           const Instruction* first, const Instruction* last) {
  const int32_t begin = first->sequence_number();
  const int32_t end = last->sequence_number();
  // The first instruction is left out and the last is included: with numbers 2 and 3, only a use
  // in 3 changes.
  ReplaceOperandIf(old_operand, new_operand, [=](const Instruction* i) {
    return begin < i->sequence_number() && i->sequence_number() <= end;
  });
}

void MoveDependencyInputs(Instruction* from, Instruction* to) {
  if (IsBlockBoundary(to)) return;
  for (Operand* dependency : Dependencies(from->Inputs())) {
    // Goes before the removal, so that the dependency keeps a reader throughout. If the target has
    // it already, it just leaves the source.
    if (!to->HasInput(dependency)) to->AddInput(dependency);
    from->RemoveInputAt(FindInputIndex(from, dependency));
  }
}

void MoveDependencyOutputs(Instruction* from, Instruction* to) {
  if (IsBlockBoundary(to)) return;
  for (Operand* dependency : Dependencies(from->Outputs())) {
    to->AddOutput(from->RemoveOutputAt(FindOutputIndex(from, dependency)));
  }
}

void CopyDependencyInputs(const Instruction* from, Instruction* to,
                          bool filter) {
  for (Operand* dependency : Dependencies(from->Inputs())) {
    // Null dependencies only fill places and order nothing, so they aren't worth copying.
    if (to->HasInput(dependency) ||
        dependency->DependencyType() == OPERAND_DEPENDENCY_Null ||
        (filter && !UsesMemoryOf(to, dependency))) {
      continue;
    }
    AddDependencyInput(to, dependency);
  }
}

void RemoveDependencyOutputs(Instruction* instruction) {
  for (Operand* dependency : Dependencies(instruction->Outputs())) {
    // Readers let go first, so that RemoveOutput() finds the dependency unused. At the ends of
    // blocks, RemoveInput() puts a null dependency in its place.
    for (Instruction* consumer : CopyConsumers(dependency)) {
      RemoveInput(consumer, dependency);
    }
    RemoveOutput(instruction, dependency);
  }
}

bool AreOperandsEqual(const Program* program, Operand* a, Operand* b) {
  if (a == b) return true;
  // Two symbols of one name are equal without a look at their value.
  if (a->IsSymbol() && b->IsSymbol() && a->ToString() == b->ToString()) {
    return true;
  }
  // The type counts as well as the value: 4 and memimm(4) differ here, while AreConstantsEqual()
  // takes them for the same.
  return a->ConstantType() == b->ConstantType() &&
         AreConstantsEqual(program, a, b);
}

bool AreConstantsEqual(const Program* program, const Operand* a,
                       const Operand* b) {
  // Reading in the context of the program lets a symbol set to 4 equal the number 4. IsConstant()
  // is asked first, since only constants can be read.
  return a->IsConstant() && b->IsConstant() &&
         a->Read(program->ConstantContext()) ==
             b->Read(program->ConstantContext());
}

int64_t ReadConstantValue(const Operand* constant) {
  CHECK(constant->IsConstant()) << *constant;
  // The constant itself doesn't know its program, so it needs a reader, and the first one must be
  // linked into a program.
  CHECK(!constant->consumers().empty()) << *constant;
  return constant->Read(
      constant->consumers().front()->program()->ConstantContext());
}

Instruction* InsertTree(Instruction* reference, Instruction* instruction) {
  // Ends the recursion at values without a producer and at instructions that have their place.
  if (instruction == nullptr || instruction->program() != nullptr) {
    return instruction;
  }
  instruction->set_source_line(reference->source_line());
  // Linking comes before the visit to the inputs. Each producer then has a linked reader to go
  // before, and one that is read twice, as in "add t2 <- t1, t1", is linked only once.
  reference->program()->InsertInstruction(reference, instruction);
  for (const Operand* input : instruction->Inputs()) {
    InsertTree(instruction, input->producer());
  }
  return instruction;
}

// Call this before InsertTree(): once linked, producers have a program and are passed over.
void ApplyModifiersToTree(const InstructionModifiers& modifiers,
                          Instruction* instruction) {
  if (instruction == nullptr || !instruction->modifiers().empty()) return;
  instruction->set_modifiers(modifiers);
  for (const Operand* input : instruction->Inputs()) {
    Instruction* const producer = input->producer();
    if (producer != nullptr && producer->program() == nullptr) {
      ApplyModifiersToTree(modifiers, producer);
    }
  }
}

void ReplaceInstruction(Instruction* old_instruction,
                        Instruction* new_instruction, bool move_outputs) {
  // Taking place 0 each time keeps the outputs in order, as the others move up. Dependencies among
  // them go along, which leaves none for MoveDependencyOutputs().
  while (move_outputs && !old_instruction->Outputs().empty()) {
    MoveOutput(old_instruction, 0, new_instruction);
  }
  MoveDependencyInputs(old_instruction, new_instruction);
  MoveDependencyOutputs(old_instruction, new_instruction);
  old_instruction->program()->ReplaceInstruction(old_instruction,
                                                 new_instruction);
  delete old_instruction;
}

// An instruction without outputs counts as dead if it has no side effects and doesn't end a block.
bool IsDead(const Instruction* instruction, bool data_only) {
  return !instruction->HasSideEffects() && !instruction->IsBlockEnd() &&
         std::all_of(instruction->Outputs().begin(),
                     instruction->Outputs().end(),
                     [data_only](const Operand* output) {
                       return output->consumers().empty() ||
                              (data_only && !output->IsData());
                     });
}

int RemoveInstruction(Instruction* instruction, bool recursive,
                      bool data_only) {
  int count = 1;
  // Has to come before the loop: IsDead() looks for readers of what the producers write, and this
  // instruction must no longer be one of them.
  instruction->HandOverLinks();
  if (recursive) {
    for (const Operand* input : instruction->Inputs()) {
      Instruction* const producer = input->producer();
      if (producer == nullptr || !IsDead(producer, data_only)) continue;
      MoveDependencyOutputs(producer, instruction);
      count += RemoveInstruction(producer, recursive, data_only);
    }
  }
  // An instruction that was never linked can be removed, too.
  if (instruction->IsLinked()) {
    instruction->program()->RemoveInstruction(instruction);
  }
  // A pinned instruction leaves the program but stays in memory, and whoever pinned it has to
  // delete it.
  if (!instruction->IsPinned()) delete instruction;
  return count;
}

void RemoveTerminate(Program* program) {
  // Fails for an empty program. The removal isn't recursive, so producers of its inputs stay.
  Instruction* const terminate = CHECK_NOTNULL(program->LastInstruction());
  CHECK_EQ(terminate->Opcode(), OPCODE_terminate) << *terminate;
  RemoveInstruction(terminate);
}

}  // namespace korvane
