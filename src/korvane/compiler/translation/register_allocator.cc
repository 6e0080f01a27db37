/*
 * Gives the values of a program their register numbers or memory slots, walking from the last
 * instruction to the first. Before the walk, Prepare adds copies and spills at blocks and at
 * instructions that reuse an input's register, then collects constraints and conflicts. At each
 * instruction the outputs free their registers, and inputs that aren't live yet get one. If the
 * register is taken, Evict moves its holder or sends it through memory, as the conflict policy
 * allows. The register files know who is live, and settled_ knows whose number others already rely
 * on. The functions at the end describe the registers for such a run.
 */
#include "korvane/compiler/translation/register_allocator.h"

#include <algorithm>
#include <iostream>
#include <limits>
#include <set>
#include <tuple>
#include <unordered_map>
#include <utility>

#include "absl/functional/function_ref.h"
#include "base/check.h"
#include "base/text_stream.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/core_memory_mapper.h"
#include "korvane/compiler/translation/util/debug_output.h"
#include "korvane/compiler/translation/util/dependency_edges.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

using common::hardware::StencilProcessorDescription;

// Between the instructions, for the moves that come in.
constexpr int32_t kNumberStep = 64;

// The order rests on the sequence numbers alone, so a new instruction needs its number before
// anybody compares it. The comparison is strict: an instruction doesn't come before itself.
bool ComesBefore(const Instruction* a, const Instruction* b) {
  return a->sequence_number() < b->sequence_number();
}

Instruction* FirstConsumer(const Operand* value) {
  // The value must have a consumer, because the end of an empty set can't be dereferenced. Callers
  // check that where it isn't given.
  return *std::min_element(value->consumers().begin(), value->consumers().end(),
                           ComesBefore);
}

bool HasConsumerBehind(const Operand* value, const Instruction* instruction) {
  return std::any_of(
      value->consumers().begin(), value->consumers().end(),
      [=](const Instruction* i) { return ComesBefore(instruction, i); });
}

// What defines the value or, if it comes later, reads it last before the
// instruction. Blocks around those that the instruction isn't in count as one.
Instruction* FindLastUseBefore(const Operand* value,
                               const Instruction* instruction) {
  Instruction* last = value->producer();
  for (Instruction* consumer : value->consumers()) {
    if (ComesBefore(consumer, instruction) && ComesBefore(last, consumer)) {
      last = consumer;
    }
  }
  for (;;) {
    Instruction* block = last->IsBlockStart() ? last : last->block_head();
    // The head of a block's end is its own start, so the block around lies one step further out.
    // Without this step, the end of a block that doesn't contain the instruction would lead back
    // to itself forever.
    if (last->IsBlockEnd()) block = block->block_head();
    if (IsSurroundingOrSameBlock(block, instruction->block_head())) return last;
    last = GetBlockHandleTarget(block);
  }
}

// From memory into a register, or the other way round.
bool IsMemoryMove(const Instruction* instruction) {
  return instruction != nullptr && instruction->Opcode() == OPCODE_mmov;
}

// Whether values can go from one register of this kind to another.
bool CanMove(const RegisterFile& file) {
  const ConflictPolicy policy = file.registers().conflict_policy;
  return policy == ConflictPolicy::kMoveOrSpill ||
         policy == ConflictPolicy::kMove;
}

// Places in memory. Nothing moves away from there.
bool HasSlots(const RegisterFile& file) {
  return file.registers().conflict_policy == ConflictPolicy::kFail;
}

// Where the values begin that a block has to leave in their registers: also
// what a loop counts, but not the condition of an if.
int FirstCarriedIndex(const Instruction* start) {
  return start->Opcode() == OPCODE_loop ? 1 : GetBlockImportIndex(start);
}

// What has to come before the writer of a register so that the reader does.
// Nothing may stand between a branch and its block: that is both of them or, if
// the writer lies in the block, nothing more.
Instruction* FindReaderToWaitFor(Instruction* reader,
                                 const Instruction* writer) {
  if (reader->Opcode() != OPCODE_vbranch) return reader;
  Instruction* const block = reader->Output(0)->consumers().front();
  if (!block->IsBlockStart()) return reader;
  return IsSurroundingBlock(block, writer) ? nullptr
                                           : GetBlockHandleTarget(block);
}

// A copy that a block gets must not take the register of the condition that its
// branch still reads.
Instruction* FindPlaceForCopy(Instruction* reader, const Operand& source) {
  if (source.RegisterType() != OPERAND_REGISTER_ScalarPredicate ||
      !IsBlockBoundary(reader)) {
    return reader;
  }
  // A block boundary reads the handle of its branch as input 1. The copy can only go before the
  // branch if its source is defined there already; else it stays right before the reader.
  Instruction* const branch = reader->Input(1)->producer();
  return branch != nullptr && branch->Opcode() == OPCODE_vbranch &&
                 ComesBefore(source.producer(), branch)
             ? branch
             : reader;
}

// How many free numbers lie beside each other around each of them; 0 for
// others.
std::vector<int32_t> MeasureGaps(int32_t count,
                                 absl::FunctionRef<bool(int32_t)> is_free) {
  std::vector<int32_t> gaps(count);
  for (int32_t begin = 0; begin < count; ++begin) {
    int32_t end = begin;
    while (end < count && is_free(end)) ++end;
    // For count 6 with 1, 2 and 4 free, the result is 0, 2, 2, 0, 1, 0. The loop goes on behind
    // the number at which a gap ended, as that one is known to be taken.
    std::fill(gaps.begin() + begin, gaps.begin() + end, end - begin);
    begin = end;
  }
  return gaps;
}

// The ids of values whose halo somebody reads.
std::unordered_set<int32_t> FindNeededHalos(const Program& program) {
  std::unordered_set<int32_t> needed;
  std::vector<const Operand*> waiting;
  const auto need = [&](const Operand* value) {
    // The insertion succeeds once for each id, so each value waits at most once and the search
    // ends even where loops feed values back to themselves.
    if (value->IsRegister() && value->HasHalo() &&
        needed.insert(value->id()).second) {
      waiting.push_back(value);
    }
  };
  for (const Instruction* instruction : program.instructions()) {
    if (IsNeighbourRead(instruction)) need(instruction->Input(0));
  }
  while (!waiting.empty()) {
    const Operand* const value = waiting.back();
    waiting.pop_back();
    const Instruction* const producer = value->producer();
    if (producer == nullptr) continue;
    if (!IsBlockBoundary(producer)) {
      // What an ordinary instruction computes in the halo depends on the halos of its inputs, so
      // the need passes on to all of them.
      for (const Operand* input : producer->Inputs()) need(input);
      continue;
    }
    // It comes from before the block, or from its end.
    const int index = FindOutputIndex(producer, value);
    const Instruction* const start =
        producer->IsBlockStart() ? producer : GetBlockHandleSource(producer);
    // A block's start and end use the same index for a value and what replaces it, so one index
    // finds both sources.
    need(start->Input(index));
    need(GetBlockHandleTarget(start)->Input(index));
  }
  return needed;
}

}  // namespace

