#include "korvane/compiler/representation/program.h"

#include <algorithm>
#include <iterator>

#include "base/check.h"
#include "korvane/compiler/representation/block_util.h"

namespace korvane {
namespace {

// The block that an instruction behind the reference belongs to.
Instruction* BlockBehind(const Instruction* reference) {
  if (reference->IsBlockStart()) return const_cast<Instruction*>(reference);
  if (!reference->IsBlockEnd()) return reference->block_head();
  const Instruction* const start = reference->block_head();
  return start == nullptr ? nullptr : start->block_head();
}

}  // namespace

Program::~Program() {
  for (Instruction* instruction : instructions_) instruction->place_.reset();
  for (Instruction* instruction : instructions_) delete instruction;
  for (const auto& [name, operand] : symbol_operands_) operand->Unpin();
  for (Operand* operand : scalar_positions_) {
    if (operand != nullptr) operand->Unpin();
  }
  const auto kept = std::exchange(kept_, {});
  for (const auto& [operand, place] : kept) operand->keeper_ = nullptr;
  for (const auto& [operand, place] : kept) operand->DeleteIfUnused();
}

Instruction* Program::FirstInstruction() const {
  return instructions_.empty() ? nullptr : instructions_.front();
}

Instruction* Program::LastInstruction() const {
  return instructions_.empty() ? nullptr : instructions_.back();
}

Instruction* Program::NextInstruction(const Instruction* instruction) const {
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
  if (instruction->IsBlockEnd()) return nullptr;
  return NextInstruction(instruction->IsBlockStart()
                             ? GetBlockHandleTarget(instruction)
                             : instruction);
}

bool Program::ContainsInstruction(const Instruction* instruction) const {
  return std::find(instructions_.begin(), instructions_.end(), instruction) !=
         instructions_.end();
}

void Program::AppendInstruction(Instruction* instruction) {
  const Instruction* const last = LastInstruction();
  instruction->set_sequence_number(
      last == nullptr ? 0 : last->sequence_number() + 1);
  Link(instructions_.end(), instruction, instruction->block_head());
}

void Program::InsertInstruction(Instruction* reference,
                                Instruction* instruction) {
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
    reference = instruction;
  }
}

void Program::InsertInstructionListBefore(
    Instruction* reference, const std::list<Instruction*>& instructions) {
  for (auto it = instructions.rbegin(); it != instructions.rend(); ++it) {
    InsertInstruction(reference, *it);
    reference = *it;
  }
}

void Program::MoveInstructionAfter(Instruction* reference,
                                   Instruction* instruction) {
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
  for (Instruction* instruction : instructions) Unlink(instruction);
  InsertInstructionListBefore(reference, instructions);
}

void Program::ReplaceInstruction(Instruction* old_instruction,
                                 Instruction* new_instruction) {
  new_instruction->set_sequence_number(old_instruction->sequence_number());
  JoinProgram(new_instruction, old_instruction->block_head());
  new_instruction->place_ = std::exchange(old_instruction->place_, {});
  **new_instruction->place_ = new_instruction;
}

Instruction* Program::RemoveInstruction(Instruction* instruction) {
  Instruction* const next = NextInstruction(instruction);
  Unlink(instruction);
  return next;
}

void Program::SetInstructions(std::list<Instruction*>* instructions) {
  for (Instruction* instruction : instructions_) instruction->place_.reset();
  instructions_.swap(*instructions);
  for (auto it = instructions_.begin(); it != instructions_.end(); ++it) {
    (*it)->place_ = it;
  }
  RenumberInstructions();
}

void Program::RenumberInstructions() {
  int32_t number = 0;
  for (Instruction* instruction : instructions_) {
    instruction->set_sequence_number(number++);
  }
}

Operand* Program::GetOperand(SimpleOperandKind kind, int64_t index) {
  return GetPooledOperand({kind, index},
                          [=] { return new SimpleOperand(kind, index); });
}

Operand* Program::GetDependency(DependencyType type, int64_t index) {
  return GetPooledOperand({SIMPLE_OPERAND_COUNT + type, index},
                          [=] { return new ImpliedDependency(type, index); });
}

