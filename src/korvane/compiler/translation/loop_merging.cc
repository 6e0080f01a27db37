/*
 * Merges neighbouring loops that count alike, and neighbouring ifs with equal conditions, into the
 * first of the two. MergeBlocksIn walks the blocks of one level, asks CanMerge about neighbours,
 * lets a BlockMerger join them and then goes down into the blocks that remain. The merger rewires
 * the values at the second block's boundaries, moves its body to the end of the first block, hands
 * over its dependencies and removes the empty shell. Instructions between the two stay behind the
 * merged block, so the program may be out of order until Translate has scheduled it.
 */
#include "korvane/compiler/translation/loop_merging.h"

#include <algorithm>
#include <vector>

#include "korvane/compiler/analysis/dependency_analysis.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/common_code_elimination.h"
#include "korvane/compiler/translation/instruction_scheduler.h"
#include "korvane/compiler/translation/util/buffer_use.h"
#include "korvane/compiler/translation/util/dependency_edges.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

// The second block may read what the first one exports, if nobody else does and
// nothing happens to it on its way.
bool CanReadAcross(const Instruction* first, const Instruction* second) {
  const Instruction* const first_end = GetBlockHandleTarget(first);
  DependencyAnalysis dependencies;
  return std::all_of(
      second->Inputs().begin(), second->Inputs().end(),
      [&](const Operand* input) {
        // Something computed between the blocks from the first one's results would have to come
        // both after and before the merged block. With t4 <- t0 * 3 in the middle, t0 leaves the
        // first if and t4 enters the second.
        if (input->producer() != first_end) {
          return !dependencies.DependsOn(input->producer(), first_end);
        }
        // TakeOver may give the place of this export to the second block's result, so a reader
        // elsewhere would get the wrong value.
        return input->IsData() &&
               std::all_of(input->consumers().begin(), input->consumers().end(),
                           [second](const Instruction* consumer) {
                             return IsSurroundingOrSameBlock(second, consumer);
                           });
      });
}

// Whether the second block could begin together with the first one.
bool CanRunEarlier(const Instruction* first, const Instruction* second) {
  const Instruction* const first_end = GetBlockHandleTarget(first);
  const BufferUse use_of_first(first, first_end);
  const BufferUse use_of_second(second, GetBlockHandleTarget(second));
  BufferUse between;
  const Program& program = *first->program();
  for (const Instruction* i = program.NextInstruction(first_end); i != second;
       i = program.NextInstruction(i)) {
    between.Add(i);
  }
  // The rounds of loops take turns.
  const bool keeps_order = first->Opcode() != OPCODE_loop;
  // What stands between may end up on either side of the merged block, so it must not conflict
  // with either half. Bodies of ifs still run one after the other, but loops interleave: if round
  // 0 of the second loop reads slot 2, which the first fills in round 2, it would read too early.
  return !between.HasWrites() && !between.ConflictsWith(use_of_first) &&
         !between.ConflictsWith(use_of_second) &&
         (keeps_order || !use_of_first.ConflictsWith(use_of_second));
}

// Serves one pair, for which CanMerge must have agreed. The boundaries of the second block are
// removed last, because the steps before read their operands.
class BlockMerger {
 public:
  BlockMerger(Instruction* first, Instruction* second)
      : program_(first->program()),
        first_(first),
        first_end_(GetBlockHandleTarget(first)),
        second_(second),
        second_end_(GetBlockHandleTarget(second)) {}

  void Merge() {
    if (first_->Opcode() == OPCODE_loop) {
      // Both counters have the same value in each round, so the first one serves both bodies, and
      // its value at the exit serves the readers behind.
      ReplaceAllUses(second_->Output(kLoopCounter),
                     first_->Output(kLoopCounter));
      ReplaceAllUses(second_end_->Output(kLoopCounter),
                     first_end_->Output(kLoopCounter));
    }
    // An import without a register on either side is only read in the body. It is skipped here,
    // and MakeVisible brings it in later.
    for (int i = second_->GetNumDataInputs() - 1;
         i >= GetBlockImportIndex(second_); --i) {
      // Only ifs get here with such an input, since CanMerge refuses a loop that depends on the
      // end of the first.
      if (second_->Input(i)->producer() == first_end_) {
        TakeOver(i);
      } else if (second_->Output(i)->IsRegister() ||
                 second_end_->Output(i)->IsRegister()) {
        Carry(i);
      }
    }
    MoveBody();
    MoveDependencies();
    RemoveInstruction(second_end_);
    RemoveInstruction(second_);
  }