RegisterAllocator::RegisterAllocator(
    const StencilProcessorDescription& processor, Program* program,
    const std::vector<RegisterClass>& classes, const Options& options)
    : FallibleTranslation(program),
      processor_(processor),
      options_(options),
      constraints_(
          processor,
          [this](const Operand* operand) { return FileOf(operand) != nullptr; },
          [this](const Operand* operand) {
            // These functions look at files_ and settled_ whenever they are called, so answers of
            // the constraints follow the numbers that have been settled in the meantime.
            return FindSettledNumber(operand);
          }) {
  for (const RegisterClass& registers : classes) {
    files_.emplace(registers.kind, registers);
  }
}

RegisterAllocator::~RegisterAllocator() = default;

util::Status RegisterAllocator::TryTranslate() {
  Prepare();
  // Values that drive each other out of a register would go on forever.
  const size_t max_size = 16 * program_->instructions().size();
  // The predecessor is looked up after the instruction is done. Copies, stores and loads that were
  // inserted before it are therefore visited, too, and get their registers in the same walk.
  for (Instruction* instruction = program_->LastInstruction();
       instruction != nullptr;
       instruction = program_->PreviousInstruction(instruction)) {
    if (ShowsDebugOutput()) std::cout << "Renaming " << *instruction << "\n";
    if (!AllocateInstruction(instruction) ||
        program_->instructions().size() > max_size) {
      return MakeError(*instruction);
    }
  }
  if (options_.optimizes_spills) RemoveRedundantSpills();
  // Moves have left uneven numbers between the steps, so the instructions are numbered afresh at
  // the end.
  program_->RenumberInstructions();
  return util::OkStatus();
}

// --- Preparation

void RegisterAllocator::Prepare() {
  const auto for_each_instruction = [this](auto function) {
    program_->RenumberInstructions(kNumberStep);
    // The functions insert instructions, so they go over a copy of the list. What one pass adds is
    // numbered and seen by the next.
    const std::vector<Instruction*> instructions(
        program_->instructions().begin(), program_->instructions().end());
    for (Instruction* instruction : instructions) function(instruction);
  };
  // Blocks go first: their copies and spills change which values the later passes find, and who
  // reads them.
  for_each_instruction([this](Instruction* instruction) {
    if (instruction->IsBlockStart()) PrepareBlock(instruction);
  });
  for_each_instruction([this](Instruction* instruction) {
    for (const auto& [output, input] :
         GetTiedOperands(instruction, processor_)) {
      if (NeedsCopy(instruction, output, input)) {
        InsertCopy(instruction, output, input);
      }
    }
    SinkDeadOutputs(instruction);
  });
  // Constraints and conflicts describe operands, and the passes above still exchange some. They
  // have to be collected once these are done.
  for_each_instruction([this](Instruction* instruction) {
    constraints_.AddConstraintsOf(instruction);
  });
  std::set<RegisterType> kinds;
  for (const auto& [kind, file] : files_) kinds.insert(kind);
  conflicts_ = std::make_unique<ConflictGraph>(*program_, kinds);
  // Only the choice between slots with and without a halo asks for this, and that needs sheets
  // among the classes.
  if (kinds.count(OPERAND_REGISTER_Sheet) > 0) {
    needed_halos_ = FindNeededHalos(*program_);
  }
}

void RegisterAllocator::PrepareBlock(Instruction* start) {
  // Imports without a use would get copies and count against the registers in SpillImports, so
  // they go first.
  PruneUnusedBlockImports(start);
  Instruction* const end = GetBlockHandleTarget(start);
  // Input i of the start, input i of the end and the outputs at i are one value on its way through
  // the block. Each end is checked, since both sources have to arrive in the same register.
  for (int i = FirstCarriedIndex(start); i < start->GetNumDataInputs(); ++i) {
    for (Instruction* boundary : {start, end}) {
      if (NeedsCopy(boundary, i, i) ||
          (boundary == end && IsReadBehindNextValue(start, i))) {
        InsertCopy(boundary, i, i);
      }
    }
  }
  for (auto& [kind, file] : files_) SpillImports(start, &file);
}

// An instruction that writes the register of an input needs a copy of what
// others read later, and of what has another register already. Where that turns
// out to be the same one, the copy does nothing.
bool RegisterAllocator::NeedsCopy(Instruction* instruction, int output,
                                  int input) {
  const Operand* const source = instruction->Input(input);
  const Operand* const result = instruction->Output(output);
  const RegisterFile* const file = FileOf(result);
  // A copy only helps where values can change their registers. Memory slots and classes that
  // refuse conflicts get none.
  if (file == nullptr || !CanMove(*file)) return false;
  if (!source->IsRegister()) {
    // At a block boundary a constant has to be put into the register that the block expects. Other
    // instructions take it as it is, and null stays null.
    return IsBlockBoundary(instruction) && !IsNull(source);
  }
  const Instruction* const producer = source->producer();
  // The end of a block may hand on just what its start gave out at the same index. That is in the
  // right register already and needs no copy, although a block boundary defined it.
  const bool keeps_value = instruction->IsBlockEnd() &&
                           producer == instruction->block_head() &&
                           producer->Output(output) == source;
  // A copy is needed if the kinds differ, if the source is read later and would be overwritten, if
  // the instruction reads it more than once and one register can't serve two results, or if
  // another block boundary has already tied its register.
  return source->RegisterType() != result->RegisterType() ||
         HasConsumerBehind(source, instruction) ||
         source->consumers().count(instruction) > 1 ||
         (IsBlockBoundary(producer) && !keeps_value);
}

// Whether a block goes on using a value after it has computed the one that
// takes its place.
bool RegisterAllocator::IsReadBehindNextValue(const Instruction* start,
                                              int index) {
  // Take a loop that computes next from old and then reads old once more. Both are alive at that
  // moment, yet the block wants them in one register. A copy of next at the end of the block
  // separates them.
  const Operand* const old_value = start->Output(index);
  const Operand* const next = GetBlockHandleTarget(start)->Input(index);
  const RegisterFile* const file = FileOf(old_value);
  return file != nullptr && CanMove(*file) && next != old_value &&
         next->producer() != nullptr &&
         HasConsumerBehind(old_value, next->producer());
}

void RegisterAllocator::InsertCopy(Instruction* instruction, int output,
                                   int input) {
  const RegisterType type = instruction->Output(output)->RegisterType();
  Operand* const source = instruction->Input(input);
  // The copy gets the kind of the result. Within one kind it is a copy; a constant or a value of
  // another kind needs a mov.
  SetInput(
      instruction, input,
      Move(FindPlaceForCopy(instruction, *source), source, CreateOperand(type),
           source->RegisterType() == type ? OPCODE_copy : OPCODE_mov));
}

