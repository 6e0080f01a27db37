/*
 * Moves inputs and sheet loads out of the blocks around them, so that a load in a loop can run
 * once instead of once a round. Translate collects the loads and hands them to one Hoister, which
 * lifts each by one block at a time until it meets a block that the load depends on or whose
 * buffer use conflicts with it. What computes the address moves along, and readers left inside get
 * the value as an import.
 */
#include "korvane/compiler/translation/loop_invariant_hoisting.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/buffer_use.h"
#include "korvane/compiler/translation/util/instruction_cluster.h"
#include "korvane/compiler/translation/util/loop_util.h"

namespace korvane::translation {
namespace {

class Hoister {
 public:
  // As far as it can go.
  void Hoist(Instruction* load) {
    while (load->block_head() != nullptr && TryHoist(load)) {
    }
  }

 private:
  // Out of the innermost block around it.
  bool TryHoist(Instruction* load) {
    Instruction* const block = load->block_head();
    Instruction* const last = FindLastToMove(load);
    if (last == nullptr || DependsOn(block, load) || DependsOn(block, last)) {
      return false;
    }
    InstructionCluster cluster(block);
    cluster.AddWithProducers(last);
    BufferUse reads;
    for (const Instruction* member : cluster.members()) reads.Add(member);
    if (UseOf(block).ConflictsWith(reads)) return false;

    for (Instruction* member : cluster.members()) {
      block->program()->MoveInstructionBefore(block, member);
      member->set_block_head(block->block_head());
    }
    // Before the block begins to wait for the load itself.
    CopyDependencyInputs(block, load, /*filter=*/true);
    for (const InstructionCluster::Use& use : cluster.LiveOuts()) {
      ImportForConsumer(use.value, use.reader);
    }
    return true;
  }

  // A sheet load goes with its stall, unless something else waits for it, too.
  static Instruction* FindLastToMove(Instruction* load) {
    if (!load->IsLineBufferAccess()) return load;
    Instruction* const stall = FirstConsumer(load);
    // A stall with more inputs than the load has outputs waits for something else as well. The
    // nullptr then keeps both in the block.
    return stall->Opcode() == OPCODE_stall &&
                   stall->block_head() == load->block_head() &&
                   stall->Inputs().size() == load->Outputs().size()
               ? stall
               : nullptr;
  }

  static bool DependsOn(const Instruction* block,
                        const Instruction* instruction) {
    return std::any_of(instruction->Inputs().begin(),
                       instruction->Inputs().end(),
                       [block](const Operand* input) {
                         return IsLoopDependent(block, input);
                       });
  }

  // Worked out once per block and not renewed after a move. Moves only go outwards, so an old
  // entry can list too much, which at worst refuses a move.
  const BufferUse& UseOf(const Instruction* block) {
    const auto [use, is_new] = uses_.try_emplace(block);
    if (is_new) use->second = BufferUse(block, GetBlockHandleTarget(block));
    return use->second;
  }

  std::unordered_map<const Instruction*, BufferUse> uses_;
};

}  // namespace

void LoopInvariantHoisting::Translate() {
  // Gathered beforehand, because hoisting moves instructions within the list that is walked here.
  std::vector<Instruction*> loads;
  std::copy_if(program_->instructions().begin(), program_->instructions().end(),
               std::back_inserter(loads), [](const Instruction* instruction) {
                 return instruction->Opcode() == OPCODE_input ||
                        instruction->Opcode() == OPCODE_ldsheet;
               });
  Hoister hoister;
  for (Instruction* load : loads) hoister.Hoist(load);
}

}  // namespace korvane::translation