 private:
  // The second block goes on with what the first one has made of a value.
  void TakeOver(int index) {
    Operand* const exported = second_->Input(index);
    const int place = FindOutputIndex(first_end_, exported);
    Operand* const inside = first_end_->Input(place);
    if (second_->Output(index)->IsRegister()) {
      // Has to happen before the result is read below: if the second block leaves the value alone,
      // its end then names the inside value, and the first end keeps its input.
      ReplaceAllUses(second_->Output(index), inside);
    }
    ReplaceOperandIf(exported, inside, [this](const Instruction* consumer) {
      return consumer != second_;
    });
    if (!second_end_->Output(index)->IsRegister()) return;
    // Say t0 is 5, the first if adds 1 and the second doubles it. The inside value is 6 and the
    // result 12, which the first end now passes on to those who read the second block's exit.
    Operand* const result = second_end_->Input(index);
    Operand* const exit = second_end_->ReplaceOutputAt(index, CreateNull());
    if (result != inside) SetInput(first_end_, place, result);
    first_end_->ReplaceOutputAt(place, exit);
  }

  // A value that the second block changes gets a place of its own.
  void Carry(int index) {
    Operand* value = second_->Input(index);
    // If both blocks start from one register with 5 in it, and add 1 and 2 a round, they need 5,
    // 6, 7 and 5, 7, 9 side by side. The copy gives the second sequence its own register.
    if (first_->HasInput(value)) value = CopyToRegister(first_, value);
    AddBlockImportExport(first_, value, Detach(second_, index));
    Operand* const result = second_end_->Input(index);
    AddBlockImportExport(first_end_, result, Detach(second_end_, index));
  }

  // An operand has one producer, so it leaves its old boundary before another instruction puts it
  // out. The null keeps the other indices in place.
  static Operand* Detach(Instruction* boundary, int index) {
    return boundary->ReplaceOutputAt(index, CreateNull());
  }

  void MoveBody() {
    // Collected first, since moving an instruction changes what follows it.
    std::vector<Instruction*> body;
    for (Instruction* i = program_->NextInstruction(second_); i != second_end_;
         i = program_->NextInstruction(i)) {
      body.push_back(i);
    }
    for (Instruction* instruction : body) {
      program_->MoveInstructionBefore(first_end_, instruction);
      // Instructions in nested blocks keep their own heads, which move along.
      if (instruction->block_head() == second_) {
        instruction->set_block_head(first_);
      }
    }
    // The first end now exports results of the second block, so its inputs are looked at, too.
    // This waits until the whole body has its new block, by which MakeVisible tells inside from
    // outside.
    body.push_back(first_end_);
    for (Instruction* instruction : body) {
      for (Operand* input : std::vector<Operand*>(instruction->Inputs())) {
        MakeVisible(input, instruction);
      }
    }
  }

  // Where the first block has another name for a value, and may change it, the
  // second one reads a copy.
  void MakeVisible(Operand* value, Instruction* reader) {
    // Nothing to do for a value without a producer or one that is made inside the merged block.
    if (value->producer() == nullptr ||
        IsSurroundingOrSameBlock(first_, GetProducerBlock(value))) {
      return;
    }
    const int import = FindInputIndex(first_, value);
    if (import >= GetBlockImportIndex(first_) && reader != first_end_ &&
        first_->Output(import)->IsRegister()) {
      Operand* const copy = CopyToRegister(first_, value);
      ReplaceOperandIf(value, copy, [this](const Instruction* consumer) {
        return IsSurroundingBlock(first_, consumer);
      });
      value = copy;
    }
    ImportForConsumer(value, reader);
  }