// All imports need registers at both ends of a block. Two more are for those
// who compute inside.
void RegisterAllocator::SpillImports(Instruction* start, RegisterFile* file) {
  const RegisterClass& registers = file->registers();
  if (registers.spill_kind == OPERAND_REGISTER_NONE) return;
  // Spilling removes inputs from the block, so the loop goes over a copy of them and looks up each
  // index again. A value that is gone has an index below 0.
  const std::vector<Operand*> inputs = start->Inputs();
  int64_t count =
      std::count_if(inputs.begin(), inputs.end(), [&](const Operand* input) {
        return input->RegisterType() == registers.kind;
      });
  // With 16 registers, 15 imports stay as they are. With 16 or more, values are spilled until 14
  // are left, if enough of them can be.
  if (count < registers.count) return;
  // Values that the block only reads go first, since they need no store in each round. Carried
  // ones have a register as output of the block's start, and that tells the two apart.
  for (const bool spills_carried_values : {false, true}) {
    for (size_t i = GetBlockImportIndex(start); i < inputs.size(); ++i) {
      if (count <= registers.count - 2) return;
      const int index = FindInputIndex(start, inputs[i]);
      if (inputs[i]->RegisterType() != registers.kind || index < 0 ||
          start->Output(index)->IsRegister() != spills_carried_values) {
        continue;
      }
      if (spills_carried_values) {
        SpillCarriedValue(start, index, *file);
      } else {
        SpillPureImport(start, inputs[i], file);
      }
      --count;
    }
  }
}

// A value that the block only reads: it gets it from memory.
void RegisterAllocator::SpillPureImport(Instruction* start, Operand* value,
                                        RegisterFile* file) {
  // The block must stop reading the value before Spill is called, which checks that. Its readers
  // inside change to an operand of their own, which the load below defines.
  RemoveBlockImport(start, value);
  Operand* const inside = CreateOperand(value->RegisterType());
  ReplaceOperandBetween(value, inside, start, GetBlockHandleTarget(start));
  // Without readers there is nothing to load. The operand was created here and nothing defines or
  // uses it, so it is deleted here.
  if (inside->consumers().empty()) {
    delete inside;
    return;
  }
  // The value is stored before the block. If it is read behind the block as well, Spill also loads
  // it again there.
  Operand* const slot = Spill(start, value, file);
  Instruction* const reader = FirstConsumer(inside);
  Move(reader, slot, inside);
  // The load stands inside the block and maybe inside others within it, so these have to import
  // the slot.
  ImportForConsumer(slot, inside->producer());
}

// A value that goes from round to round does so in memory. Both ends share one
// slot: the next value must not get there before the old one was read.
void RegisterAllocator::SpillCarriedValue(Instruction* start, int index,
                                          const RegisterFile& file) {
  Instruction* const end = GetBlockHandleTarget(start);
  const auto create_slot = [&file] {
    return CreateOperand(file.registers().spill_kind);
  };
  // Takes the value through memory on its way into one end of the block, behind
  // the earlier load, and behind that end. Returns what loads it there.
  const auto spill_at = [&](Instruction* boundary,
                            Instruction* earlier_load) -> Instruction* {
    Operand* const outer = boundary->Input(index);
    Instruction* last_use = FindLastUseBefore(outer, boundary);
    // At the end of the block, the store of the next value has to follow the load of the old one.
    // Both use the same slot, and the store would otherwise overwrite what is still to be loaded.
    if (earlier_load != nullptr && ComesBefore(last_use, earlier_load)) {
      last_use = earlier_load;
    }
    Operand* const slot =
        Move(program_->NextInstruction(last_use), outer, create_slot());
    boundary->ReplaceInputAt(index, slot);
    if (!boundary->Output(index)->IsRegister()) return nullptr;
    Operand* const inner = boundary->ReplaceOutputAt(index, create_slot());
    // Nobody reads the value on this side of the boundary, so it stays in its slot and there is no
    // load to report.
    if (inner->consumers().empty()) {
      program_->Keep(inner);
      return nullptr;
    }
    return Move(FirstConsumer(inner), boundary->Output(index), inner)
        ->producer();
  };
  // The inner call handles the start and returns its load, which the outer call needs to place the
  // store at the end.
  spill_at(end, spill_at(start, nullptr));
}

// A value needs a register even if nobody reads it.
void RegisterAllocator::SinkDeadOutputs(Instruction* instruction) {
  // Registers are given out when the walk reaches a reader. A value without one would be left
  // without a number, although its instruction writes to some register.
  constexpr uint32_t kCanDropOutputs = META_MULTIPLY | META_WIDE;
  const bool drops_outputs = instruction->Opcode() == OPCODE_vldu ||
                             (instruction->Meta() & kCanDropOutputs) != 0;
  Instruction* reader = nullptr;
  for (int i = 0; i < static_cast<int>(instruction->Outputs().size()); ++i) {
    Operand* const output = instruction->Output(i);
    if (FileOf(output) == nullptr || !output->consumers().empty()) continue;
    // These instructions can do without a result, so null takes its place and no register is
    // spent.
    if (drops_outputs) {
      SetOutput(instruction, i, CreateConstantOperand(OPERAND_CONSTANT_Null));
      continue;
    }
    // One undef reads all dead outputs of the instruction together, so they are live at the same
    // time and get different registers.
    if (reader == nullptr) {
      reader = new undefInstruction;
      program_->AttachInstruction(instruction, reader);
    }
    reader->AddInput(output);
  }
}

// --- Registers

RegisterFile* RegisterAllocator::FileOf(const Operand* operand) {
  const auto file = files_.find(operand->RegisterType());
  return file == files_.end() ? nullptr : &file->second;
}

std::optional<int32_t> RegisterAllocator::FindSettledNumber(
    const Operand* operand) const {
  // Kinds that this run doesn't allocate count as settled with the number that they have. For the
  // others, Index means nothing until the id is in settled_.
  if (!operand->IsRegister() || (files_.count(operand->RegisterType()) > 0 &&
                                 settled_.count(operand->id()) == 0)) {
    return {};
  }
  return static_cast<int32_t>(operand->Index());
}

bool RegisterAllocator::AllocateInstruction(Instruction* instruction) {
  current_ = instruction;
  const bool may_refuse =
      std::any_of(files_.begin(), files_.end(), [](const auto& file) {
        return file.second.registers().conflict_policy ==
               ConflictPolicy::kRefuse;
      });
  // Where a class refuses conflicts, a failure may be undone, so the files are copied before
  // anything changes. Other classes do without the cost of the copy.
  std::map<RegisterType, RegisterFile> old_files;
  if (may_refuse) old_files = files_;

  // Seen backward, a value's life ends where it is written. The outputs are freed before the
  // inputs are handled, so that an input can take the register of an output.
  for (Operand* output : instruction->Outputs()) {
    if (RegisterFile* const file = FileOf(output)) file->Free(output);
  }
  if (instruction->IsBlockEnd()) EnterBlock(instruction);
  if (!AllocateInputs()) {
    if (!may_refuse) return false;
    // Inputs that were not live before this instruction were settled by the failed attempt. Their
    // marks have to go along with the files, or their numbers would seem to be fixed.
    for (const Operand* input : instruction->Inputs()) {
      const auto old_file = old_files.find(input->RegisterType());
      if (old_file != old_files.end() && !old_file->second.IsLive(input)) {
        settled_.erase(input->id());
      }
    }
    files_ = std::move(old_files);
    return false;
  }
  KeepReadersBeforeWriters();
  return true;
}

