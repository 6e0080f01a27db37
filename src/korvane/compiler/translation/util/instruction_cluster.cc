/*
 * Shifts part of a loop's work by one round. A HoistCluster takes instructions together with what
 * they read and computes at the end of a round what the next one needs, with a copy in front of
 * the loop for the first round. A SinkCluster takes them together with all that read them and does
 * at the start of a round what the previous one left, with a copy behind the loop for the last
 * round. TryAdd() fills a cluster, then Move() changes the program, using the values that cross
 * the cluster's border. Transfers that would belong to a round outside the loop are disabled by
 * predicates.
 */
#include "korvane/compiler/translation/util/instruction_cluster.h"

#include <algorithm>
#include <map>

#include "base/check.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/address_forms.h"
#include "korvane/compiler/translation/util/dependency_edges.h"
#include "korvane/compiler/translation/util/emitter.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

// The transfer that a stall waits for, or what else writes the value.
Instruction* FindWriter(const Operand* value) {
  // The value must have a producer. A stall only waits for its transfer, so whoever must come
  // before the write has to come before the transfer.
  Instruction* const producer = value->producer();
  return producer->Opcode() == OPCODE_stall ? producer->Input(0)->producer()
                                            : producer;
}

void EnableOnlyIf(Operand* condition, Instruction* transfer) {
  if (!IsSheetIo(transfer)) return;
  Operand* const enable = transfer->Input(IO_INPUT_ENABLE);
  // A constant 0 keeps the transfer off, and any other constant gives way to the condition. A
  // predicate is combined with it by a pand in front of the transfer, so the condition has to be
  // computed before that.
  if (enable->IsConstant()) {
    if (transfer->ReadConstantInput(IO_INPUT_ENABLE) == 0) return;
    SetInput(transfer, IO_INPUT_ENABLE, condition);
  } else {
    SetInput(transfer, IO_INPUT_ENABLE,
             Emitter(transfer, {})(OPCODE_pand, {enable, condition}));
  }
}

// Loads that choose a register by its number know only this round's.
bool ReadsRegistersByNumber(const Instruction* instruction) {
  return instruction->Opcode() == OPCODE_vlddm ||
         instruction->Opcode() == OPCODE_vldpm;
}

// In front of a loop, for a round that stores nothing but reads registers like
// all others.
Operand* CreateFirstValue(Instruction* loop, const Operand& value) {
  const RegisterType type = value.RegisterType();
  return IsInMemory(&value) || value.IsPredicate()
             ? Emitter(loop, {}).Into(type, OPCODE_def, {})
             : EmitMove(loop, CreateNumber(0), CreateOperand(type));
}

}  // namespace

// --- InstructionCluster

void InstructionCluster::Add(Instruction* instruction) {
  // The index keeps out duplicates, while the list keeps the order of adding, which Truncate()
  // depends on.
  if (index_.insert(instruction).second) members_.push_back(instruction);
}

void InstructionCluster::AddWithProducers(Instruction* instruction) {
  CHECK(instruction->block_head() == block_) << *instruction;
  if (Contains(instruction)) return;
  // Goes backwards through the block and adds producers before their readers. It stops at what
  // comes from outside: values without producer, outputs of the block's start, positions and
  // imports. A producer in any other block fails the check above.
  for (const Operand* input : instruction->Inputs()) {
    Instruction* const producer = input->producer();
    if (producer == nullptr || producer == block_ || input->IsPosition() ||
        (block_ != nullptr && block_->HasInput(input))) {
      continue;
    }
    AddWithProducers(producer);
  }
  Add(instruction);
}

void InstructionCluster::SortByProgramOrder() {
  if (members_.empty()) return;
  // Earlier insertions may have left the sequence numbers out of date.
  members_.front()->program()->RenumberInstructions();
  std::sort(members_.begin(), members_.end(),
            [](const Instruction* a, const Instruction* b) {
              return a->sequence_number() < b->sequence_number();
            });
}

// Has one entry for each input, so a member that reads a value twice appears twice. Constants and
// dependencies are included. Since the list is a copy, callers may change the inputs while they go
// through it.
std::vector<InstructionCluster::Use> InstructionCluster::LiveIns() const {
  std::vector<Use> uses;
  for (Instruction* member : members_) {
    for (Operand* input : member->Inputs()) {
      if (!Contains(input->producer())) uses.push_back({input, member});
    }
  }
  return uses;
}