  void MoveDependencies() {
    // What came before or after the second block has to come before or after the merged one. None
    // of these inputs stems from the first end, as CanMerge has refused that, so the block does
    // not wait for itself.
    for (Operand* input : std::vector<Operand*>(second_->Inputs())) {
      if (!input->IsData() && input->producer() != nullptr) {
        ImportIntoBlock(first_, input);
      }
    }
    for (Operand* output : std::vector<Operand*>(second_end_->Outputs())) {
      if (output->IsData()) continue;
      const std::vector<Instruction*> consumers(output->consumers().begin(),
                                                output->consumers().end());
      for (Instruction* consumer : consumers) {
        AddDependency(output->DependencyType(), first_end_, consumer);
      }
    }
    RemoveDependencyOutputs(second_end_);
  }

  Program* const program_;
  Instruction* const first_;
  Instruction* const first_end_;
  Instruction* const second_;
  Instruction* const second_end_;
};

}  // namespace

void LoopMerging::Translate() {
  program_->RenumberInstructions();
  if (!MergeBlocksIn(nullptr)) return;
  // What the second of two blocks reads may be computed behind the first one.
  ScheduleInstructions(/*processor=*/{}, /*options=*/{}, program_);
}

bool LoopMerging::MergeBlocksIn(const Instruction* block) {
  std::vector<Instruction*> starts;
  for (Instruction* instruction : program_->instructions()) {
    if (instruction->IsBlockStart() && instruction->block_head() == block) {
      starts.push_back(instruction);
    }
  }
  bool has_merged = false;
  Instruction* last = nullptr;
  // After a merge, the last block stays and may take the next neighbour as well, so three equal
  // loops become one. A block that does not fit becomes the last one itself, and later blocks are
  // compared with it alone.
  for (Instruction* start : starts) {
    if (last != nullptr && CanMerge(last, start)) {
      BlockMerger(last, start).Merge();
      program_->RenumberInstructions();
      has_merged = true;
      continue;
    }
    last = start;
  }
  // Gathered anew, since merged starts are gone. Going down only now lets the inner blocks of two
  // merged ones meet as neighbours.
  starts.clear();
  for (Instruction* instruction : program_->instructions()) {
    if (instruction->IsBlockStart() && instruction->block_head() == block) {
      starts.push_back(instruction);
    }
  }
  for (const Instruction* start : starts) {
    // The call stands on the left, or an earlier merge would skip it.
    has_merged = MergeBlocksIn(start) || has_merged;
  }
  return has_merged;
}

bool LoopMerging::CanMerge(Instruction* first, Instruction* second) {
  if (first->Opcode() != second->Opcode() ||
      !HaveSameCondition(first, second) || !CanRunEarlier(first, second)) {
    return false;
  }
  if (first->Opcode() != OPCODE_loop) return CanReadAcross(first, second);
  // Stricter than for ifs: the second loop needs the value after the last round, but merged it
  // would see the one of each round.
  return !DependencyAnalysis().DependsOn(second, GetBlockHandleTarget(first));
}

bool LoopMerging::HaveSameCondition(const Instruction* first,
                                    const Instruction* second) {
  const auto are_equal = [this](Operand* a, Operand* b) {
    return AreOperandsEqual(program_, a, b);
  };
  switch (first->Opcode()) {
    case OPCODE_loop:
      // Without a sign, a number below 0 is a large one.
      return (first->is_signed() == second->is_signed() ||
              HasConstantLoopBounds(first)) &&
             !ChangesItsRounds(first) && !ChangesItsRounds(second) &&
             are_equal(GetLoopStart(first), GetLoopStart(second)) &&
             are_equal(first->Input(kLoopLimit), second->Input(kLoopLimit)) &&
             are_equal(first->Input(kLoopStep), second->Input(kLoopStep));
    case OPCODE_if:
      return CommonCodeElimination(program_).AreOperandsEqual(first->Input(1),
                                                              second->Input(1));
    default:
      return false;
  }
}

}  // namespace korvane::translation