// A value that was split in the block has another operand at its end than
// behind it.
void RegisterAllocator::EnterBlock(const Instruction* end) {
  const Instruction* const start = GetBlockHandleSource(end);
  for (int i = FirstCarriedIndex(start); i < end->GetNumDataInputs(); ++i) {
    Operand* const outside = start->Input(i);
    Operand* const inside = end->Input(i);
    RegisterFile* const file = FileOf(inside);
    // This concerns imports that the block only reads. They have no outputs that would link the
    // two operands, so the register passes from the outer one to the inner one here, where the
    // walk enters the block from its end.
    if (file != nullptr && inside != outside &&
        !start->Output(i)->IsRegister() && !end->Output(i)->IsRegister() &&
        file->IsLive(outside) && !file->IsLive(inside)) {
      file->Rename(outside, inside);
      settled_.insert(inside->id());
    }
  }
}

// First those that have no choice, and least of all if the instruction itself
// leaves them none.
bool RegisterAllocator::AllocateInputs() {
  const std::vector<int> inputs = constraints_.OrderInputs(current_);
  // The first round only takes inputs whose number the constraints fix, so that a free choice in
  // the second one can't occupy what another input must have.
  for (const bool may_choose : {false, true}) {
    for (const int i : inputs) {
      Operand* const input = current_->Input(i);
      const RegisterFile* const file = FileOf(input);
      if (file == nullptr || file->IsLive(input)) continue;
      std::optional<int32_t> settled = constraints_.Find(input).number;
      // The fixed number may stem from the definition alone. If it is of no use here, a copy
      // behind the definition separates the two, and the input chooses in the second round.
      if (settled.has_value() && IsTakenForGood(*settled, input, *file)) {
        LeaveRegisterOfDefinition(input);
        settled.reset();
      }
      if (!settled.has_value() && !may_choose) continue;
      const int32_t number = settled.has_value() ? *settled : ChooseNumber(i);
      // The index is passed and not the operand, because ChooseNumber may replace the operand by
      // one of another kind.
      if (number < 0 || !AllocateInput(i, number)) {
        if (ShowsDebugOutput()) {
          std::cout << "Failed to rename "
                    << (settled.has_value() ? "constrained" : "unconstrained")
                    << " operand " << *current_->Input(i) << "\n";
        }
        return false;
      }
    }
  }
  return true;
}

// Whether another input must have the register that this one has been given
// only where it is defined.
bool RegisterAllocator::IsTakenForGood(int32_t number, const Operand* input,
                                       const RegisterFile& file) const {
  // For example, the writer of this input must write to 3, while this instruction must read
  // another input from 3. The holder can't move away, so the value has to leave 3 after its
  // definition. Once its number is settled, readers rely on it and this way is closed.
  const Operand* const holder = file.HolderOf(number);
  return holder != nullptr && CanMove(file) && current_->HasInput(holder) &&
         constraints_.IsConstrainedAt(current_, holder) &&
         settled_.count(input->id()) == 0 &&
         constraints_.IsConstrainedAt(input->producer(), input);
}

void RegisterAllocator::LeaveRegisterOfDefinition(Operand* value) {
  Operand* const moved = CreateOperand(value->RegisterType());
  // The readers change over before the copy is made. In the other order, the copy would be turned
  // into a reader of its own result.
  ReplaceAllUses(value, moved);
  Move(program_->NextInstruction(value->producer()), value, moved, OPCODE_copy);
}

bool RegisterAllocator::AllocateInput(int index, int32_t number) {
  RegisterFile* const file = FileOf(current_->Input(index));
  CHECK(number >= 0 && number < file->registers().count)
      << "Tried to assign invalid register " << number << " in " << *current_;
  Operand* const holder = file->HolderOf(number);
  // Eviction comes before the allocation, since a register has one holder at a time. A holder that
  // can't leave makes the whole instruction fail.
  if (holder != nullptr && !Evict(holder, file)) {
    if (file->registers().conflict_policy == ConflictPolicy::kFail) {
      std::cerr << "Unable to rename " << *current_ << " "
                << *current_->Input(index) << " to " << number << "\n";
    }
    return false;
  }
  Operand* const input = current_->Input(index);
  file->Allocate(input, number);
  settled_.insert(input->id());
  return true;
}

std::vector<int32_t> RegisterAllocator::GetDemand(
    const RegisterConstraints::Answer& group, const RegisterFile& file) const {
  // Entry n tells how much it would cost to put the group at n, added up from the weights of
  // conflicts with values whose number is fixed by constraints but not settled yet.
  std::vector<int32_t> demand(file.registers().count);
  // Whole groups are looked up at once: those of windows are large.
  std::unordered_map<const Operand*, std::optional<int32_t>> numbers;
  const auto find_number = [&](Operand* operand) {
    const auto known = numbers.find(operand);
    if (known != numbers.end()) return known->second;
    const RegisterConstraints::Answer answer = constraints_.Find(operand);
    // One lookup answers for all members: if the number is 4, the member at distance 2 gets 6.
    // Members without a number are remembered as well, so they aren't looked up again.
    for (const auto& [member, distance] : answer.members) {
      if (answer.number.has_value()) {
        numbers[member] = *answer.number + distance;
      } else {
        numbers[member] = std::nullopt;
      }
    }
    return answer.number;
  };
  for (const auto& [member, distance] : group.members) {
    if (member->producer() == nullptr) continue;
    const ConflictGraph::Conflicts* const conflicts =
        conflicts_->Find(OutputReference(member));
    if (conflicts == nullptr) continue;
    for (const auto& [value, weight] : *conflicts) {
      Operand* const other = value.AsOperand();
      if (other->RegisterType() != file.registers().kind ||
          settled_.count(other->id()) > 0) {
        continue;
      }
      const std::optional<int32_t> number = find_number(other);
      if (!number.has_value()) continue;
      // The conflict is charged to the group's own number: if a member at distance 1 collides with
      // a value bound to 5, the group shouldn't start at 4. Numbers outside the file can't be
      // chosen, so they are left out.
      const int32_t wanted = *number - distance;
      if (wanted >= 0 && wanted < file.registers().count) {
        demand[wanted] += weight;
      }
    }
  }
  return demand;
}

