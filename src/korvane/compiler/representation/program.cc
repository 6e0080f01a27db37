/*
 * Keeps the code of one pipeline stage as a linked list of instructions, together with the
 * operands, buffers, symbols and properties that the code refers to. Every way into the list goes
 * through JoinProgram() except SetInstructions(), and each linked instruction stores its own list
 * iterator, so neighbours, insertion and removal need no search. Operands are shared through a
 * pool keyed by kind and number, while a second map records which ones the program has to delete
 * and where they sit in the pool. The two maps must change together. Buffers are known by their
 * index in the table, which a symbol of the same name repeats.
 */
#include "korvane/compiler/representation/program.h"

#include <algorithm>
#include <iterator>

#include "absl/strings/match.h"
#include "base/check.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/sheet_generator_registers.h"
#include "korvane/interfaces/software/symbol_name.h"

namespace korvane {
namespace {

// The block that an instruction behind the reference belongs to.
Instruction* BlockBehind(const Instruction* reference) {
  // Code behind a block start lies inside that block, so the start itself is the head.
  if (reference->IsBlockStart()) return const_cast<Instruction*>(reference);
  if (!reference->IsBlockEnd()) return reference->block_head();
  // Behind a block end the code is one level further out: the head of the end is its start, and
  // the head of that start is the enclosing block, or null at the outermost level.
  const Instruction* const start = reference->block_head();
  return start == nullptr ? nullptr : start->block_head();
}

// The type of the buffer that an instruction accesses. Nobody stores into block
// constants.
ProgramBufferType BufferTypeOf(const Instruction* instruction, bool is_stored) {
  switch (instruction->Opcode()) {
    case OPCODE_load:
      // A load alone can't tell the two types apart. The caller has to look for stores to the same
      // name first.
      return is_stored ? IO_LOCAL : IO_BLOCK_CONSTANTS;
    case OPCODE_store:
      return IO_LOCAL;
    case OPCODE_ldc:
      return IO_CONSTANTS;
    case OPCODE_lut:
      return IO_LUT;
    case OPCODE_daadd:
    case OPCODE_daaddfp:
      return IO_GROUP_LOCAL;
    case OPCODE_input:
      return IO_INPUT;
    case OPCODE_output:
      return IO_OUTPUT;
    default:
      return IO_ACCUMULATOR;
  }
}

}  // namespace

Program::~Program() {
  // All places are cleared before the first deletion, so no instruction still counts as linked
  // while others are being destroyed.
  for (Instruction* instruction : instructions_) instruction->place_.reset();
  for (Instruction* instruction : instructions_) delete instruction;
  for (const auto& [name, operand] : symbol_operands_) operand->Unpin();
  for (Operand* operand : scalar_positions_) {
    if (operand != nullptr) operand->Unpin();
  }
  // An operand that goes may take others with it.
  while (!kept_.empty()) {
    // Takes the first entry afresh in each round, because a deletion can remove further entries
    // through Forget() and would leave a running iterator invalid.
    Operand* const operand = kept_.begin()->first;
    kept_.erase(kept_.begin());
    // The entry is already gone from the map, and Forget() relies on finding one. The operand must
    // therefore lose its keeper before it may delete itself.
    operand->keeper_ = nullptr;
    operand->DeleteIfUnused();
  }
}

Instruction* Program::FirstInstruction() const {
  return instructions_.empty() ? nullptr : instructions_.front();
}

Instruction* Program::LastInstruction() const {
  return instructions_.empty() ? nullptr : instructions_.back();
}

Instruction* Program::NextInstruction(const Instruction* instruction) const {
  // The instruction must be linked, since its place is read without a test.
  const auto next = std::next(*instruction->place_);
  return next == instructions_.end() ? nullptr : *next;
}

Instruction* Program::PreviousInstruction(
    const Instruction* instruction) const {
  const InstructionList::const_iterator place = *instruction->place_;
  return place == instructions_.begin() ? nullptr : *std::prev(place);
}

Instruction* Program::NextInstructionAtSameLevel(
    const Instruction* instruction) const {
  // For a block start the step begins at the target of its handle, so the body is skipped. In "a,
  // start, b, end, c" with the end as target, the walk from a gives start, then c, then null.
  if (instruction->IsBlockEnd()) return nullptr;
  return NextInstruction(instruction->IsBlockStart()
                             ? GetBlockHandleTarget(instruction)
                             : instruction);
}

bool Program::ContainsInstruction(const Instruction* instruction) const {
  // Searches the whole list. A stored place would only show that the instruction is linked, not in
  // which program.
  return std::find(instructions_.begin(), instructions_.end(), instruction) !=
         instructions_.end();
}

void Program::AppendInstruction(Instruction* instruction) {
  const Instruction* const last = LastInstruction();
  // Goes on from the last number, whatever the step was: after 0, 10, 20 the new instruction gets
  // 21. Inserting and attaching leave the sequence number as it is.
  instruction->set_sequence_number(
      last == nullptr ? 0 : last->sequence_number() + 1);
  // Passes the instruction's own block head, so here the caller decides the block, even for an
  // instruction without a program.
  Link(instructions_.end(), instruction, instruction->block_head());
}

void Program::InsertInstruction(Instruction* reference,
                                Instruction* instruction) {
  // The new instruction shares the block of the reference. Before a block start that is the
  // enclosing block, before a block end the block that ends there.
  Link(*reference->place_, instruction, reference->block_head());
}

void Program::AttachInstruction(Instruction* reference,
                                Instruction* instruction) {
  Link(std::next(*reference->place_), instruction, BlockBehind(reference));
}

void Program::InsertInstructionList(
    Instruction* reference, const std::list<Instruction*>& instructions) {
  for (Instruction* instruction : instructions) {
    AttachInstruction(reference, instruction);
    // Each instruction becomes the reference for the next. This keeps the order and lets new
    // instructions behind a block start in the list join that block.
    reference = instruction;
  }
}

void Program::InsertInstructionListBefore(
    Instruction* reference, const std::list<Instruction*>& instructions) {
  // Runs from back to front, because each one goes directly before the one inserted last: for a, b
  // before r, first b is put before r, then a before b.
  for (auto it = instructions.rbegin(); it != instructions.rend(); ++it) {
    InsertInstruction(reference, *it);
    reference = *it;
  }
}

void Program::MoveInstructionAfter(Instruction* reference,
                                   Instruction* instruction) {
  // Must come first, as JoinProgram() refuses a linked instruction. The reference has to be
  // another instruction, or its place would be gone by now. The moved one still has its program
  // and therefore keeps its old block head.
  Unlink(instruction);
  AttachInstruction(reference, instruction);
}

void Program::MoveInstructionBefore(Instruction* reference,
                                    Instruction* instruction) {
  Unlink(instruction);
  InsertInstruction(reference, instruction);
}

void Program::MoveInstructionListBefore(
    Instruction* reference, const std::list<Instruction*>& instructions) {
  // Takes all of them out before any goes back in, so the reference must not be in the list.
  for (Instruction* instruction : instructions) Unlink(instruction);
  InsertInstructionListBefore(reference, instructions);
}

void Program::ReplaceInstruction(Instruction* old_instruction,
                                 Instruction* new_instruction) {
  new_instruction->set_sequence_number(old_instruction->sequence_number());
  JoinProgram(new_instruction, old_instruction->block_head());
  // The new instruction takes over the list node itself, so the list keeps its length and the
  // iterators of the neighbours stay valid. The old one is left without a place and thus counts as
  // unlinked.
  new_instruction->place_ = std::exchange(old_instruction->place_, {});
  **new_instruction->place_ = new_instruction;
}

Instruction* Program::RemoveInstruction(Instruction* instruction) {
  // Has to be read before Unlink() clears the place.
  Instruction* const next = NextInstruction(instruction);
  Unlink(instruction);
  return next;
}

void Program::SetInstructions(std::list<Instruction*>* instructions) {
  // The old places are cleared before the new ones are set, so an instruction may be in both
  // lists, as when the caller only reorders the code. Programs and block heads are not touched
  // here.
  for (Instruction* instruction : instructions_) instruction->place_.reset();
  instructions_.swap(*instructions);
  for (auto it = instructions_.begin(); it != instructions_.end(); ++it) {
    (*it)->place_ = it;
  }
  RenumberInstructions();
}

void Program::RenumberInstructions(int32_t step) {
  int32_t number = 0;
  for (Instruction* instruction : instructions_) {
    // Starts at 0: three instructions with a step of 10 get 0, 10 and 20.
    instruction->set_sequence_number(number);
    number += step;
  }
}

Operand* Program::GetOperand(SimpleOperandKind kind, int64_t index) {
  return GetPooledOperand({kind, index},
                          [=] { return new SimpleOperand(kind, index); });
}

Operand* Program::GetDependency(DependencyType type, int64_t index) {
  // Dependency types are shifted past the simple kinds, so that type 0 with index 3 does not share
  // a key with simple kind 0 and index 3.
  return GetPooledOperand({SIMPLE_OPERAND_COUNT + type, index},
                          [=] { return new ImpliedDependency(type, index); });
}

Operand* Program::GetScalarPositionOperand(int32_t axis) {
  CHECK(axis >= 0 && axis < Processor::kDimensions) << axis;
  // These operands are held outside the pool. Until CloseOperandPools() joins the two,
  // GetOperand() with the same kind and axis gives a different object, and RenewOperand() does not
  // replace this one.
  Operand*& operand = scalar_positions_[axis];
  if (operand == nullptr) {
    operand = new SimpleOperand(SIMPLE_OPERAND_ScalarPosition, axis);
    operand->Pin();
  }
  return operand;
}

Operand* Program::GetSymbolOperand(std::string_view name) {
  const auto found = symbol_operands_.find(name);
  if (found != symbol_operands_.end()) return found->second;
  Operand* const operand = new SymbolOperand(std::string(name));
  // The pin is held until the destructor releases it, so the map can hand out the same operand at
  // any time in between.
  operand->Pin();
  symbol_operands_.emplace(name, operand);
  return operand;
}

Operand* Program::GetIoSymbolOperand(std::string_view buffer,
                                     std::string_view key, bool is_input) {
  // Reads the program's name at each call. Operands fetched before a set_name() keep the symbol
  // name they were made with.
  return GetSymbolOperand(
      is_input ? common::software::MakeInputSymbolName(name_, buffer, key)
               : common::software::MakeOutputSymbolName(name_, buffer, key));
}

Operand* Program::GetPaddingSymbolOperand(std::string_view buffer,
                                          std::string_view key) {
  return GetSymbolOperand(
      common::software::MakePaddingSymbolName(name_, buffer, key));
}

void Program::CloseOperandPools() {
  for (int32_t axis = 0; axis < Processor::kDimensions; ++axis) {
    // If the pool has an operand for this axis, it becomes the pinned one, so that later calls of
    // GetScalarPositionOperand() give the object that the existing code uses.
    const auto found = pool_.find({SIMPLE_OPERAND_ScalarPosition, axis});
    if (found == pool_.end()) continue;
    found->second->Pin();
    Operand* const old = std::exchange(scalar_positions_[axis], found->second);
    if (old != nullptr) old->Unpin();
  }
  pool_.clear();
  // Clearing the pool has made the stored places invalid. The end marks an operand that is kept
  // but no longer pooled; it is still deleted with the program.
  for (auto& [operand, place] : kept_) place = pool_.end();
}

Operand* Program::RenewOperand(SimpleOperandKind kind, int64_t index) {
  const auto found = pool_.find({kind, index});
  if (found != pool_.end()) {
    // Marks the old operand as no longer pooled, so its later deletion won't touch the pool entry
    // of its successor. This has to happen before the erase, which invalidates the iterator.
    // Instructions that use the old operand go on using it, while GetOperand() gives the new one
    // from here on.
    kept_.at(found->second) = pool_.end();
    pool_.erase(found);
  }
  return GetOperand(kind, index);
}

void Program::Keep(Operand* operand) {
  // Leaves out operands that have a keeper already, which would otherwise get a second entry, and
  // those still in use.
  if (operand->keeper_ != nullptr || !operand->IsUnused()) return;
  operand->keeper_ = this;
  // Has no place in the pool, so GetOperand() does not find it.
  kept_.emplace(operand, pool_.end());
}

ProgramBuffer& Program::GetBuffer(int64_t index) {
  // Compares as signed numbers, so that a negative index fails here instead of wrapping to a huge
  // one.
  CHECK(index >= 0 && index < static_cast<int64_t>(buffers_.size()))
      << "No buffer " << index << " in " << name_;
  return buffers_[static_cast<size_t>(index)];
}

int32_t Program::BufferIndex(const ProgramBuffer* buffer) const {
  for (size_t i = 0; i < buffers_.size(); ++i) {
    // Compares addresses, not names or contents: a copy of a buffer is not found and ends in the
    // fatal error.
    if (&buffers_[i] == buffer) return static_cast<int32_t>(i);
  }
  LOG(FATAL) << "Unreachable code " << *buffer;
  return -1;
}

ProgramBuffer* Program::FindBuffer(std::string_view name) {
  const auto found = std::find_if(
      buffers_.begin(), buffers_.end(),
      [name](const ProgramBuffer& buffer) { return buffer.name == name; });
  return found == buffers_.end() ? nullptr : &*found;
}

const ProgramBuffer* Program::FindBuffer(std::string_view name) const {
  return const_cast<Program*>(this)->FindBuffer(name);
}

ProgramBuffer* Program::FindParameterBuffer() {
  const auto found = std::find_if(
      buffers_.begin(), buffers_.end(), [](const ProgramBuffer& buffer) {
        // Takes the first buffer in the table whose name has this ending.
        return absl::EndsWith(buffer.name, ".ipu_params");
      });
  return found == buffers_.end() ? nullptr : &*found;
}

ProgramBuffer* Program::FindShiftedBuffer(
    const ProgramBuffer& block_constants) {
  CHECK_EQ(block_constants.type, IO_BLOCK_CONSTANTS) << block_constants;
  // For block constants named "c" this looks for "c.shifted". Having none is fine, but one of
  // another type than local is fatal.
  ProgramBuffer* const shifted = FindBuffer(block_constants.name + ".shifted");
  if (shifted != nullptr) CHECK_EQ(shifted->type, IO_LOCAL) << *shifted;
  return shifted;
}

bool Program::ReadsBuffer(std::string_view name) const {
  const ProgramBuffer* const buffer = FindBuffer(name);
  if (buffer == nullptr || buffer->type == IO_OUTPUT) return false;
  // Inputs and accumulators depend on the recorded accesses. The remaining types, such as
  // constants and look-up tables, count as read as soon as they are in the table.
  return (buffer->type != IO_INPUT && buffer->type != IO_ACCUMULATOR) ||
         MayAccess(name, BUFFER_READ_START);
}

bool Program::WritesBuffer(std::string_view name) const {
  const ProgramBuffer* const buffer = FindBuffer(name);
  if (buffer == nullptr) return false;
  // Output types depend on the recorded accesses. Of the others only local and group-local buffers
  // count as written, and they do so without a look at the code.
  if (buffer->IsOutputType()) return MayAccess(name, BUFFER_WRITE_START);
  return buffer->type == IO_LOCAL || buffer->type == IO_GROUP_LOCAL;
}

bool Program::MayAccess(std::string_view name, BufferAccessType type) const {
  // As long as nobody has found out the accesses, the answer is yes, so callers must read it as
  // "possibly". Afterwards only the list for the next row decides.
  if (!buffer_accesses_.has_value()) return true;
  const std::vector<BufferAccess>& accesses = buffer_accesses_->next_row;
  return std::any_of(accesses.begin(), accesses.end(),
                     [name, type](const BufferAccess& access) {
                       return access.buffer_name == name && access.type == type;
                     });
}

ProgramBuffer* Program::AddBuffer(const ProgramBuffer& buffer) {
  // The size before the push is the index that the new buffer gets.
  symbol_table_.AddBufferSymbol(buffer.name,
                                static_cast<int32_t>(buffers_.size()));
  buffers_.push_back(buffer);
  // A mapping told earlier replaces the one that came with the buffer. For the other order,
  // AddLineBufferMapping() updates buffers that are already in the table.
  if (IsLineBufferMapped(buffer.name)) {
    buffers_.back().line_buffer = GetLineBufferMapping(buffer.name);
  }
  return &buffers_.back();
}

void Program::RemoveBuffer(std::string_view name) {
  symbol_table_.RemoveSymbol(name);
  buffers_.erase(std::remove_if(buffers_.begin(), buffers_.end(),
                                [name](const ProgramBuffer& buffer) {
                                  return buffer.name == name;
                                }),
                 buffers_.end());
  // Buffers behind the removed one move up, so all symbols get their values anew: without b in a,
  // b, c, the value of c goes from 2 to 1. Index operands in the instructions are not changed
  // here. A line buffer mapping for the name also stays and applies to a later buffer of that
  // name.
  int32_t index = 0;
  for (const ProgramBuffer& buffer : buffers_) {
    symbol_table_.SetSymbolValue(buffer.name, index++);
  }
}

void Program::ClearBuffers() {
  // The symbols go first, while the table still has their names.
  for (const ProgramBuffer& buffer : buffers_) {
    symbol_table_.RemoveSymbol(buffer.name);
  }
  buffers_.clear();
}

bool Program::IsLineBufferMapped(std::string_view buffer_name) const {
  return line_buffer_mappings_.find(buffer_name) != line_buffer_mappings_.end();
}

const LineBufferMapping& Program::GetLineBufferMapping(
    std::string_view buffer_name) const {
  CHECK(IsLineBufferMapped(buffer_name)) << buffer_name;
  return line_buffer_mappings_.find(buffer_name)->second;
}

void Program::AddLineBufferMapping(const LineBufferMapping& mapping) {
  const std::string& name = mapping.line_buffer_name;
  // A second mapping for a name is fatal, even if it is equal to the first.
  const bool added = line_buffer_mappings_.emplace(name, mapping).second;
  CHECK(added) << "Second line buffer for " << name;
  for (ProgramBuffer& buffer : buffers_) {
    if (buffer.name == name) buffer.line_buffer = mapping;
  }
}

void Program::SetLineBufferAddress(
    ProgramBuffer* buffer, const common::hardware::LineBufferAddress& address) {
  // Only the buffer learns the address. The mapping stored under its name stays as it was told.
  buffer->line_buffer.address = address;
  if (!IsOptionSet(kOptionUseShgIo)) return;
  // The register object serves only to encode the words; the results become symbols, one for each
  // row of the table below.
  SheetGeneratorRegisters registers({/*lbp_spanning=*/true, /*padding=*/true});
  registers.Configure(address);
  static constexpr struct {
    int32_t word;
    const char* key;
  } kSymbols[] = {{0, "lb_addr"},
                  {10, "lb_span"},
                  {11, "lb_x_abstract_min"},
                  {12, "lb_x_abstract_max"},
                  {13, "lb_y_abstract_min"},
                  {14, "lb_y_abstract_max"}};
  for (const auto& [word, key] : kSymbols) {
    SymbolInfo symbol;
    symbol.name =
        common::software::MakeLineBufferSymbolName(name_, buffer->name, key);
    symbol.value = registers.EncodeWord(word);
    symbol_table_.AddSymbol(symbol);
  }
}

void Program::AddManualBufferImageRegion(std::string_view name,
                                         const base::ImageRegion& region) {
  manual_buffer_image_regions_.emplace(name, region);
}

std::vector<std::set<std::string>> Program::GetBufferNamesByType() const {
  // Has one set for each type, also for those without any buffer, so callers can index it by type.
  std::vector<std::set<std::string>> names(kProgramBufferTypes);
  for (const ProgramBuffer& buffer : buffers_) {
    names[buffer.type].insert(buffer.name);
  }
  // A table with at least one buffer is the only source. The instructions are read just when it is
  // empty.
  if (!buffers_.empty()) return names;

  // A first pass over all stores is needed because a load may come before the store in the code.
  // Otherwise the same name could end up under both block constants and local buffers.
  std::set<std::string> stored;
  for (const Instruction* instruction : instructions_) {
    if (instruction->Opcode() == OPCODE_store) {
      // The first input of an access names its buffer.
      stored.insert(instruction->Input(0)->ToString());
    }
  }
  for (const Instruction* instruction : instructions_) {
    if (!IsHighLevelLineBufferAccess(instruction) &&
        !IsLocalMemoryAccess(instruction)) {
      continue;
    }
    const std::string name = instruction->Input(0)->ToString();
    names[BufferTypeOf(instruction, stored.count(name) > 0)].insert(name);
  }
  return names;
}

std::set<std::string> Program::GetBufferNames() const {
  std::set<std::string> all;
  for (const std::set<std::string>& names : GetBufferNamesByType()) {
    all.insert(names.begin(), names.end());
  }
  return all;
}

void Program::DefineLabel(std::string_view name) {
  const int32_t count = static_cast<int32_t>(instructions_.size());
  // Without overlays the label is the number of instructions so far. Behind an overlay it counts
  // from the overlay's start: with start 512, 100 instructions before it and 130 by now, the label
  // is 512 + 130 - 100 = 542. The last overlay is the one that applies, since the label lies
  // behind all code so far.
  symbol_table_.AddLabel(name,
                         code_overlays_.empty()
                             ? count
                             : code_overlays_.back().start + count -
                                   code_overlays_.back().instruction_count);
}

void Program::DefineSymbol(std::string_view name, int64_t value,
                           bool late_bound) {
  // An external symbol with the same kind of binding only changes its value and keeps the rest,
  // such as its place in a buffer. This path comes before the check below, so late-bound symbols
  // can still get new values after the allocation.
  if (HasSymbol(name) &&
      symbol_table_.GetSymbol(name).kind == SYMBOL_EXTERNAL &&
      IsLateBoundSymbol(name) == late_bound) {
    symbol_table_.SetSymbolValue(name, value);
    return;
  }
  CHECK(!late_bound || !IsOptionSet(kPhaseParameterBufferAllocation))
      << "Cannot add a symbol in buffer after parameter buffer allocation";
  SymbolInfo symbol;
  symbol.name = name;
  symbol.value = value;
  symbol.store_in_buffer = late_bound;
  symbol_table_.AddSymbol(symbol);
}

void Program::DefineExternalSymbol(std::string_view name, int64_t value,
                                   std::string_view buffer_name,
                                   int32_t buffer_index) {
  CHECK(buffer_name == SymbolInfo::kNoBuffer ||
        HasIOBufferWithName(buffer_name))
      << buffer_name;
  // The symbol is defined before it gets its place. A new one is therefore subject to the check on
  // parameter buffer allocation.
  DefineSymbol(name, value, /*late_bound=*/true);
  symbol_table_.SetSymbolBuffer(name, buffer_name, buffer_index);
}

void Program::SetPartitionMinimumSize(std::string_view name, int32_t size) {
  symbol_table_.SetPartitionMinimumSize(name, size);
  for (ProgramBuffer& buffer : buffers_) {
    if (buffer.name != name) continue;
    // The name may belong to no buffer at all, but a buffer that has it must be a look-up table.
    CHECK_EQ(buffer.type, IO_LUT) << buffer;
    buffer.partition_minimum_size = size;
  }
}

void Program::AddSymbolBound(std::string_view name, const Bounds& bounds) {
  const bool added = symbol_bounds_.emplace(name, bounds).second;
  CHECK(added) << "Second bounds for " << name;
}

bool Program::IsOptionSet(std::string_view name) const {
  // A property that is missing counts like one that is 0.
  return properties_.HasIntegerProperty(name) &&
         properties_.GetIntegerProperty(name) != 0;
}

void Program::SetPositionalProperty(std::string_view name, int32_t value) {
  CHECK_EQ(name, kStartCodeOverlay)
      << "unsupported positional_property: " << name;
  // Notes how many instructions there are at this moment. The code before the overlay should be
  // complete by then, as later insertions do not adjust the count.
  code_overlays_.push_back({value, static_cast<int32_t>(instructions_.size())});
}

bool Program::HasStartAddressAlignment() const {
  const bool has = properties_.HasIntegerProperty(kStartAddressAlignmentX);
  // X and Y are set together or not at all; one alone is fatal. The offsets are not looked at.
  CHECK_EQ(properties_.HasIntegerProperty(kStartAddressAlignmentY), has);
  return has;
}

StartAddressAlignment Program::GetStartAddressAlignment() const {
  StartAddressAlignment alignment;
  const auto read = [this](const char* name, int32_t* value) {
    // A missing property leaves the default: 1 for an alignment, 0 for an offset.
    if (properties_.HasIntegerProperty(name)) {
      *value = properties_.GetIntegerProperty(name);
    }
  };
  read(kStartAddressAlignmentX, &alignment.x);
  read(kStartAddressAlignmentY, &alignment.y);
  read(kStartAddressAlignmentXOffset, &alignment.x_offset);
  read(kStartAddressAlignmentYOffset, &alignment.y_offset);
  return alignment;
}

void Program::SetStartAddressAlignment(const StartAddressAlignment& alignment) {
  // Writes all four values, defaults included, so HasStartAddressAlignment() finds X and Y as a
  // pair.
  properties_.SetIntegerProperty(kStartAddressAlignmentX, alignment.x);
  properties_.SetIntegerProperty(kStartAddressAlignmentXOffset,
                                 alignment.x_offset);
  properties_.SetIntegerProperty(kStartAddressAlignmentY, alignment.y);
  properties_.SetIntegerProperty(kStartAddressAlignmentYOffset,
                                 alignment.y_offset);
}

void Program::Link(InstructionList::iterator next, Instruction* instruction,
                   Instruction* block_head) {
  // Runs before the insertion, so that an instruction that is already linked is caught while the
  // list is still unchanged.
  JoinProgram(instruction, block_head);
  // An iterator of a std::list stays valid while other elements come and go, which is why it can
  // be stored in the instruction.
  instruction->place_ = instructions_.insert(next, instruction);
}

void Program::JoinProgram(Instruction* instruction, Instruction* block_head) {
  CHECK(!instruction->IsLinked()) << *instruction;
  // An instruction that has a program, such as one that was unlinked to be moved, keeps that
  // program and its block head.
  if (instruction->program() != nullptr) return;
  instruction->set_program(this);
  instruction->set_block_head(block_head);
}

void Program::Unlink(Instruction* instruction) {
  // Neither deletes the instruction nor clears its program and block head. The place must be reset
  // after the erase, or it would refer to a node that is gone.
  instructions_.erase(*instruction->place_);
  instruction->place_.reset();
}

template <typename Create>
Operand* Program::GetPooledOperand(PoolKey key, Create create) {
  // Looks up and reserves the entry in one step; the operand is only created if the key is new.
  // The null is replaced at once, so the pool holds no null entries afterwards.
  const auto [place, added] = pool_.emplace(key, nullptr);
  if (added) {
    place->second = create();
    place->second->keeper_ = this;
    // Each pooled operand needs this entry with its place: RenewOperand() and Forget() depend on
    // it.
    kept_.emplace(place->second, place);
  }
  return place->second;
}

void Program::Forget(Operand* operand) {
  const auto found = kept_.find(operand);
  // Takes the operand out of the pool too, if it is still there, so that GetOperand() can't return
  // it once it is deleted. The operand must have an entry among the kept ones.
  if (found->second != pool_.end()) pool_.erase(found->second);
  kept_.erase(found);
}

}  // namespace korvane
