/*
 * Turns each vbranch into a branch to a numbered word. The output of a vbranch leads to the next
 * word, which holds a block_start or block_end; the handle there leads to the other end of the
 * block, whose number gives the target. The words must be numbered before the first lookup, and
 * stay so, because a slot is replaced by exactly one other.
 */
#include "korvane/compiler/machine_specific/lower_branch.h"

#include <vector>

#include "base/check.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"

namespace korvane::translation {
namespace {

bool IsHandle(const std::vector<Operand*>& operands) {
  return !operands.empty() &&
         operands.front()->RegisterType() == OPERAND_REGISTER_Handle;
}

// The word to which the branch before this one leads.
int32_t FindTarget(const Instruction& boundary) {
  // A word that reads a handle ends a block, and the branch goes back to its start. One that
  // writes a handle starts a block, and the branch goes to the word after its end.
  if (IsHandle(boundary.Inputs())) {
    return boundary.Input(0)->producer()->sequence_number();
  }
  CHECK(IsHandle(boundary.Outputs()))
      << "Unreachable code No handle in " << boundary;
  return boundary.Output(0)->consumers().front()->sequence_number() + 1;
}

Instruction* Lower(const Instruction* vbranch) {
  const Operand* const link = vbranch->Output(0);
  const Instruction* const word = link->consumers().front();
  // The branch takes over the block's decision, so that no word may come between them.
  CHECK_EQ(word->sequence_number(), link->producer()->sequence_number() + 1)
      << *vbranch;
  Instruction* const branch = CreateInstruction(vbranch, OPCODE_branch);
  branch->ApplyDefaultSize();
  branch->AddOutput(CreateNull());
  branch->AddInput(vbranch->Input(0));
  branch->AddInput(CreateNumber(FindTarget(*word)));

  // The block doesn't branch any more.
  Instruction* const boundary = word->Children().front();
  CHECK(boundary->Opcode() == OPCODE_block_start ||
        boundary->Opcode() == OPCODE_block_end)
      << *word;
  SetInput(boundary, 1, word->program()->GetPredicateConstantOperand(0));
  return branch;
}

}  // namespace

void LowerBranch::Translate() {
  CHECK_EQ(program_->Type(), PROGRAM_PISA);
  program_->RenumberInstructions();
  VisitInstructions([](Instruction* word) {
    // A copy, because ReplaceChild changes the children while the loop runs.
    const std::list<Instruction*> slots = word->Children();
    for (Instruction* const slot : slots) {
      if (slot->Opcode() == OPCODE_vbranch)
        word->ReplaceChild(slot, Lower(slot));
    }
  });
}

}  // namespace korvane::translation
