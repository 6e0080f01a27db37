/*
 * Turns a sel between the results of two like operations into one operation on chosen inputs,
 * which saves an operation. HoistSelects keeps a list of sels to try; Hoist rewrites one and
 * appends the sels that it creates, so that choices climb through chains of operations.
 */
#include "korvane/compiler/translation/select_hoisting.h"

#include <iostream>
#include <vector>

#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/representation/value_formats.h"
#include "korvane/compiler/translation/util/debug_output.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {
namespace {

// Two operations and a sel become one operation and at most two sels, so the program never grows.
constexpr size_t kMaxInputs = 2;

// A sel of its results cannot choose what it reads: the other kind of number.
bool IsConversion(const Instruction& operation) {
  return ReadsFloat(operation, 0) != WritesFloat(operation);
}

// Whether the operation can take the place of a sel that reads it.
bool CanFollowChoice(const Instruction* operation, const Instruction& select) {
  // The single reader has to be the sel, since Hoist changes one operation and removes the other.
  return operation != nullptr && operation->Outputs().size() == 1 &&
         operation->Output(0)->consumers().size() == 1 &&
         operation->Inputs().size() <= kMaxInputs &&
         operation->GetNumDataInputs() ==
             static_cast<int>(operation->Inputs().size()) &&
         operation->block_head() == select.block_head() &&
         operation->modifiers() == select.modifiers() &&
         !operation->IsMemoryAccess() && !operation->HasSideEffects() &&
         !IsConversion(*operation);
}

// A value that a sel cannot choose.
bool HasPredicates(const Instruction& operation) {
  for (const Operand* input : operation.Inputs()) {
    if (input->IsPredicate()) return true;
  }
  return operation.Output(0)->IsPredicate();
}

// Appends the new choices.
void Hoist(Instruction* select, std::vector<Instruction*>* selects) {
  Instruction* const a = select->Input(1)->producer();
  Instruction* const b = select->Input(2)->producer();
  Program* const program = select->program();
  const bool prints = ShowsDebugOutput();
  if (prints) {
    std::cout << "Hoisting " << *select << ": " << *a << " " << *b << "\n";
  }
  // Here, everything that the operations read is known.
  program->MoveInstructionBefore(select, a);
  // Inputs are compared place by place. For a sel between add t0, 1 and add t2, 1, only t0 and t2
  // need a new sel; the 1 stays.
  for (int i = 0; i < static_cast<int>(a->Inputs().size()); ++i) {
    if (AreOperandsEqual(program, a->Input(i), b->Input(i))) continue;
    Instruction* const choice =
        Emitter(a, select->modifiers())
            .Emit(OPCODE_sel, {select->Input(0), a->Input(i), b->Input(i)});
    if (prints) std::cout << "Adding select " << *choice << "\n";
    SetInput(a, i, choice->Output(0));
    selects->push_back(choice);
  }
  if (prints) std::cout << "Removing instruction " << *select << "\n";
  // The result is taken off before the sel goes, so that its readers keep their operand and now
  // get it from the remaining operation.
  Operand* const result = select->RemoveOutputAt(0);
  RemoveInstruction(select);
  SetOutput(a, 0, result);
  RemoveInstruction(b);
  if (prints) std::cout << "New instruction " << *a << "\n";
}

}  // namespace

void HoistSelects(Program* program) {
  std::vector<Instruction*> selects;
  for (Instruction* instruction : program->instructions()) {
    if (instruction->Opcode() == OPCODE_sel) selects.push_back(instruction);
  }
  // A sel has three inputs and so fails CanFollowChoice itself. Hoist therefore never removes a
  // sel that is still on the list, and as each call removes one other operation, the loop ends.
  while (!selects.empty()) {
    Instruction* const select = selects.back();
    selects.pop_back();
    const Instruction* const a = select->Input(1)->producer();
    const Instruction* const b = select->Input(2)->producer();
    // If both values had one producer, Hoist would remove the operation that it has just
    // rewritten. CanFollowChoice also rejects null producers before their opcodes are read.
    if (a != b && CanFollowChoice(a, *select) && CanFollowChoice(b, *select) &&
        a->Opcode() == b->Opcode() &&
        a->Inputs().size() == b->Inputs().size() && !HasPredicates(*a) &&
        !HasPredicates(*b)) {
      Hoist(select, &selects);
    }
  }
}

}  // namespace korvane::translation