int32_t RegisterAllocator::ChooseNumber(int index) {
  Operand* operand = current_->Input(index);
  RegisterFile* file = FileOf(operand);
  const auto other = files_.find(file->registers().retype_kind);
  // A change of kind comes before the search. Retype replaces the operand, so it is fetched again,
  // and the constraints are asked about the new one.
  if (other != files_.end() && CanRetype(operand, *file, other->second)) {
    file = &other->second;
    Retype(operand, file->registers().kind);
    operand = current_->Input(index);
  }

  const RegisterConstraints::Answer group = constraints_.Find(operand);
  FreeNumber best = FindFreeNumber(group, *file);
  // What cannot move away needs a slot that nobody else must have later. Those
  // with a halo are left to others as long as there are more without.
  if (HasSlots(*file) && other != files_.end() &&
      CanRetypeSlots(group, other->first)) {
    const FreeNumber elsewhere = FindFreeNumber(group, other->second);
    // A value in a sheet that can do without its halo moves to a spill slot even at equal weight,
    // provided that it finds one without conflict and more spill slots than sheets are free.
    const bool leaves_halo =
        other->first == OPERAND_REGISTER_Spill &&
        other->second.free_numbers().size() > file->free_numbers().size();
    if (elsewhere.weight < best.weight ||
        (leaves_halo && elsewhere.weight == 0)) {
      for (const auto& [member, distance] : group.members) {
        Retype(member, other->first);
      }
      file = &other->second;
      best = elsewhere;
    }
  }
  // If nothing is free, the weight is the largest number, so this also covers that case. A number
  // that collides within one instruction isn't worth taking as long as another value can make
  // room.
  if (best.weight >= ConflictGraph::kSameInstruction && !HasSlots(*file)) {
    const Operand* victim = ChooseVictim(GetDemand(group, *file), *file);
    // With no free number at all, a victim in a contested register is better than none, so demand
    // is ignored.
    if (victim == nullptr && best.number < 0) {
      victim =
          ChooseVictim(std::vector<int32_t>(file->registers().count), *file);
    }
    // One that is defined or used at the same place would be back at once.
    const bool helps =
        victim != nullptr &&
        (best.number < 0 || ComesBefore(FindLastUseBefore(victim, current_),
                                        FindLastUseBefore(operand, current_)));
    // This number is still taken. AllocateInput evicts its holder.
    if (helps) return static_cast<int32_t>(victim->Index());
  }
  for (const auto& [member, distance] : group.members) {
    if (distance != 0) file->Reserve(best.number + distance);
  }
  return best.number;
}

RegisterAllocator::FreeNumber RegisterAllocator::FindFreeNumber(
    const RegisterConstraints::Answer& group, const RegisterFile& file) const {
  std::set<int32_t> neighbours;  // The other elements of a vector.
  for (const auto& [member, distance] : group.members) {
    if (distance != 0) neighbours.insert(distance);
  }
  const std::vector<int32_t> demand = GetDemand(group, file);
  const int32_t count = file.registers().count;
  // Transfers fill scalar memory in whole blocks.
  constexpr int32_t kBlockElements = 16;
  // The lowest distance, or 0 if the operand itself comes first. Blocks have to begin with the
  // first element: if that lies at -2, number 18 fits, because 18 - 2 is 16.
  const int32_t first_distance =
      neighbours.empty() ? 0 : std::min(*neighbours.begin(), 0);
  const bool needs_block =
      !neighbours.empty() &&
      file.registers().kind == OPERAND_REGISTER_ScalarSpill;
  constexpr int32_t kImpossible = std::numeric_limits<int32_t>::max();
  const auto get_weight = [&](int32_t number) {
    if (needs_block && (number + first_distance) % kBlockElements != 0) {
      return kImpossible;
    }
    int32_t weight = demand[number];
    // The whole vector has to fit into the file, or the number is out of the question. An element
    // whose register is taken only adds 1, so such a place is still possible but loses to a free
    // one.
    for (const int32_t distance : neighbours) {
      const int32_t neighbour = number + distance;
      if (neighbour < 0 || neighbour >= count) return kImpossible;
      if (file.HolderOf(neighbour) != nullptr) ++weight;
    }
    return weight;
  };
  // The narrowest gap leaves room for vectors.
  std::vector<int32_t> gaps(count);
  // Gaps matter for slots only. For registers they all stay 0, which also rules out the comparison
  // of equal weights below, so the first free number with the lowest weight wins.
  if (HasSlots(file)) {
    gaps = MeasureGaps(count, [&](int32_t number) {
      return file.HolderOf(number) == nullptr && get_weight(number) == 0;
    });
  }
  // With slots 0 to 7 free and without conflicts, a single value takes 7 and a vector starts as
  // low as it can. That keeps the middle in one piece for as long as possible.
  const int32_t direction =
      options_.fills_from_both_ends && neighbours.empty() ? -1 : 1;
  FreeNumber best = {-1, kImpossible};
  for (const int32_t number : file.free_numbers()) {
    const int32_t weight = get_weight(number);
    // Skipping these also protects the comparison below: equal weights then mean that a number was
    // found before, so gaps isn't read at -1.
    if (weight == kImpossible) continue;
    const bool fits_better =
        weight == best.weight &&
        std::make_pair(gaps[number], direction * number) <
            std::make_pair(gaps[best.number], direction * best.number) &&
        gaps[number] > 0;
    if (weight < best.weight || fits_better) best = {number, weight};
  }
  return best;
}

// The value that has not been used for the longest time, as seen from the start
// of the program.
Operand* RegisterAllocator::ChooseVictim(const std::vector<int32_t>& demand,
                                         const RegisterFile& file) const {
  Operand* victim = nullptr;
  std::tuple<int32_t, bool, int64_t> best;
  // The walk goes backward, so the value with the earliest last use leaves its register free for
  // the longest stretch.
  for (const auto& [id, live] : file.live_operands()) {
    // Left out are values that the current instruction reads, results of line buffer accesses, and
    // registers that others need within the same instruction.
    const bool is_in_transfer = live->producer()->IsLineBufferAccess();
    if (current_->HasInput(live) || is_in_transfer ||
        demand[live->Index()] >= ConflictGraph::kSameInstruction) {
      continue;
    }
    const Instruction* const last_use = FindLastUseBefore(live, current_);
    // What is written there cannot leave its register before.
    const std::tuple<int32_t, bool, int64_t> age(last_use->sequence_number(),
                                                 last_use == live->producer(),
                                                 -live->Index());
    if (victim == nullptr || age < best) {
      victim = live;
      best = age;
    }
  }
  return victim;
}

