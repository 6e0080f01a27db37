/*
 * Lets sheet transfers of a loop overlap with the work of neighbouring rounds. A load is issued
 * one round ahead, first before the loop and then at the end of each round; a store is waited for
 * at the top of the round after it. FindCandidates ranks the transfers, PipelineLoad or
 * PipelineStore rearranges each, and both use LeadThroughLoop to carry the awaited registers
 * across rounds and to put a last stall behind the loop. OrderStalls and OrderLaterLoops follow at
 * the end, because they need the complete lists of stalls.
 */
#include "korvane/compiler/translation/loop_pipelining.h"

#include <algorithm>
#include <iostream>

#include "base/check.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/loop_unrolling.h"
#include "korvane/compiler/translation/util/address_forms.h"
#include "korvane/compiler/translation/util/debug_output.h"
#include "korvane/compiler/translation/util/dependency_edges.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/instruction_cluster.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

// The same transfer for another round, with what it computes from the counter.
// Its outputs are new.
Instruction* CopyForRound(Instruction* transfer, Operand* counter,
                          Instruction* reference) {
  Instruction* const loop = transfer->block_head();
  InstructionCluster cluster(loop);
  cluster.AddWithProducers(transfer);
  OperandMap operands = {{loop->Output(kLoopCounter), counter}};
  // The transfer stands behind its producers in the cluster, so the last copy is its own. If it
  // reads sheet counter + 2 and the new counter is 1, the copy computes 3.
  return InsertClusterCopy(cluster, reference, &operands).back();
}

// Whether something in its block has to come first.
bool WaitsInBlock(const Instruction* instruction) {
  // A pipelined stall goes to the top of the round, ahead of the rest of the block, so it must not
  // depend on anything there. Data inputs do not count, since LeadThroughLoop gives the stall new
  // ones.
  return std::any_of(
      instruction->Inputs().begin(), instruction->Inputs().end(),
      [instruction](const Operand* input) {
        return !input->IsData() && input->producer() != nullptr &&
               input->producer()->block_head() == instruction->block_head();
      });
}

// Whether each round has a place of its own, where both transfers go.
bool StayInRound(const Instruction* loop, const Instruction* a,
                 const Instruction* b) {
  // All three coordinates must agree, and at least one must change with the loop. A store and a
  // load at the counter pass. A load at counter - 1 does not: it reads what the round before has
  // stored.
  bool moves = false;
  for (const int input : {IO_INPUT_X, IO_INPUT_Y, IO_INPUT_Z}) {
    const OffsetOperand place = DecomposeOffsetOperand(a->Input(input));
    const OffsetOperand other = DecomposeOffsetOperand(b->Input(input));
    if (place.base != other.base || place.offset != other.offset) return false;
    moves = moves || IsLoopDependent(loop, a->Input(input));
  }
  return moves;
}

// Two constants such as 0 and 1 prove it. A component that is only known at run time counts as
// possibly the same.
bool AreDifferentComponents(const Instruction* a, const Instruction* b) {
  return a->HasConstantInput(IO_INPUT_Z) && b->HasConstantInput(IO_INPUT_Z) &&
         a->ReadConstantInput(IO_INPUT_Z) != b->ReadConstantInput(IO_INPUT_Z);
}

bool HasDependencyOutput(const Instruction* instruction) {
  return std::any_of(instruction->Outputs().begin(),
                     instruction->Outputs().end(),
                     [](const Operand* output) { return !output->IsData(); });
}

// Whether something has to come later in the same round, which ends there.
bool IsAwaitedInRound(const Instruction* instruction, const Instruction* end) {
  for (const Operand* output : instruction->Outputs()) {
    if (output->IsData()) continue;
    for (const Instruction* consumer : output->consumers()) {
      if (consumer != end) return true;
    }
  }
  return false;
}

bool WritesRegisters(const Instruction* instruction) {
  return std::any_of(
      instruction->Outputs().begin(), instruction->Outputs().end(),
      [](const Operand* output) { return output->IsRegister(); });
}

}  // namespace

