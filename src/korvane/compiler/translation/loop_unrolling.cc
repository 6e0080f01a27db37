/*
 * Replaces loops that have constant bounds and no inner blocks by one copy of the body per round.
 * UnrollLoop() puts the copies before the loop, feeds the values that one round leaves into the
 * next, and removes the loop at the end. RoundOrder and MoveExitDependencies() rebuild the memory
 * order that the loop itself used to guarantee. Translate() handles either one given loop or a
 * queue of candidates; unrolling an inner loop can make the one around it a candidate.
 */
#include "korvane/compiler/translation/loop_unrolling.h"

#include <list>
#include <map>
#include <queue>
#include <tuple>
#include <unordered_map>

#include "base/check.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/buffer_use.h"
#include "korvane/compiler/translation/util/constant_folding_pass.h"
#include "korvane/compiler/translation/util/dependency_edges.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

// Keeps the rounds of a loop apart where they use the same buffer and one of
// them writes to it.
class RoundOrder {
 public:
  // The loop serves as the place for new instructions: copies and borders go in front of it, one
  // after the other. AddRound() must thus be called for a round before the next one is copied.
  explicit RoundOrder(Instruction* loop) : loop_(loop) {}

  void AddRound(const std::vector<Instruction*>& round, bool is_last) {
    for (Instruction* instruction : round) {
      // Waits for the border of the round before. This has to be done before the borders are
      // replaced below.
      for (const int64_t buffer : GetAccessedBuffers(instruction)) {
        const auto border = borders_.find(buffer);
        if (border != borders_.end()) Order(border->second, instruction);
      }
    }
    // Nothing of the loop follows the last round. What stands behind the loop is taken care of by
    // MoveExitDependencies().
    if (is_last) return;
    // Old borders can be dropped because the rounds are copies of one body. A buffer with a border
    // gets a new one, which waits for this round's accesses, and these wait for the old one.
    borders_.clear();
    for (const Instruction* instruction : round) {
      // Buffers that are only read get no border, so their loads remain free to move across
      // rounds.
      if (!instruction->IsStore()) continue;
      for (const int64_t buffer : GetAccessedBuffers(instruction)) {
        Instruction*& border = borders_[buffer];
        // Several stores to one buffer share a border.
        if (border != nullptr) continue;
        border = InsertMemdep(loop_);
      }
    }
    for (Instruction* instruction : round) {
      for (const int64_t buffer : GetAccessedBuffers(instruction)) {
        const auto border = borders_.find(buffer);
        if (border != borders_.end()) Order(instruction, border->second);
      }
    }
  }

 private:
  static void Order(Instruction* first, Instruction* second) {
    // A transfer on either side makes this a matter of global memory; otherwise both sides stay in
    // local memory.
    const bool is_transfer =
        first->IsLineBufferAccess() || second->IsLineBufferAccess();
    AddDependency(is_transfer ? OPERAND_DEPENDENCY_GlobalMemory
                              : OPERAND_DEPENDENCY_LocalMemory,
                  first, second);
  }

  Instruction* const loop_;
  std::map<int64_t, Instruction*> borders_;  // Behind the latest round.
};

// An operand without an entry comes from outside the copied code, such as a constant, and stands
// for itself.
Operand* Map(const OperandMap& operands, Operand* operand) {
  const auto found = operands.find(operand);
  return found == operands.end() ? operand : found->second;
}

// Readers behind the loop get the value.
void SetExitValue(Instruction* endloop, int index, Operand* value) {
  Operand* const exit = endloop->Output(index);
  if (!exit->IsRegister()) return;
  // Taken from the endloop first, so that the register is free for the move below to write.
  endloop->ReplaceOutputAt(index, CreateNull());
  if (exit->consumers().empty()) {
    exit->DeleteIfUnused();
  } else if (value->RegisterType() == exit->RegisterType()) {
    ReplaceAllUses(exit, value);
  } else {
    // Registers of different types cannot stand in for each other, so the value is moved into the
    // old one in front of the loop.
    EmitMove(GetBlockHandleSource(endloop), value, exit);
  }
}

// What has waited for the loop waits for the copies of its body.
void MoveExitDependencies(Instruction* endloop,
                          const std::vector<Instruction*>& copies) {
  Instruction* const loop = GetBlockHandleSource(endloop);
  Instruction* const behind = InsertMemdep(loop);
  MoveDependencyOutputs(endloop, behind);
  // Nobody has waited for the loop, so the copies need no common end.
  if (IsDead(behind, /*data_only=*/false)) {
    RemoveInstruction(behind);
    return;
  }
  for (Instruction* copy : copies) {
    if (copy->IsMemoryAccess() || copy->HasSideEffects()) {
      AddGenericDependency(copy, behind);
    }
  }
}