// Whether a value would be better off in a register of the other kind.
bool RegisterAllocator::CanRetype(const Operand* operand,
                                  const RegisterFile& file,
                                  const RegisterFile& other) const {
  constexpr uint32_t kKeepsKind = META_PASSES_INPUT | META_ALWAYS_SHIFT;
  if (!options_.retypes_registers || operand->HasHalo() ||
      other.free_numbers().empty()) {
    return false;
  }
  // While the value's own kind has room, a change only pays if the other kind has more free
  // registers and its first one is written again later, or not at all. The value then waits for
  // fewer writers. If its own kind is full, these conditions don't matter.
  if (!file.free_numbers().empty()) {
    const Instruction* const writer =
        file.NextWriter(file.free_numbers().front());
    const Instruction* const other_writer =
        other.NextWriter(other.free_numbers().front());
    if (file.free_numbers().size() >= other.free_numbers().size() ||
        writer == nullptr ||
        (other_writer != nullptr && !ComesBefore(writer, other_writer))) {
      return false;
    }
  }
  const Instruction* const producer = operand->producer();
  return !IsBlockBoundary(producer) && (producer->Meta() & kKeepsKind) == 0 &&
         !(producer->Opcode() == OPCODE_rdnxyi &&
           producer->GetNumDataInputs() > 2) &&
         std::none_of(operand->consumers().begin(), operand->consumers().end(),
                      [](const Instruction* consumer) {
                        // In the halo, a store would find an old address.
                        return IsNeighbourRead(consumer) ||
                               IsBlockBoundary(consumer) ||
                               IsStpFamily(consumer) ||
                               consumer->Opcode() == OPCODE_vstpm;
                      }) &&
         !constraints_.IsConstrained(operand);
}

// Whether other slots would do for all values that share one: they only wait
// there, for lanes that choose one of them or for a register.
bool RegisterAllocator::CanRetypeSlots(const RegisterConstraints::Answer& group,
                                       RegisterType kind) const {
  const auto keeps_value = [](const Instruction* instruction) {
    return instruction != nullptr && (instruction->Opcode() == OPCODE_mmov ||
                                      instruction->Opcode() == OPCODE_undef ||
                                      IsBlockBoundary(instruction));
  };
  const auto reads_value = [&](const Instruction* instruction) {
    return keeps_value(instruction) || instruction->Opcode() == OPCODE_vldpm ||
           instruction->Opcode() == OPCODE_vlddm;
  };
  // The members change together, so a single one that doesn't fit keeps the whole group where it
  // is. A member whose halo is needed can only go to a sheet.
  return options_.retypes_registers &&
         std::all_of(group.members.begin(), group.members.end(),
                     [&](const auto& member) {
                       const auto& consumers = member.first->consumers();
                       return keeps_value(member.first->producer()) &&
                              std::all_of(consumers.begin(), consumers.end(),
                                          reads_value) &&
                              (kind == OPERAND_REGISTER_Sheet ||
                               needed_halos_.count(member.first->id()) == 0);
                     });
}

void RegisterAllocator::Retype(Operand* operand, RegisterType kind) {
  // The kind changes by way of a new operand that takes over the readers and the place as output.
  // Pointers to the old one are out of date afterwards.
  Operand* const retyped = CreateOperand(kind);
  Instruction* const producer = operand->producer();
  ReplaceAllUses(operand, retyped);
  ReplaceOutput(producer, operand, retyped);
}

void RegisterAllocator::KeepReadersBeforeWriters() {
  std::vector<Instruction*> writers;
  for (const Operand* input : current_->Inputs()) {
    const RegisterFile* const file = FileOf(input);
    if (file == nullptr) continue;
    // The walk has already given this register to a later value. If that value's writer were moved
    // ahead of the current reader, the reader would find the wrong value, so a dependency fixes
    // their order.
    Instruction* const writer =
        file->NextWriter(static_cast<int32_t>(input->Index()));
    if (writer != nullptr && writer != current_) writers.push_back(writer);
  }
  for (Instruction* writer : writers) {
    if (Instruction* const reader = FindReaderToWaitFor(current_, writer)) {
      AddDependencyAtCommonLevel(OPERAND_DEPENDENCY_Resource, reader, writer);
    }
  }
}

// --- Values that are in the way

Operand* RegisterAllocator::Move(Instruction* before, Operand* value,
                                 Operand* result, Opcode opcode) {
  EmitMove(before, value, result, opcode);
  Instruction* const move = result->producer();
  const Instruction* const last = program_->PreviousInstruction(move);
  // The move gets the number in the middle: between 64 and 128 that is 96, and the next one before
  // it would get 80. Nothing else has to be renumbered.
  const int32_t next_number = before->sequence_number();
  const int32_t last_number =
      last == nullptr ? next_number - kNumberStep : last->sequence_number();
  // No number is left between neighbours such as 64 and 65, so the whole program gets new ones
  // with full steps between them.
  if (next_number - last_number < 2) {
    program_->RenumberInstructions(kNumberStep);
  } else {
    move->set_sequence_number(last_number + (next_number - last_number) / 2);
  }
  return result;
}

bool RegisterAllocator::Evict(Operand* holder, RegisterFile* file) {
  switch (file->registers().conflict_policy) {
    case ConflictPolicy::kRefuse:
    case ConflictPolicy::kFail:
      return false;
    case ConflictPolicy::kMove:
      if (MoveAway(holder, file)) return true;
      // Blocks around that don't know it let it through, so that it can be back
      // before they end.
      ImportForConsumer(holder, current_);
      return MoveAway(holder, file);
    case ConflictPolicy::kMoveOrSpill:
      break;
  }
  // Moving comes first, as it doesn't touch memory. If no register is free for long enough,
  // another value is spilled to make room, and the holder itself goes to memory only when that
  // doesn't help.
  if (MoveAway(holder, file)) return true;
  // Memory only helps values that are away for long. One of these makes room
  // for the holder, unless that is it.
  Operand* const victim =
      ChooseVictim(std::vector<int32_t>(file->registers().count), *file);
  if (victim != nullptr && victim != holder) {
    Spill(current_, victim, file);
    if (MoveAway(holder, file)) return true;
  }
  // A value that this instruction reads has to be in a register now, so it can't be spilled here.
  if (current_->HasInput(holder)) return false;
  Spill(current_, holder, file);
  return true;
}

RegisterAllocator::Gap RegisterAllocator::FindGap(Instruction* current,
                                                  const Operand* value) const {
  // The gap reaches from the last use before the current instruction to the place where the value
  // must be back. Without a later use, before stays null and the value needn't return.
  Gap gap = {FindLastUseBefore(value, current), nullptr};
  const Instruction* next_use = nullptr;
  for (const Instruction* consumer : value->consumers()) {
    if (ComesBefore(current, consumer) &&
        (next_use == nullptr || ComesBefore(consumer, next_use))) {
      next_use = consumer;
    }
  }
  if (next_use == nullptr) return gap;
  // Blocks that don't know the value have to end first: it must be back in its
  // register also if they don't run.
  Instruction* const last = GetAncestorInBlock(current, next_use->block_head());
  CHECK(last != nullptr) << *value << " at " << *current;
  // If the current instruction lies in an if and the next use behind it, the value comes back
  // behind the end of that if, and not inside, where it might not run.
  gap.before = program_->NextInstruction(
      last->IsBlockStart() ? GetBlockHandleTarget(last) : last);
  return gap;
}