std::vector<InstructionCluster::Use> InstructionCluster::LiveOuts() const {
  std::vector<Use> uses;
  for (const Instruction* member : members_) {
    for (Operand* output : member->Outputs()) {
      for (Instruction* consumer : output->consumers()) {
        if (!Contains(consumer)) uses.push_back({output, consumer});
      }
    }
  }
  return uses;
}

// The copies are not linked into the program. The map tells what to read in place of an input, and
// receives the copy of each data output. Members have to be sorted with producers first, or a copy
// would read the original's result.
std::list<Instruction*> InstructionCluster::Clone(const Instruction* reference,
                                                  OperandMap* operands) const {
  std::list<Instruction*> copies;
  for (const Instruction* member : members_) {
    Instruction* const copy = CreateInstruction(reference, member->Opcode());
    copy->set_source_line(member->source_line());
    copy->set_modifiers(member->modifiers());
    for (Operand* input : member->Inputs()) {
      // Dependencies are left out, because the copies run at another place. Callers add those that
      // matter there.
      if (!input->IsData()) continue;
      const auto mapped = operands->find(input);
      copy->AddInput(mapped == operands->end() ? input : mapped->second);
    }
    for (const Operand* output : member->Outputs()) {
      if (!output->IsData()) continue;
      Operand*& result = (*operands)[output];
      // An operand that the caller has put into the map is written if nothing produces it yet.
      // Otherwise a new one is made, so that none gets two producers.
      if (result == nullptr || result->producer() != nullptr) {
        result = output->IsRegister()
                     ? CreateOperand(output->RegisterType())
                     : CreateConstantOperand(output->ConstantType());
      }
      copy->AddOutput(result);
    }
    copies.push_back(copy);
  }
  return copies;
}

// Takes back what was added last. That holds only as long as the members haven't been sorted, and
// the size must not exceed the current one.
void InstructionCluster::Truncate(size_t size) {
  for (size_t i = size; i < members_.size(); ++i) index_.erase(members_[i]);
  members_.resize(size);
}

std::ostream& operator<<(std::ostream& stream,
                         const InstructionCluster& cluster) {
  if (cluster.block() == nullptr) {
    stream << "## Instruction Cluster for top-level\n";
  } else {
    stream << "## Instruction Cluster for loop: " << cluster.block()->ToString()
           << "\n";
  }
  for (const Instruction* member : cluster.members()) {
    stream << "  " << member->ToString() << "\n";
  }
  return stream;
}

// --- LoopCluster

LoopCluster::LoopCluster(Instruction* loop)
    : InstructionCluster(loop), end_(GetBlockHandleTarget(loop)) {
  CHECK_EQ(loop->Opcode(), OPCODE_loop) << *loop;
}

bool LoopCluster::TryAdd(Instruction* instruction) {
  CHECK(instruction->block_head() == loop()) << *instruction;
  const size_t size = members().size();
  if (Accept(instruction)) return true;
  // Accept() adds members while it still searches, so a refusal leaves some behind. Those accepted
  // by earlier calls stay.
  Truncate(size);
  return false;
}

bool LoopCluster::IsCounter(const Operand* operand) const {
  const Operand* const counter = loop()->Output(kLoopCounter);
  // A position can be represented by several operands, so its index has to be compared as well.
  return operand == counter ||
         (operand->IsPosition() && operand->IsScalar() &&
          counter->IsPosition() && operand->Index() == counter->Index());
}

// Returns the place among the outputs of the loop's start, or -1 for other values. The same index
// leads to the initial value among the loop's inputs and to the next one at its end.
int LoopCluster::FindLoopOutput(const Operand* operand) const {
  if (IsCounter(operand)) return kLoopCounter;
  return operand->producer() == loop() ? FindOutputIndex(loop(), operand) : -1;
}

bool LoopCluster::IsMovable(const Instruction* instruction) const {
  return instruction->block_head() == loop() && !IsBlockBoundary(instruction) &&
         instruction->Children().empty() &&
         !ReadsRegistersByNumber(instruction) &&
         // The position of a lane moves with the processor.
         std::none_of(instruction->Inputs().begin(),
                      instruction->Inputs().end(), [](const Operand* input) {
                        return input->IsPosition() && !input->IsScalar();
                      });
}

// --- HoistCluster