// Takes a loop that CanUnrollLoop() accepts. Bounds of 0, 7, 2 give copies for 0, 2, 4 and 6, and
// readers behind the loop see a counter of 8. Without any round, they get the values that went
// into the loop, and the start as the counter.
void UnrollLoop(Instruction* loop) {
  Program* const program = loop->program();
  Instruction* const end = GetBlockHandleTarget(loop);
  const LoopBounds bounds = GetConstantLoopBounds(loop);
  InstructionCluster body(loop);
  for (Instruction* i = program->NextInstruction(loop); i != end;
       i = program->NextInstruction(i)) {
    body.Add(i);
  }

  RoundOrder order(loop);
  std::vector<Instruction*> copies;
  // The inputs of the loop, its outputs and the inputs of the endloop correspond by index. This
  // holds what goes into the next round.
  std::vector<Operand*> carried(
      loop->Inputs().begin(),
      loop->Inputs().begin() + loop->GetNumDataInputs());
  int64_t counter = bounds.start;
  for (; counter < bounds.limit; counter += bounds.step) {
    OperandMap operands;
    for (size_t i = 0; i < carried.size(); ++i) {
      if (loop->Outputs()[i]->IsRegister()) {
        operands[loop->Outputs()[i]] = carried[i];
      }
    }
    // Has to follow the entries above, as it replaces the one for the counter. The constant is
    // what lets FoldConstants() simplify the copies later.
    operands[loop->Output(kLoopCounter)] = program->GetConstantOperand(counter);
    const std::vector<Instruction*> round =
        InsertClusterCopy(body, loop, &operands);
    order.AddRound(round, /*is_last=*/counter + bounds.step >= bounds.limit);
    copies.insert(copies.end(), round.begin(), round.end());
    for (size_t i = 0; i < carried.size(); ++i) {
      // Looks values up in the map of this round and not in carried, so two variables that swap
      // their values do not overwrite each other.
      carried[i] = Map(operands, end->Inputs()[i]);
    }
  }
  carried[kLoopCounter] = program->GetConstantOperand(counter);
  for (size_t i = kLoopCounter; i < carried.size(); ++i) {
    SetExitValue(end, static_cast<int>(i), carried[i]);
  }
  // Must come before the removal, which takes the endloop and its dependencies along.
  MoveExitDependencies(end, copies);
  RemoveBlock(loop);
}

}  // namespace

std::vector<Instruction*> InsertClusterCopy(const InstructionCluster& cluster,
                                            Instruction* reference,
                                            OperandMap* operands) {
  const std::list<Instruction*> list = cluster.Clone(reference, operands);
  reference->program()->InsertInstructionListBefore(reference, list);
  const std::vector<Instruction*> copies(list.begin(), list.end());

  std::unordered_map<const Instruction*, Instruction*> copy_of;
  // Members and copies run in parallel. A producer is found if its copy was made earlier in this
  // walk; dependencies on anything outside the cluster are not taken over here.
  for (size_t i = 0; i < copies.size(); ++i) {
    Instruction* const member = cluster.members()[i];
    copy_of[member] = copies[i];
    for (const Operand* input : member->Inputs()) {
      const auto producer = copy_of.find(input->producer());
      if (!input->IsData() && producer != copy_of.end()) {
        AddDependency(input->DependencyType(), producer->second, copies[i]);
      }
    }
    if (copies[i]->IsLoad() || copies[i]->IsStore()) {
      CopyDependencyInputs(reference, copies[i], /*filter=*/true);
    }
  }
  return copies;
}

bool LoopUnrolling::CanUnrollLoop(const Instruction* loop) {
  return HasConstantLoopBounds(loop) &&
         !loop->Output(kLoopCounter)->IsPosition() &&
         !ContainsNestedBlock(loop);
}

void LoopUnrolling::Translate() {
  if (loop_ != nullptr) {
    CHECK(CanUnrollLoop(loop_)) << *loop_;
    UnrollLoop(loop_);
    return;
  }
  // What constants for the counter may save. Of equal loops, the first.
  using Candidate = std::tuple<int64_t, int32_t, Instruction*>;
  // Sorted by rounds times (readers of the counter + 2): 4 rounds and 2 readers give 16. The
  // negated number puts the earlier loop on top when that is equal.
  std::priority_queue<Candidate> candidates;
  const auto add = [&candidates](Instruction* loop) {
    if (loop == nullptr || !CanUnrollLoop(loop)) return;
    const auto readers = loop->Output(kLoopCounter)->consumers().size();
    candidates.emplace(CountRounds(GetConstantLoopBounds(loop)) *
                           static_cast<int64_t>(readers + 2),
                       -loop->sequence_number(), loop);
  };
  program_->RenumberInstructions();
  for (Instruction* instruction : program_->instructions()) add(instruction);
  while (!candidates.empty()) {
    Instruction* const loop = std::get<Instruction*>(candidates.top());
    candidates.pop();
    const int64_t body = GetBlockHandleTarget(loop)->sequence_number() -
                         loop->sequence_number() - 1;
    // A loop of 4 rounds with 3 instructions has the size 12 and needs a limit of at least 13. One
    // that is skipped stays, and so do the loops around it, as they keep an inner block.
    if (CountRounds(GetConstantLoopBounds(loop)) * body >= max_unrolled_size_) {
      continue;
    }
    // Read now, as the loop is gone after the next call.
    Instruction* const block = loop->block_head();
    UnrollLoop(loop);
    FoldConstants(program_);
    // Sizes are differences of sequence numbers, which the new copies have made stale.
    program_->RenumberInstructions();
    // The block around it cannot be in the queue yet, since it contained a loop until now. If it
    // still has other blocks inside, it is rejected and gets its chance after the last of them.
    add(block);
  }
}

}  // namespace korvane::translation