// Behind the block, readers keep the old operand: at the block's end, both have
// the same register.
Operand* RegisterAllocator::SplitOffLaterPart(const Instruction* current,
                                              const Instruction* before,
                                              Operand* value) {
  // The new operand starts with the same number, so readers that already count on that register
  // find the value there.
  Operand* const later = CreateOperand(value->RegisterType(), value->Index());
  const Instruction* const block = before->block_head();
  ReplaceOperandIf(value, later, [&](const Instruction* consumer) {
    return ComesBefore(current, consumer) &&
           IsSurroundingOrSameBlock(block, consumer->block_head());
  });
  if (settled_.count(value->id()) > 0) settled_.insert(later->id());
  // The old operand may still have readers behind the surrounding block, and these rely on its
  // number. Only when no later reader is left is it free to get another one.
  if (!HasConsumerBehind(value, current)) settled_.erase(value->id());
  return later;
}

// To a register that is free until the value comes back.
bool RegisterAllocator::MoveAway(Operand* holder, RegisterFile* file) {
  if (constraints_.IsConstrainedAt(current_, holder)) return false;
  const Gap gap = FindGap(current_, holder);
  const std::list<int32_t>& free_numbers = file->free_numbers();
  // The register has to stay untouched until the value returns. One that is written again before
  // that would lose it; one that isn't written later will do, too. A value that doesn't return can
  // take any free one.
  const auto found = std::find_if(
      free_numbers.begin(), free_numbers.end(), [&](int32_t number) {
        const Instruction* const writer = file->NextWriter(number);
        return gap.before == nullptr || writer == nullptr ||
               !ComesBefore(writer, gap.before);
      });
  if (found == free_numbers.end()) return false;
  const int32_t number = *found;

  Operand* later = nullptr;
  if (gap.before != nullptr) {
    later = SplitOffLaterPart(current_, gap.before, holder);
    // What was live from here on is now the later part, so it takes over the register until its
    // copy is reached.
    file->Rename(holder, later);
  } else {
    // Nobody has relied on its register yet.
    file->Withdraw(holder);
    settled_.erase(holder->id());
  }
  Operand* away = holder;
  // If nobody relies on the holder's number and no constraint binds it, it simply gets the new
  // number from its definition on. Otherwise a copy behind its last use carries it over, and the
  // current instruction reads the copy if it read the holder.
  if (settled_.count(holder->id()) > 0 || constraints_.IsConstrained(holder)) {
    away = Move(program_->NextInstruction(gap.after), holder,
                CreateOperand(holder->RegisterType()), OPCODE_copy);
    ReplaceInput(current_, holder, away);
  }
  if (later != nullptr) {
    Move(gap.before, away, later, OPCODE_copy);
    // The later part begins with the copy back, which lies behind the current instruction. Its old
    // register is therefore free here, and that was the aim of the eviction.
    file->Free(later);
    // The copy back still reads the borrowed register, so it has to come before whoever writes to
    // that one next.
    AddDependencyAtCommonLevel(OPERAND_DEPENDENCY_Resource, later->producer(),
                               file->NextWriter(number));
  }
  file->Allocate(away, number);
  settled_.insert(away->id());
  return true;
}

Operand* RegisterAllocator::Spill(Instruction* current, Operand* value,
                                  RegisterFile* file) {
  // An instruction needs its inputs in registers, so what it reads can't wait in memory.
  CHECK(!current->HasInput(value)) << *value << " in " << *current;
  const Gap gap = FindGap(current, value);
  Operand* later = nullptr;
  if (gap.before != nullptr) {
    // The value has to be split before its producer is examined, because the test for a load
    // without readers counts only those that are left.
    later = SplitOffLaterPart(current, gap.before, value);
    if (file->IsLive(value)) file->Rename(value, later);
  }
  Instruction* const producer = value->producer();
  Operand* slot = nullptr;
  // The value was loaded from a slot that a store had filled, and nobody reads the load any more.
  // Its content is still in that slot, so no second store is needed and the load can go.
  const bool is_in_memory = IsMemoryMove(producer) &&
                            value->consumers().empty() &&
                            IsMemoryMove(producer->Input(0)->producer());
  if (is_in_memory) {
    slot = producer->Input(0);
  } else {
    // Who reads it last may write what takes its register.
    const bool is_reader = gap.after != producer && !IsBlockBoundary(gap.after);
    slot = Move(is_reader ? gap.after : program_->NextInstruction(gap.after),
                value, CreateOperand(file->registers().spill_kind));
  }
  // The load defines the later part, so the register is free above it. During Prepare the value
  // isn't live in the file, and there is nothing to free.
  if (later != nullptr) {
    Move(gap.before, slot, later);
    if (file->IsLive(later)) file->Free(later);
  }
  if (is_in_memory) {
    // SpillImports gets here while the blocks are prepared, when there is no conflict graph yet.
    // Later on, the node has to go before its value does.
    if (conflicts_ != nullptr) conflicts_->RemoveNode(OutputReference(value));
    RemoveInstruction(producer);
  }
  return slot;
}

// A value that was loaded from one slot and goes into another one can stay.
void RegisterAllocator::RemoveRedundantSpills() {
  // The loop inserts markers and removes instructions, so it goes over a copy of the list.
  const std::vector<Instruction*> instructions(program_->instructions().begin(),
                                               program_->instructions().end());
  // A later run numbers the slots.
  RegisterConstraints slots(
      processor_, [](const Operand* operand) { return IsInMemory(operand); },
      [](const Operand*) { return std::nullopt; });
  for (Instruction* instruction : instructions) {
    slots.AddConstraintsOf(instruction);
  }
  // Loads, which go with their store, come before it.
  for (Instruction* store : instructions) {
    if (!IsMemoryMove(store) || !IsInMemory(store->Output(0))) continue;
    Operand* const new_slot = store->Output(0);
    Instruction* const load = store->Input(0)->producer();
    // The pattern is a slot, a load, a register and a store to a new slot. Both moves have to lie
    // in the same block, so that neither runs without the other.
    if (!IsMemoryMove(load) || !IsInMemory(load->Input(0)) ||
        load->block_head() != store->block_head()) {
      continue;
    }
    Operand* const slot = load->Input(0);
    // The slots must be of one kind, and neither may be tied to others. Merging them would
    // otherwise force a shared number on values that are alive together.
    if (!IsMemoryMove(slot->producer()) ||
        slot->RegisterType() != new_slot->RegisterType() ||
        slots.IsConstrained(new_slot) || slots.Find(slot).members.size() > 1) {
      continue;
    }
    // Readers of the new slot now read the first one, which leaves the store without a use.
    ReplaceAllUses(new_slot, slot);
    // The marker takes the place of the store and gathers the dependencies of what is removed, so
    // that orders which ran through the store or the load still hold.
    auto* const marker = new defInstruction(store);
    program_->InsertInstruction(store, marker);
    const auto remove = [marker](Instruction* instruction) {
      MoveDependencyInputs(instruction, marker);
      MoveDependencyOutputs(instruction, marker);
      RemoveInstruction(instruction);
    };
    remove(store);
    // Else the load could come later, and overwrite another value.
    if (IsDead(load, /*data_only=*/true)) remove(load);
  }
}