Operand* Program::GetScalarPositionOperand(int32_t axis) {
  CHECK(axis >= 0 && axis < Processor::kDimensions) << axis;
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
  operand->Pin();
  symbol_operands_.emplace(name, operand);
  return operand;
}

void Program::CloseOperandPools() {
  for (int32_t axis = 0; axis < Processor::kDimensions; ++axis) {
    const auto found = pool_.find({SIMPLE_OPERAND_ScalarPosition, axis});
    if (found == pool_.end()) continue;
    found->second->Pin();
    Operand* const old = std::exchange(scalar_positions_[axis], found->second);
    if (old != nullptr) old->Unpin();
  }
  pool_.clear();
  for (auto& [operand, place] : kept_) place = pool_.end();
}

Operand* Program::RenewOperand(SimpleOperandKind kind, int64_t index) {
  const auto found = pool_.find({kind, index});
  if (found != pool_.end()) {
    kept_.at(found->second) = pool_.end();
    pool_.erase(found);
  }
  return GetOperand(kind, index);
}

void Program::Keep(Operand* operand) {
  if (operand->keeper_ != nullptr || !operand->IsUnused()) return;
  operand->keeper_ = this;
  kept_.emplace(operand, pool_.end());
}

void Program::DefineLabel(std::string_view name) {
  const int32_t count = static_cast<int32_t>(instructions_.size());
  symbol_table_.AddLabel(name,
                         code_overlays_.empty()
                             ? count
                             : code_overlays_.back().start + count -
                                   code_overlays_.back().instruction_count);
}

void Program::DefineSymbol(std::string_view name, int64_t value,
                           bool late_bound) {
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

bool Program::IsOptionSet(std::string_view name) const {
  return properties_.HasIntegerProperty(name) &&
         properties_.GetIntegerProperty(name) != 0;
}

void Program::SetPositionalProperty(std::string_view name, int32_t value) {
  CHECK_EQ(name, "__start_code_overlay")
      << "unsupported positional_property: " << name;
  code_overlays_.push_back({value, static_cast<int32_t>(instructions_.size())});
}

bool Program::HasStartAddressAlignment() const {
  const bool has = properties_.HasIntegerProperty(kStartAddressAlignmentX);
  CHECK_EQ(properties_.HasIntegerProperty(kStartAddressAlignmentY), has);
  return has;
}

StartAddressAlignment Program::GetStartAddressAlignment() const {
  StartAddressAlignment alignment;
  const auto read = [this](const char* name, int32_t* value) {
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
  properties_.SetIntegerProperty(kStartAddressAlignmentX, alignment.x);
  properties_.SetIntegerProperty(kStartAddressAlignmentXOffset,
                                 alignment.x_offset);
  properties_.SetIntegerProperty(kStartAddressAlignmentY, alignment.y);
  properties_.SetIntegerProperty(kStartAddressAlignmentYOffset,
                                 alignment.y_offset);
}

void Program::Link(InstructionList::iterator next, Instruction* instruction,
                   Instruction* block_head) {
  JoinProgram(instruction, block_head);
  instruction->place_ = instructions_.insert(next, instruction);
}

void Program::JoinProgram(Instruction* instruction, Instruction* block_head) {
  CHECK(!instruction->IsLinked()) << *instruction;
  if (instruction->program() != nullptr) return;
  instruction->set_program(this);
  instruction->set_block_head(block_head);
}

void Program::Unlink(Instruction* instruction) {
  instructions_.erase(*instruction->place_);
  instruction->place_.reset();
}

template <typename Create>
Operand* Program::GetPooledOperand(PoolKey key, Create create) {
  const auto [place, added] = pool_.emplace(key, nullptr);
  if (added) {
    place->second = create();
    place->second->keeper_ = this;
    kept_.emplace(place->second, place);
  }
  return place->second;
}

void Program::Forget(Operand* operand) {
  const auto found = kept_.find(operand);
  if (found->second != pool_.end()) pool_.erase(found->second);
  kept_.erase(found);
}

}  // namespace korvane
