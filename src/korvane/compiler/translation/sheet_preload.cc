/*
 * Moves sheet loads out of loops: the load is repeated ahead of the loop for each value of the
 * counter, and inside the loop a choice among the loaded registers takes its place. Translate asks
 * CanPreload about all loads first, then lets Preload rewrite the accepted ones and verifies the
 * program. Preload relies on what CanPreload has established, above all exact loop bounds and a
 * component index that follows the counter.
 */
#include "korvane/compiler/translation/sheet_preload.h"

#include <algorithm>
#include <list>
#include <vector>

#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/bounds.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/address_forms.h"
#include "korvane/compiler/translation/util/buffer_use.h"
#include "korvane/compiler/translation/util/instruction_cluster.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/program_verification.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

// Others may need the sheet where it is.
bool MovesOnly(const Instruction* reader) {
  return reader->Opcode() == OPCODE_mmov || reader->Opcode() == OPCODE_shift;
}

}  // namespace

void SheetPreload::Translate() {
  // Gathered before anything changes, because Preload inserts and removes instructions of the list
  // that is walked here.
  std::vector<Instruction*> loads;
  for (Instruction* instruction : program_->instructions()) {
    if (instruction->Opcode() == OPCODE_ldsheet && CanPreload(*instruction)) {
      loads.push_back(instruction);
    }
  }
  for (Instruction* load : loads) Preload(load);
  VerifyProgram(*program_);
}

bool SheetPreload::CanPreload(const Instruction& load) const {
  const Instruction* const loop = load.block_head();
  if (loop == nullptr || !HasExactLoopBounds(loop)) return false;
  const Operand* const index = load.Input(IO_INPUT_Z);
  const Instruction& stall = *FirstConsumer(&load);
  // The range is the distance from the first index to the last, so the first sheet is not counted.
  // Indices 1 to 3 with one register per sheet give 2 * 1 = 2 registers. The index must also be
  // the counter plus something constant, or the counter could not select the sheet.
  if (program_->inferred_values().GetBounds(index).Range() *
              stall.GetNumDataOutputs() >
          max_registers_ ||
      SumWithSymbols(load.Input(IO_INPUT_Z), nullptr).base() !=
          loop->Output(kLoopCounter)) {
    return false;
  }
  // A store in the loop could change what a later round loads, and a load ahead of the loop would
  // miss it.
  BufferUse read;
  read.Add(&load);
  if (BufferUse(loop, GetBlockHandleTarget(loop)).ConflictsWith(read)) {
    return false;
  }
  // Apart from the index, the inputs must have the same value in all rounds and must exist before
  // the loop begins.
  for (int i = 0; i < static_cast<int>(load.Inputs().size()); ++i) {
    if (i != IO_INPUT_Z && IsLoopDependent(loop, load.Input(i))) return false;
  }
  return std::all_of(stall.Outputs().begin(), stall.Outputs().end(),
                     [](const Operand* output) {
                       return output->IsData() &&
                              std::all_of(output->consumers().begin(),
                                          output->consumers().end(), MovesOnly);
                     });
}

void SheetPreload::Preload(Instruction* load) const {
  Instruction* const loop = load->block_head();
  Instruction* const stall = FirstConsumer(load);
  Operand* const counter = loop->Output(kLoopCounter);
  const Bounds rounds = program_->inferred_values().GetBounds(counter);
  const auto first = static_cast<int64_t>(rounds.min);
  const auto last = static_cast<int64_t>(rounds.max);
  // Holds the stall, the load and what they need from inside the loop, such as the calculation of
  // the index.
  InstructionCluster cluster(loop);
  cluster.AddWithProducers(stall);

  // The stride lets one number choose among the sheets, whatever register of a
  // sheet is read.
  const int count = stall->GetNumDataOutputs();
  std::vector<RegisterVector> sheets(count, RegisterVector(count));
  Instruction* const vector = CreateInstruction(loop, OPCODE_declvec);
  // In each copy the counter is a plain number. Both bounds are rounds that take place, so the
  // last one is included.
  for (int64_t round = first; round <= last; ++round) {
    OperandMap operands = {{counter, CreateNumber(round)}};
    const std::list<Instruction*> copies = cluster.Clone(loop, &operands);
    for (Instruction* copy : copies) {
      // The copies now run before the loop, so they have to wait for what the loop itself waited
      // for.
      CopyDependencyInputs(loop, copy, /*filter=*/true);
    }
    program_->InsertInstructionListBefore(loop, copies);
    for (int i = 0; i < count; ++i) {
      Operand* const value = operands.at(stall->Output(i));
      sheets[i].Add(value);
      vector->AddInput(value);
    }
  }
  // Lists the registers round by round. With two registers per sheet, the vector is r0s0, r0s1,
  // r1s0, r1s1, and sheets[1] holds the second and fourth.
  program_->InsertInstruction(loop, vector);

  // Zero in the first round, then a step of count per round. For a counter that starts at 4 and
  // two registers per sheet, round 5 gives 5 * 2 - 8 = 2.
  Operand* const offset =
      CreateAddressCalculation(load, counter, count, -first * count);
  for (int i = 0; i < count; ++i) {
    Instruction* const choice =
        sheets[i].MakeLoadOrZero(load, load->modifiers(), offset);
    program_->InsertInstruction(load, choice);
    // The sheets are defined outside of the loop but read within it, so each has to be imported
    // for the choice.
    for (Operand* sheet : sheets[i].operands()) {
      ImportForConsumer(sheet, choice);
    }
    ReplaceAllUses(stall->Output(i), choice->Output(0));
  }
  // The stall goes first because it reads what the load returns.
  for (Instruction* transfer : {stall, load}) {
    RemoveDependencyOutputs(transfer);
    RemoveInstruction(transfer);
  }
}

}  // namespace korvane::translation