// --- Failure

// Instructions get their registers from the last one to the first.
void RegisterAllocator::PrintState(const Instruction& instruction) const {
  // The instructions above the failed one are listed as not allocated yet; the failed one and
  // those below it follow as allocated.
  std::cerr << "Error when allocating " << instruction << "\nRegister state:\n";
  for (const auto& [kind, file] : files_) std::cerr << file << "\n";
  std::cerr << "Not allocated yet\n";
  for (const Instruction* other : program_->instructions()) {
    if (other == &instruction) std::cerr << "Already allocated\n";
    std::cerr << *other << "\n";
  }
}

util::Status RegisterAllocator::MakeError(
    const Instruction& instruction) const {
  if (options_.prints_failure) PrintState(instruction);
  base::TextStream report;
  // The classes of this run tell which wording fits: one with predicates ran out of conditions,
  // the others out of values.
  const bool are_conditions = files_.count(OPERAND_REGISTER_Predicate) > 0;
  report << program_->name() << ": More "
         << (are_conditions ? "conditions" : "values") << " are needed at once";
  if (instruction.source_line() > 0) {
    report << " for line " << instruction.source_line();
  }
  report << " than the processor has room for.\n";
  for (const ProgramBuffer& buffer : program_->buffers()) {
    const bool is_table = buffer.type == IO_LUT;
    if (!is_table && buffer.type != IO_LOCAL) continue;
    report << (is_table ? "Table " : "Memory ") << buffer.name << " takes "
           << buffer.size << " of " << processor_.private_memory_entries
           << " entries of memory"
           << (is_table ? DescribeMorePartitions(buffer)
                        : ", and images need some, too")
           << ".\n";
  }
  for (const ProgramBuffer& image : program_->buffers()) {
    if (image.type != IO_INPUT) continue;
    const auto count = [](const BufferAxis& axis, int32_t lanes) {
      // Both ends count: elements 0 to 17 are 18.
      const BufferAxis::Span elements = axis.AccessedBy({0, lanes - 1});
      return elements.last - elements.first + 1;
    };
    report << "Each step reads " << count(image.x, processor_.simd_width)
           << " x " << count(image.y, processor_.simd_height) << " elements of "
           << image.max_z - image.min_z + 1 << " components from " << image.name
           << ".\n";
  }
  report
      << (are_conditions
              ? "Conditions can wait as numbers: sel t1 <- p0, 1, 0 keeps one, "
                "and sne p0 <- t1, 0 brings it back.\n"
              : "Fewer neighbours, a smaller scale or zoom and fewer bits take "
                "less room, and so do two stages in place of one.\n");
  report << program_->name()
         << ": Failed to allocate instruction: " << instruction << "\n";
  for (const Operand* input : instruction.Inputs()) {
    const auto file = files_.find(input->RegisterType());
    // The first input of an allocated kind that isn't live is the one that found no place. The
    // message names that one and stops.
    if (file == files_.end() || file->second.IsLive(input)) continue;
    report << "The program needs too many values at once: " << *input
           << " finds no room among " << file->second.registers().count
           << " of " << file->first << ".\n";
    break;
  }
  report << "Register states:\n";
  for (const auto& [kind, file] : files_) {
    report << "  " << kind << ": remaining " << file.free_numbers().size()
           << ", allocated " << file.live_operands().size() << "\n";
  }
  for (const ProgramBuffer& buffer : program_->buffers()) {
    // Constants have a memory of their own.
    if (buffer.type == IO_CONSTANTS || buffer.size <= 0) continue;
    // Multiplying first keeps the division from rounding small shares to 0: 700 of 1024 entries
    // give 68 percent, which is above the limit for the hint below.
    const int64_t share = 100 * buffer.size / processor_.private_memory_entries;
    report << "Buffer " << buffer.name << " reserved " << buffer.size
           << " spill/sheet slots in SRAM (" << share << "%).\n";
    if (share > 50) {
      report << "If " << buffer.name << " is a lookup table, "
             << "try partitioning it to save STP memory.\n";
    }
  }
  report << "Allocation Error!";
  return util::Status(util::error::RESOURCE_EXHAUSTED, report.str());
}

// --- Classes

std::vector<RegisterClass> DataRegisters(
    const StencilProcessorDescription& processor) {
  const auto count = [&processor](RegisterType kind) {
    return processor.number_of_register[kind];
  };
  // Temp and Shift name each other for retyping, so a value can change over when one kind runs
  // short. Their memory differs: Temp spills to plain slots, and Shift to sheets.
  return {{OPERAND_REGISTER_Temp, count(OPERAND_REGISTER_Temp), true,
           ConflictPolicy::kMoveOrSpill, OPERAND_REGISTER_Spill,
           OPERAND_REGISTER_Shift},
          {OPERAND_REGISTER_Shift, count(OPERAND_REGISTER_Shift), true,
           ConflictPolicy::kMoveOrSpill, OPERAND_REGISTER_Sheet,
           OPERAND_REGISTER_Temp},
          {OPERAND_REGISTER_ScalarTemp, count(OPERAND_REGISTER_ScalarTemp),
           true, ConflictPolicy::kMoveOrSpill, OPERAND_REGISTER_ScalarSpill}};
}

std::vector<RegisterClass> PredicateRegisters(
    const StencilProcessorDescription& processor) {
  const auto count = [&processor](RegisterType kind) {
    return processor.number_of_register[kind];
  };
  // Every data register has one. Memory takes none: see SpillPredicates.
  CHECK_LE(count(OPERAND_REGISTER_Temp) + count(OPERAND_REGISTER_Shift),
           count(OPERAND_REGISTER_Predicate));
  // These classes have no kind to spill to. If a condition can't be moved to another register,
  // Evict gives up and the allocation fails.
  return {
      {OPERAND_REGISTER_Predicate, count(OPERAND_REGISTER_Predicate), true,
       ConflictPolicy::kMove},
      {OPERAND_REGISTER_ScalarPredicate,
       count(OPERAND_REGISTER_ScalarPredicate), true, ConflictPolicy::kMove}};
}

std::vector<RegisterClass> MemorySlots(int32_t sheets, int32_t spills,
                                       int32_t scalar_spills) {
  // A negative count means that no memory is left, and it becomes an empty class. Since nothing is
  // evicted from a slot, ChooseNumber has to weigh later conflicts before it takes one.
  return {
      {OPERAND_REGISTER_Sheet, std::max(sheets, 0), false,
       ConflictPolicy::kFail, OPERAND_REGISTER_NONE, OPERAND_REGISTER_Spill},
      {OPERAND_REGISTER_Spill, std::max(spills, 0), false,
       ConflictPolicy::kFail, OPERAND_REGISTER_NONE, OPERAND_REGISTER_Sheet},
      {OPERAND_REGISTER_ScalarSpill, std::max(scalar_spills, 0), false,
       ConflictPolicy::kFail}};
}

}  // namespace korvane::translation