// A load issued a round early could overtake a store whose data it needs, and a store awaited a
// round late could be read too soon. So this looks for the opposite kind of transfer, in nested
// blocks too, on a buffer that both may use. Two loads or two stores are not compared.
bool LinksRounds(const Instruction* loop, const Instruction* transfer) {
  const Opcode counterpart =
      transfer->Opcode() == OPCODE_ldsheet ? OPCODE_stsheet : OPCODE_ldsheet;
  const std::vector<int64_t> buffers = GetCandidateBufferIndices(transfer);
  const Instruction* const end = GetBlockHandleTarget(loop);
  for (const Instruction* i = loop; i != end;
       i = loop->program()->NextInstruction(i)) {
    if (i->Opcode() != counterpart) continue;
    const std::vector<int64_t> others = GetCandidateBufferIndices(i);
    if (std::find_first_of(buffers.begin(), buffers.end(), others.begin(),
                           others.end()) != buffers.end() &&
        !AreDifferentComponents(transfer, i) &&
        !StayInRound(loop, transfer, i)) {
      return true;
    }
  }
  return false;
}

void LoopPipelining::Translate() {
  CHECK(estimator_ != nullptr);
  // A loop that is already set is kept. Without one, and without a traversal loop in the program,
  // nothing changes.
  if (loop_ == nullptr) loop_ = FindTraversalLoop(*program_, 0);
  if (loop_ == nullptr) return;
  end_ = GetBlockHandleTarget(loop_);
  // FindCandidates takes the differences of these numbers for time.
  program_->RenumberInstructions();

  std::vector<Instruction*> pipelined;
  for (const Candidate& candidate : FindCandidates()) {
    Instruction* const transfer = candidate.transfer;
    Instruction* const stall = FirstConsumer(transfer);
    pipelined.push_back(stall);
    if (transfer->Opcode() == OPCODE_ldsheet) {
      PipelineLoad(transfer, stall);
    } else {
      PipelineStore(transfer, stall);
    }
    // The greatest benefit comes first, so the limit drops the least useful candidates.
    if (static_cast<int32_t>(pipelined.size()) >= options_.max_pipelined) break;
  }
  if (pipelined.empty()) return;
  OrderStalls(pipelined);
  OrderLaterLoops();
  program_->RenumberInstructions();
}

std::vector<LoopPipelining::Candidate> LoopPipelining::FindCandidates() {
  std::vector<Candidate> candidates;
  for (Instruction* transfer : program_->instructions()) {
    const bool is_load =
        options_.pipelines_loads && transfer->Opcode() == OPCODE_ldsheet;
    const bool is_store =
        options_.pipelines_stores && transfer->Opcode() == OPCODE_stsheet;
    if (transfer->block_head() != loop_ || (!is_load && !is_store) ||
        IsUnstalledIo(transfer) || WaitsInBlock(FirstConsumer(transfer)) ||
        LinksRounds(loop_, transfer)) {
      continue;
    }
    const int32_t place = transfer->sequence_number();
    // Each instruction counts as one unit of time, before a load or behind a store. With a latency
    // of 100, a load 30 instructions into the round has a benefit of 70, and so has a store 30
    // before the end. Below 0 the transfer stays as it is.
    const int32_t time = is_load ? place - loop_->sequence_number()
                                 : end_->sequence_number() - place;
    const int32_t latency = estimator_->Latency(transfer);
    const int32_t benefit = latency - time;
    if (ShowsDebugOutput()) {
      std::cout << "Benefit for " << *transfer << ": " << benefit;
      if (is_load) std::cout << " (latency " << latency << ")";
      std::cout << "\n";
    }
    const Instruction* const stall = FirstConsumer(transfer);
    // The stall of a store will wait for the round before, so nothing in this round may read its
    // outputs or wait for it, except the end.
    if (benefit >= 0 &&
        (is_load ? DependsOnCounterOnly(transfer)
                 : !WritesRegisters(stall) && !IsAwaitedInRound(stall, end_))) {
      candidates.push_back({benefit, transfer});
    }
  }
  // Stable, so that transfers of equal benefit keep their program order.
  std::stable_sort(candidates.begin(), candidates.end(),
                   [](const Candidate& a, const Candidate& b) {
                     return a.benefit > b.benefit;
                   });
  return candidates;
}

// Whether another round's sheet can be told beforehand.
bool LoopPipelining::DependsOnCounterOnly(const Instruction* load) const {
  Operand* const counter = loop_->Output(kLoopCounter);
  // Who looks at sheets before the loop knows them by their distance.
  if (DecomposeOffsetOperand(load->Input(IO_INPUT_X)).base != counter) {
    return false;
  }
  // An input passes if it is affine in the counter, if it does not depend on the loop, or if its
  // producer can be hoisted by itself. Other values that the loop carries fail, because their next
  // state is known only after the round.
  for (const Operand* input : load->Inputs()) {
    AffineExpression expression;
    expression.base = counter;
    if (!MatchAffineExpression(*program_, input, &expression) &&
        (!input->IsData() ||
         (IsLoopDependent(loop_, input) &&
          (input->producer() == loop_ ||
           !IsHoistable(input->producer(), /*with_producers=*/false))))) {
      return false;
    }
  }
  return true;
}