bool HoistCluster::Accept(Instruction* instruction) {
  if (Contains(instruction)) return true;
  if (!IsMovable(instruction)) return false;
  // Added before its producers are looked at, so that the recursion doesn't come back to it.
  // Dependencies count as inputs too: what a member waits for in this loop has to move along.
  Add(instruction);
  for (const Operand* input : instruction->Inputs()) {
    if (input->producer() == nullptr || FindLoopOutput(input) >= 0 ||
        GetProducerBlock(input) != loop()) {
      continue;
    }
    if (!Accept(input->producer())) return false;
  }
  // Along an image, only these places are known before the loop.
  if (instruction->Opcode() == OPCODE_ldsheet &&
      loop()->Output(kLoopCounter)->IsPosition()) {
    const Operand* const x =
        DecomposeOffsetOperand(instruction->Input(IO_INPUT_X)).base;
    if (x == nullptr || !IsCounter(x)) return false;
  }
  // A value read by the end of a block already goes on to another round or place. Computed a round
  // ahead, it would arrive there one round too early.
  return std::none_of(instruction->Outputs().begin(),
                      instruction->Outputs().end(), HasBlockEndConsumer);
}

// For a loop from 0 to 4 with step 1, the copy in front works for counter 0. The members at the
// end of rounds 0, 1 and 2 work for 1, 2 and 3, and in round 3 the comparison 4 < 4 turns their
// transfers off.
void HoistCluster::Move() {
  SortByProgramOrder();
  CopySharedAddresses();
  Program* const program = loop()->program();
  OperandMap first_values;
  for (const Use& use : LiveIns()) {
    const int index = FindLoopOutput(use.value);
    // In front of the loop, the first round reads the loop's initial values instead of its
    // outputs. Clone() then adds the results of the copies to the same map, where CarryResults()
    // finds them.
    if (index >= 0) first_values[use.value] = loop()->Input(index);
  }
  const std::list<Instruction*> first_round = Clone(loop(), &first_values);
  for (Instruction* copy : first_round) {
    // The copies run before the loop, so they can't rely on the loop's own waiting.
    CopyDependencyInputs(loop(), copy, /*filter=*/true);
  }
  program->InsertInstructionListBefore(loop(), first_round);
  CarryResults(first_values);

  const Emitter emit(end(), loop()->modifiers());
  Operand* const next_counter = emit(
      OPCODE_add, {loop()->Output(kLoopCounter), loop()->Input(kLoopStep)});
  Operand* const has_next =
      emit(OPCODE_slt, {next_counter, loop()->Input(kLoopLimit)});
  ReadNextValues(next_counter);
  for (Instruction* member : members()) {
    // From here on the members stand behind the readers of their old results, as the dependencies
    // from CarryResults() demand. Those that are no transfers still run in the last round.
    program->MoveInstructionBefore(end(), member);
    EnableOnlyIf(has_next, member);
  }
}

// Others compute the addresses again that they share with members. A carried
// value wouldn't tell how far it lies from the counter.
void HoistCluster::CopySharedAddresses() {
  InstructionCluster addresses(loop());
  for (Instruction* member : members()) {
    const bool is_address =
        (member->Opcode() == OPCODE_add || member->Opcode() == OPCODE_sub) &&
        member->Outputs().front()->IsScalar() &&
        std::all_of(member->Inputs().begin(), member->Inputs().end(),
                    [&](const Operand* input) {
                      return !input->IsData() || !Contains(input->producer()) ||
                             addresses.Contains(input->producer());
                    });
    if (is_address) addresses.Add(member);
  }
  if (addresses.members().empty()) return;
  OperandMap own;
  Instruction* const first = loop()->program()->NextInstruction(loop());
  std::list<Instruction*> copies = addresses.Clone(first, &own);
  loop()->program()->InsertInstructionListBefore(first, copies);
  // Say a load and an instruction outside both read counter + 4. The latter gets its own sum at
  // the top of the loop, and the member's sum can move without a register that carries it.
  for (const Use& use : LiveOuts()) {
    const auto copy = own.find(use.value);
    if (copy != own.end()) ReplaceInput(use.reader, use.value, copy->second);
  }
  // Backwards, because removing a copy may take away the last reader of one before it.
  for (; !copies.empty(); copies.pop_back()) {
    const auto& results = copies.back()->Outputs();
    if (std::all_of(results.begin(), results.end(), [](const Operand* result) {
          return result->consumers().empty();
        })) {
      RemoveInstruction(copies.back());
    }
  }
}

// Others read what the round before has made for them.
void HoistCluster::CarryResults(const OperandMap& first_results) {
  OperandMap carried;
  for (const Use& use : LiveOuts()) {
    if (use.value->IsData()) {
      Operand*& top = carried[use.value];
      // The first reader of a value creates its way through the loop: the copy's result enters at
      // the start, the member's result at the end. Further readers share that.
      if (top == nullptr) {
        const RegisterType type = use.value->RegisterType();
        top = CreateOperand(type);
        AddBlockImportExport(loop(), first_results.at(use.value), top);
        AddBlockImportExport(end(), use.value, CreateOperand(type));
      }
      ReplaceInput(use.reader, use.value, top);
    } else {
      // What the reader waited for now happens in the round before, or in front of the loop.
      RemoveInput(use.reader, use.value);
    }
    // The next value may come into the same place.
    AddGenericDependency(use.reader, FindWriter(use.value));
  }
}