// In a loop from 0 to 4 by 1 that loads the sheet of its counter, the copy before the loop loads
// sheet 0, and rounds 0 to 3 load sheets 1 to 4 at their end. No round uses sheet 4, so its load
// can be switched off by predicates_prefetch, but the last stall still waits for it.
void LoopPipelining::PipelineLoad(Instruction* load, Instruction* stall) {
  Instruction* const first =
      CopyForRound(load, loop_->Input(kLoopCounter), loop_);
  // The first load stands before the loop and has to wait for all that the loop waits for.
  CopyDependencyInputs(loop_, first, /*filter=*/false);
  Operand* const next_counter = Emitter(end_, loop_->modifiers())(
      OPCODE_add, {loop_->Output(kLoopCounter), loop_->Input(kLoopStep)});
  Instruction* const next = CopyForRound(load, next_counter, end_);
  if (options_.predicates_prefetch) EnableIfNotLast(next, next_counter);

  // What had to follow the load now follows the stall, at the top of the round.
  if (HasDependencyOutput(load)) {
    program_->MoveInstructionAfter(loop_, stall);
    MoveDependencyOutputs(load, stall);
  }
  // What the last round's sheet is read by must not see the next one.
  for (const Operand* output : stall->Outputs()) {
    const std::vector<Instruction*> readers(output->consumers().begin(),
                                            output->consumers().end());
    for (Instruction* reader : readers) {
      // The next load fills the same registers, so it has to wait for each reader. The end comes
      // after it anyway.
      if (reader != end_) AddGenericDependency(reader, next);
    }
  }
  // Needs the old load, whose outputs tell which inputs of the stall it fills. Hence the load is
  // removed only afterwards, together with its producers.
  LeadThroughLoop(load, first, next, stall);
  RemoveInstruction(load, /*recursive=*/true);
}

void LoopPipelining::PipelineStore(Instruction* store, Instruction* stall) {
  // The first round waits for one that stores nothing.
  std::vector<Operand*> inputs;
  // The place of a store may come from the counter, which does not exist before the loop, so the
  // coordinates become constants. Inputs that are not replaced here are taken from the store
  // itself.
  for (int i = 0; i < store->GetNumDataInputs(); ++i) {
    Operand* input = store->Input(i);
    if (i == IO_INPUT_ENABLE) {
      input = CreateConstantOperand(OPERAND_CONSTANT_ScalarPredicateConstant);
    } else if (i >= IO_INPUT_X && i <= IO_INPUT_Z) {
      input = CreateConstantOperand(OPERAND_CONSTANT_Zero);
    } else if (i >= IO_INPUT_EXTRA) {
      input = CreateNull();
    }
    inputs.push_back(input);
  }
  // Needed for its interlock, which the stall of the first round reads.
  Instruction* const first =
      Emitter(loop_, store->modifiers())
          .EmitInto(CreateInterlockOperand(), OPCODE_stsheet, inputs);
  CopyDependencyInputs(loop_, first, /*filter=*/false);

  // The store is not copied but serves as its own next transfer: its interlock passes through the
  // end of the loop to the stall of the following round.
  program_->MoveInstructionAfter(loop_, stall);
  LeadThroughLoop(store, first, store, stall);
}