void HoistCluster::ReadNextValues(Operand* next_counter) {
  for (Instruction* member : members()) {
    // One by one: the next value of one may be what another one is now.
    for (int i = 0; i < static_cast<int>(member->Inputs().size()); ++i) {
      const Operand* const value = member->Input(i);
      const int index = FindLoopOutput(value);
      if (index < 0 || !value->IsData()) continue;
      // Exchanges this input alone. If a member reads {a, b} and the round ends by swapping them,
      // the result is {b, a}. Replacing by value would turn it into {b, b} and then {a, a}.
      SetInput(member, i,
               index == kLoopCounter ? next_counter : end()->Input(index));
    }
  }
}

// --- SinkCluster

bool SinkCluster::Accept(Instruction* instruction) {
  if (Contains(instruction)) return true;
  const Operand* const step = loop()->Input(kLoopStep);
  // The step has to be a constant or a symbol because ReadPreviousValues() subtracts it from sums
  // of that kind.
  if (!IsMovable(instruction) || (!step->IsConstant() && !step->IsSymbol())) {
    return false;
  }
  Add(instruction);
  for (const Operand* output : instruction->Outputs()) {
    for (Instruction* consumer : output->consumers()) {
      // Goes forward through the readers, as none of them may stay behind in the round that a
      // member leaves. The end of the loop is the one exception, under the conditions of
      // CanLeaveLoop().
      if (consumer == end() ? !CanLeaveLoop(output) : !Accept(consumer)) {
        return false;
      }
    }
  }
  for (const Operand* input : instruction->Inputs()) {
    // Of the loop's outputs that follow its handle, a member may read only the counter, whose
    // previous value can be computed.
    if (FindLoopOutput(input) > kLoopCounter) return false;
  }
  if (instruction->Opcode() != OPCODE_stsheet) return true;
  const Operand* const x =
      SumWithSymbols(instruction->Input(IO_INPUT_X), nullptr).base();
  return x != nullptr && IsCounter(x);
}

// Only as a single value, if the first round finds nothing there yet, and
// nobody reads it behind the loop.
bool SinkCluster::CanLeaveLoop(const Operand* value) const {
  // One index serves for the value at the end, its initial value and its result behind the loop.
  const int index = FindInputIndex(end(), value);
  const Instruction* const initial = loop()->Input(index)->producer();
  const auto& readers = end()->Output(index)->consumers();
  const auto& results = end()->Inputs();
  // It must occur once because ReplaceCarriedResults() looks up a single place for it.
  return value->IsData() && initial != nullptr &&
         initial->Opcode() == OPCODE_def &&
         std::count(results.begin(), results.end(), value) == 1 &&
         std::all_of(readers.begin(), readers.end(),
                     [](const Instruction* reader) {
                       return reader->Opcode() == OPCODE_undef;
                     });
}

// For a loop from 0 to 4 with step 1, the members at the start of round 0 are off, since 0 < 0
// fails. In rounds 1 to 3 they do the work of 0 to 2, and the copy behind the loop does that of 3.
void SinkCluster::Move() {
  SortByProgramOrder();
  Program* const program = loop()->program();
  Instruction* const first = program->NextInstruction(loop());
  // What comes behind the loop needs a place there.
  Instruction* const behind = CreateInstruction(loop(), OPCODE_memdep);
  program->AttachInstruction(end(), behind);

  // Has to come before the values are exchanged and the last round is copied, since it may change
  // what members read.
  ReplaceCarriedResults();
  OperandMap last_values = ReadPreviousValues(first, behind);
  AppendLastRound(behind, &last_values);
  RemoveInstruction(behind);

  // The counter can be a position, which has moved since the loop began.
  Operand* const has_previous = Emitter(first, loop()->modifiers())(
      OPCODE_slt, {GetLoopStart(loop()), loop()->Output(kLoopCounter)});
  for (Instruction* member : members()) {
    program->MoveInstructionBefore(first, member);
    EnableOnlyIf(has_previous, member);
  }
}

// The next round gets them from the members themselves.
void SinkCluster::ReplaceCarriedResults() {
  for (const Use& use : LiveOuts()) {
    // Accept() leaves no reader outside but the loop's end, so the value is found there. At the
    // start of the next round a member now writes what the loop would have handed over.
    const int index = FindInputIndex(end(), use.value);
    ReplaceAllUses(loop()->Output(index), use.value);
  }
}

// Returns what stands for these values behind the loop.
OperandMap SinkCluster::ReadPreviousValues(Instruction* first,
                                           Instruction* behind) {
  Operand* const step = loop()->Input(kLoopStep);
  struct Value {
    Operand* previous;
    Operand* last;
  };
  // Inputs that are the same sum of base, constants and symbols share one entry, and so one
  // computation at each place.
  std::map<SumWithSymbols, Value> values;
  OperandMap last_values;
  for (const Use& use : LiveIns()) {
    Instruction* const producer = use.value->producer();
    // What comes from outside the loop doesn't change between rounds and can be read as before.
    if (producer == nullptr || GetProducerBlock(use.value) != loop()) continue;
    if (!use.value->IsData()) {
      if (producer == loop()) continue;
      // Turns the edge around: at the start of the round, the member does the previous round's
      // work and has to come before this round's producer.
      RemoveInput(use.reader, use.value);
      AddGenericDependency(use.reader, producer);
      continue;
    }
    const SumWithSymbols value(use.value, use.reader);
    Operand* const base = value.base();
    const bool is_from_round = base != nullptr && base->producer() != nullptr &&
                               GetProducerBlock(base) == loop();
    const auto [known, is_new] = values.emplace(value, Value());
    if (is_new) {
      SumWithSymbols previous = value, last = value;
      if (base != nullptr && IsCounter(base)) {
        // For counter + 4 and step 1, a member in round 3 reads 3 + 4 - 1 = 6, the value of round
        // 2. Behind the loop, the counter has reached 4 if that is the limit, and 4 + 4 - 1 = 7
        // belongs to round 3.
        previous -= step;
        last.set_base(end()->Output(kLoopCounter));
        last -= step;
      } else if (is_from_round) {
        // Other bases are carried by the loop, and only the base: the constants and symbols are
        // added again after it. The first round gets a placeholder, as there is no round before
        // it.
        Operand* const before = CreateFirstValue(loop(), *base);
        previous.set_base(CreateOperand(base->RegisterType()));
        last.set_base(CreateOperand(base->RegisterType()));
        AddBlockImportExport(loop(), before, previous.base());
        AddBlockImportExport(end(), base, last.base());
      }
      known->second = {previous.Materialize(first), last.Materialize(behind)};
    }
    ReplaceInput(use.reader, use.value, known->second.previous);
    // The members read the previous value by now, so that is the key under which Clone() will look
    // for its replacement.
    last_values[known->second.previous] = known->second.last;
    // The next value may come into the same place.
    if (is_from_round && base->producer() != loop()) {
      AddGenericDependency(use.reader, base->producer());
    }
  }
  return last_values;
}

void SinkCluster::AppendLastRound(Instruction* behind,
                                  OperandMap* last_values) {
  std::vector<Instruction*> waiting;
  // Collected before the copies get their dependencies, or the copies themselves would appear
  // among those that wait for the loop.
  for (const Operand* output : end()->Outputs()) {
    if (output->IsData()) continue;
    waiting.insert(waiting.end(), output->consumers().begin(),
                   output->consumers().end());
  }
  const std::list<Instruction*> last_round = Clone(loop(), last_values);
  loop()->program()->InsertInstructionListBefore(behind, last_round);
  Instruction* previous = loop();
  for (Instruction* copy : last_round) {
    // Whoever waits for the end of a transfer need not wait for others to
    // begin.
    if (copy->Opcode() == OPCODE_stall) continue;
    // Ties the copies into a chain behind the whole loop, in program order.
    AddGenericDependency(previous, copy);
    previous = copy;
  }
  for (Instruction* consumer : waiting) {
    // Who waited for the loop now also waits for the end of the chain, and for the stalls, which
    // aren't part of it.
    AddGenericDependency(previous, consumer);
    for (Instruction* copy : last_round) {
      if (copy->Opcode() == OPCODE_stall) AddGenericDependency(copy, consumer);
    }
  }

  // A loop without rounds leaves nothing to finish: from 4 to 4, the comparison 4 < 4 turns the
  // transfers off. Needs at least one copy to stand in front of.
  Operand* const has_rounds = Emitter(last_round.front(), loop()->modifiers())(
      OPCODE_slt, {GetLoopStart(loop()), loop()->Input(kLoopLimit)});
  for (Instruction* copy : last_round) EnableOnlyIf(has_rounds, copy);
}

}  // namespace korvane::translation