// The stall in the loop waits for the transfer of the round before, a new one
// behind it for the last. Until then, nobody may touch the registers of either.
void LoopPipelining::LeadThroughLoop(const Instruction* transfer,
                                     const Instruction* first,
                                     const Instruction* next,
                                     Instruction* stall) {
  Instruction* const last_stall = CreateInstruction(loop_, OPCODE_stall);
  last_stall->set_source_line(stall->source_line());
  last_stall->set_modifiers(stall->modifiers());
  const int count = stall->GetNumDataInputs();
  for (int i = 0; i < count; ++i) {
    Operand* const waited_for = stall->Input(i);
    if (!waited_for->IsRegister()) continue;
    const RegisterType type = waited_for->RegisterType();
    // Data arrive in the register that the transfer was told, whatever the loop
    // calls it by then.
    const int64_t number = waited_for->Index();
    const int output = FindOutputIndex(transfer, waited_for);
    // An input that the transfer does not put out, such as data that a store reads, has no
    // counterpart before the loop. A 0 fills its register on the way into the first round.
    Operand* const before =
        output >= 0 ? first->Output(output)
                    : EmitMove(loop_, program_->GetConstantOperand(0),
                               CreateOperand(type));
    Operand* const bottom = output >= 0 ? next->Output(output) : waited_for;
    // This value lands in the register that the stall still waits for, so its writer has to come
    // after the stall.
    Instruction* const writer = bottom->producer();
    if (writer != nullptr && writer != stall && writer->block_head() == loop_) {
      AddGenericDependency(stall, writer);
    }
    // One register for four operands: if the number is 7, the value before the loop, the one
    // inside, the one at the bottom and the one behind the loop all have index 7.
    Operand* const inside = CreateOperand(type, number);
    Operand* const behind = CreateOperand(type, number);
    before->SetIndex(number);
    bottom->SetIndex(number);
    AddBlockImportExport(loop_, before, inside);
    AddBlockImportExport(end_, bottom, behind);
    // From here on the stall reads what entered the round, no longer what the transfer puts out in
    // the same round.
    SetInput(stall, i, inside);
    last_stall->AddInput(behind);
  }
  program_->AttachInstruction(end_, last_stall);
  last_stalls_.push_back(last_stall);
}

void LoopPipelining::EnableIfNotLast(Instruction* prefetch,
                                     Operand* next_counter) {
  Operand* const enable = prefetch->Input(IO_INPUT_ENABLE);
  // A load that is switched off by a constant needs no further condition.
  if (prefetch->ReadConstantInputOr(IO_INPUT_ENABLE, 1) == 0) return;
  // Computed once, in front of the first prefetch. Later ones are inserted behind it, right before
  // the end, and share it. With limit 4 and step 1, round 3 has a next counter of 4, so 4 < 4
  // fails and the prefetch is off.
  if (is_not_last_ == nullptr) {
    is_not_last_ = Emitter(prefetch, loop_->modifiers())(
        OPCODE_slt, {next_counter, loop_->Input(kLoopLimit)});
  }
  Operand* condition = is_not_last_;
  // A load with a condition of its own keeps it, and both must hold.
  if (!enable->IsConstant()) {
    condition = Emitter(prefetch, {})(OPCODE_pand, {enable, condition});
  }
  SetInput(prefetch, IO_INPUT_ENABLE, condition);
}

// Transfers end in their order: first those of the round before.
void LoopPipelining::OrderStalls(const std::vector<Instruction*>& pipelined) {
  std::vector<Instruction*> others;
  for (Instruction* instruction : program_->instructions()) {
    if (instruction->Opcode() == OPCODE_stall &&
        instruction->block_head() == loop_ &&
        std::find(pipelined.begin(), pipelined.end(), instruction) ==
            pipelined.end()) {
      others.push_back(instruction);
    }
  }
  if (others.empty()) return;
  // With one instruction in the middle, each stall needs a single dependency: 3 pipelined and 4
  // other stalls take 7 instead of 12.
  Instruction* const between = CreateInstruction(nullptr, OPCODE_memdep);
  program_->AttachInstruction(loop_, between);
  for (Instruction* stall : pipelined) {
    // Moved one by one to the same spot, the stalls end up in the order in which they were
    // pipelined.
    program_->MoveInstructionBefore(between, stall);
    AddGenericDependency(stall, between);
  }
  for (Instruction* stall : others) AddGenericDependency(between, stall);
}

// Later loops in the same block may start only when the last transfers are done. Loops nested in
// them wait along with them, so they are passed over. The instruction in the middle is made when
// the first such loop turns up, and without one nothing is added.
void LoopPipelining::OrderLaterLoops() {
  Instruction* between = nullptr;
  for (Instruction* i = program_->NextInstruction(end_); i != nullptr;
       i = program_->NextInstruction(i)) {
    if (i->Opcode() != OPCODE_loop || i->block_head() != loop_->block_head()) {
      continue;
    }
    if (between == nullptr) {
      between = CreateInstruction(loop_, OPCODE_memdep);
      for (Instruction* stall : last_stalls_) {
        AddGenericDependency(stall, between);
      }
    }
    AddGenericDependency(between, i);
  }
  if (between == nullptr) return;
  // Each stall was put right behind the loop: the first one comes last.
  program_->InsertInstruction(program_->NextInstruction(last_stalls_.front()),
                              between);
}

}  // namespace korvane::translation
