/*
 * Keeps an instruction's operand lists and the operands' own records in step. Adding, replacing or
 * removing an operand goes through the link and unlink methods, which maintain its producer,
 * consumers and pins. An instruction inside another one gives up its links with HandOverLinks()
 * and from then on only pins its operands. The destructor unlinks what is left and passes it to
 * the program, or releases it if there is none. Printing is split into mnemonic, outputs and
 * inputs, so that stores can arrange their operands differently.
 */
#include "korvane/compiler/representation/instruction.h"

#include <algorithm>
#include <atomic>
#include <cstddef>
#include <utility>

#include "base/check.h"
#include "base/text_stream.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/processor.h"
#include "korvane/compiler/representation/program.h"

namespace korvane {
namespace {

// Atomic, so that instructions made on different threads don't share an id.
std::atomic<int32_t> next_instruction_id{0};

// Texts may stand among them, dependencies only behind them.
int CountDataOperands(const std::vector<Operand*>& operands) {
  const auto is_dependency = [](const Operand* operand) {
    return operand->Type() == OPERAND_TYPE_DEPENDENCY;
  };
  const auto end =
      std::find_if(operands.begin(), operands.end(), is_dependency);
  // Inputs t1, t2 and a dependency give 2; a dependency before t2 fails here. The message may read
  // *end, because an empty rest passes the check.
  CHECK(std::all_of(end, operands.end(), is_dependency)) << **end;
  return static_cast<int>(end - operands.begin());
}

// Whether all operands with data are scalar.
bool AreScalar(const std::vector<Operand*>& operands) {
  // An empty list counts as scalar, which callers have to consider.
  return std::all_of(operands.begin(), operands.end(), [](const Operand* op) {
    return !op->IsData() || op->IsScalar();
  });
}

bool HaveSameTexts(const std::vector<Operand*>& a,
                   const std::vector<Operand*>& b) {
  // Given both ends, std::equal also returns false for lists of different length.
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](const Operand* left, const Operand* right) {
                      return left->ToString() == right->ToString();
                    });
}

void PrintOperands(const std::vector<Operand*>& operands, const char* prefix,
                   std::ostream& stream) {
  for (const Operand* operand : operands) {
    stream << prefix << *operand;
    prefix = ", ";
  }
}

// Whose children run with operands of their own.
bool IsPair(const Instruction& instruction) {
  // Such an instruction and its children list the same operands, so a replacement has to reach
  // both.
  return instruction.Opcode() == OPCODE_BUNDLED ||
         instruction.Opcode() == OPCODE_FUSED;
}

}  // namespace

Instruction::Instruction(korvane::Opcode opcode, const Instruction* reference)
    : opcode_(opcode),
      attributes_(OpcodeAttributes(opcode)),
      id_(next_instruction_id++) {
  if (reference == nullptr) return;
  program_ = reference->program_;
  block_head_ = reference->block_head_;
  source_line_ = reference->source_line_;
}

Instruction::~Instruction() {
  // Otherwise the program's list would keep a pointer to a deleted instruction.
  CHECK(!IsLinked()) << "Instruction " << id_ << " is still in its program";
  ReleaseOperands();
}

void Instruction::set_modifiers(const InstructionModifiers& modifiers) {
  modifiers_ = modifiers;
}

void Instruction::AddModifier(InstructionModifier modifier) {
  modifiers_.Add(modifier);
}

void Instruction::RemoveModifier(InstructionModifier modifier) {
  modifiers_.Remove(modifier);
}

Operand* Instruction::Input(int index) const {
  // The cast turns a negative index into a huge one, so one comparison covers both ends.
  CHECK(static_cast<size_t>(index) < inputs_.size())
      << index << " of " << *this;
  return inputs_[index];
}

Operand* Instruction::Output(int index) const {
  CHECK(static_cast<size_t>(index) < outputs_.size())
      << index << " of " << *this;
  return outputs_[index];
}

bool Instruction::HasInput(const Operand* operand) const {
  return std::find(inputs_.begin(), inputs_.end(), operand) != inputs_.end();
}

int Instruction::GetNumDataInputs() const { return CountDataOperands(inputs_); }

int Instruction::GetNumDataOutputs() const {
  return CountDataOperands(outputs_);
}

void Instruction::AddInput(Operand* operand) {
  CHECK(operand->producer_ != this) << *operand << " of " << *this;
  // Data may be read twice, as when a value is added to itself. Its consumers then hold this
  // instruction twice.
  if (!IsBlockStart() && !IsBlockEnd() && !operand->IsData()) {
    CHECK(!HasInput(operand)) << *operand << " of " << *this;
  }
  AppendInput(operand);
}

void Instruction::AddOutput(Operand* operand) {
  // An operand has one producer at most. Constants never get one, so they are not cloned, and
  // neither is an output of a child without links, where the instruction around it is the
  // producer.
  if (has_links_ && operand->producer_ != nullptr) {
    operand = operand->Clone(program_);
  }
  AppendOutput(operand);
}

Operand* Instruction::ReplaceInputAt(int index, Operand* operand) {
  Operand* const old_operand = Input(index);
  // Only one consumer entry goes, so the operand keeps this instruction as a consumer if it stands
  // at another index, too.
  UnlinkInput(old_operand);
  inputs_[index] = operand;
  LinkInput(operand);
  if (IsPair(*this)) {
    for (Instruction* child : Children()) {
      // A reference, so that the assignment below changes the child's list. Without this loop the
      // child would still run with the old operand.
      for (Operand*& input : child->inputs_) {
        if (input != old_operand) continue;
        child->UnlinkInput(old_operand);
        input = operand;
        child->LinkInput(operand);
      }
    }
  }
  return old_operand;
}

Operand* Instruction::RemoveInputAt(int index) {
  Operand* const operand = Input(index);
  // Later inputs move down by one, so a loop that removes inputs should run from the end.
  inputs_.erase(inputs_.begin() + index);
  UnlinkInput(operand);
  return operand;
}

Operand* Instruction::ReplaceOutputAt(int index, Operand* operand) {
  Operand* const old_operand = Output(index);
  // Unlinking comes first: if the same operand is put back, the other order would leave it without
  // a producer.
  UnlinkOutput(old_operand);
  outputs_[index] = operand;
  LinkOutput(operand);
  if (IsPair(*this)) {
    for (Instruction* child : Children()) {
      for (Operand*& output : child->outputs_) {
        if (output != old_operand) continue;
        // For a child that has handed over its links this moves just the pin; the producer remains
        // the instruction around it.
        child->UnlinkOutput(old_operand);
        output = operand;
        child->LinkOutput(operand);
      }
    }
  }
  return old_operand;
}

Operand* Instruction::RemoveOutputAt(int index) {
  Operand* const operand = Output(index);
  outputs_.erase(outputs_.begin() + index);
  UnlinkOutput(operand);
  return operand;
}

void Instruction::DisownOutput(Operand* operand) {
  // The operand stays in the outputs and stays pinned. Another instruction's claim to it is left
  // alone.
  if (operand->producer_ == this) operand->producer_ = nullptr;
}

void Instruction::FinalizeOperands() {
  if (modifiers_.empty()) ApplyDefaultSize();
  const auto is_dependency = [](const Operand* operand) {
    return operand->Type() == OPERAND_TYPE_DEPENDENCY;
  };
  // Backwards, so that a removal doesn't shift operands that are still to be visited.
  for (int i = static_cast<int>(inputs_.size()) - 1; i >= 0; --i) {
    if (is_dependency(inputs_[i])) RemoveInputAt(i)->DeleteIfUnused();
  }
  for (int i = static_cast<int>(outputs_.size()) - 1; i >= 0; --i) {
    if (is_dependency(outputs_[i])) RemoveOutputAt(i)->DeleteIfUnused();
  }
}

bool Instruction::HasConstantInput(int index) const {
  const Operand* const input = Input(index);
  // Texts and dependencies give false, but an index out of range still fails in Input().
  return input->IsData() && input->IsConstant();
}

int64_t Instruction::ReadConstantInput(int index) const {
  CHECK(HasConstantInput(index))
      << "Input " << index << " is no constant in " << *this;
  // Outside a program there is no context to take values from, so an empty one has to do.
  return Input(index)->Read(program_ == nullptr ? ExecutionContext{}
                                                : program_->ConstantContext());
}

int64_t Instruction::ReadConstantInputOr(int index, int64_t fallback) const {
  return HasConstantInput(index) ? ReadConstantInput(index) : fallback;
}

bool Instruction::IsConstantInt(int index, int64_t value) const {
  // Both sides are brought to the same width and sign first. At 16 bits, 0xffff and -1 are
  // therefore equal.
  return HasConstantInput(index) &&
         base::ExtendBits(ReadConstantInput(index), width(), is_signed()) ==
             base::ExtendBits(value, width(), is_signed());
}

int64_t Instruction::ConvertInput(int64_t value, int32_t) const {
  return value;
}

bool Instruction::WantsShiftOutput() const {
  if (!HasAttribute(META_SHIFT_NETWORK)) return false;
  if (HasAttribute(META_ALWAYS_SHIFT)) return true;
  // One input in lanes without a halo is enough for false, since the result in the halo could not
  // be computed from it. Scalar inputs don't matter.
  return std::none_of(inputs_.begin(), inputs_.end(), [](const Operand* op) {
    return op->IsData() && !op->IsScalar() && !op->HasHalo();
  });
}

bool Instruction::RunsInShiftNetwork() const {
  // Being able to is not enough: the modifier must ask for it, and each output must have room for
  // the halo or be scalar.
  return HasAttribute(META_SHIFT_NETWORK) && modifiers_.execute_in_halo() &&
         std::all_of(outputs_.begin(), outputs_.end(), [](const Operand* op) {
           return op->IsScalar() || op->HasHalo();
         });
}

const std::list<Instruction*>& Instruction::Children() const {
  // Shared by all instructions without children and never deleted, so the reference stays valid
  // until the process ends.
  static const auto& none = *new std::list<Instruction*>;
  return none;
}

void Instruction::ReplaceChild(Instruction*, Instruction*) {
  LOG(FATAL) << "No children in " << *this;
}

void Instruction::InsertChildBefore(Instruction*, Instruction*) {
  LOG(FATAL) << "No children in " << *this;
}

bool Instruction::Equals(const Instruction& other) const {
  // Operands are compared by text, not by address, so two separate objects for the same register
  // match.
  return opcode_ == other.opcode_ && modifiers_ == other.modifiers_ &&
         HaveSameTexts(inputs_, other.inputs_) &&
         HaveSameTexts(outputs_, other.outputs_);
}

std::string Instruction::ToString() const {
  base::TextStream text;
  Print(text);
  return text.str();
}

void Instruction::Print(std::ostream& stream) const {
  // An add without modifiers reads "add t2 <- t0, t1".
  PrintMnemonic(stream);
  PrintOutputs(" ", stream);
  PrintInputs(" <- ", stream);
}

void Instruction::PrintMnemonic(std::ostream& stream) const {
  stream << Mnemonic() << modifiers_;
}

void Instruction::PrintOutputs(const char* prefix, std::ostream& stream) const {
  PrintOperands(outputs_, prefix, stream);
}

void Instruction::PrintInputs(const char* prefix, std::ostream& stream) const {
  PrintOperands(inputs_, prefix, stream);
}

void Instruction::AppendInput(Operand* operand) {
  inputs_.push_back(operand);
  LinkInput(operand);
}

void Instruction::AppendOutput(Operand* operand) {
  outputs_.push_back(operand);
  LinkOutput(operand);
}

void Instruction::HandOverLinks() {
  for (Operand* input : inputs_) {
    // Pinned before it loses its consumer, so that the input doesn't look unused in between.
    // Outputs have had their pin since LinkOutput().
    ++input->pin_count_;
    UnlinkInput(input);
  }
  for (Operand* output : outputs_) DisownOutput(output);
  // Must come last: with the flag already false, UnlinkInput() would take back the new pin and
  // leave the consumer entry.
  has_links_ = false;
}

void Instruction::LinkInput(Operand* input) {
  if (has_links_) {
    input->consumers_.push_back(this);
  } else {
    ++input->pin_count_;
  }
}

void Instruction::UnlinkInput(Operand* input) {
  // The flag must be as it was when the input was linked, or a pin would be dropped in place of a
  // consumer entry.
  if (has_links_) {
    input->consumers_.EraseOne(this);
  } else {
    --input->pin_count_;
  }
}

// An output is pinned, because constants and disowned outputs have no producer.
void Instruction::LinkOutput(Operand* output) {
  ++output->pin_count_;
  if (has_links_ && output->Type() != OPERAND_TYPE_CONSTANT) {
    output->producer_ = this;
  }
}

void Instruction::UnlinkOutput(Operand* output) {
  --output->pin_count_;
  DisownOutput(output);
}

void Instruction::ReleaseOperands() {
  for (Operand* input : inputs_) UnlinkInput(input);
  for (Operand* output : outputs_) UnlinkOutput(output);
  // The lists are emptied before any operand can be deleted, so this instruction holds no pointer
  // to a deleted one.
  std::vector<Operand*> operands = std::exchange(inputs_, {});
  operands.insert(operands.end(), outputs_.begin(), outputs_.end());
  outputs_.clear();
  if (program_ != nullptr) {
    // With a program, nothing is deleted here; the operands are left to it.
    for (Operand* operand : operands) program_->Keep(operand);
    return;
  }
  // Pinned, because an operand may stand here twice, or delete another one.
  for (Operand* operand : operands) operand->Pin();
  for (Operand* operand : operands) {
    // An operand with a keeper is not this instruction's to delete, so only the count goes down.
    // One that stands here twice was pinned twice and survives the first Unpin().
    if (operand->keeper_ == nullptr) {
      operand->Unpin();
    } else {
      --operand->pin_count_;
    }
  }
}

// For messages, so it also names the line that somebody has to look at.
std::ostream& operator<<(std::ostream& stream, const Instruction& instruction) {
  instruction.Print(stream);
  const int32_t line = instruction.source_line();
  // Neither -1, for no line, nor 0 is printed.
  return line > 0 ? stream << " (line " << line << ")" : stream;
}

bool ArithmeticInstruction::IsScalar() const {
  if (HasAttribute(META_SCALAR)) return true;
  const bool has_result =
      std::any_of(Outputs().begin(), Outputs().end(),
                  [](const Operand* output) { return output->IsData(); });
  // Outputs decide if one of them has data. An instruction that yields only a dependency is judged
  // by its inputs.
  return AreScalar(has_result ? Outputs() : Inputs());
}

int64_t ArithmeticInstruction::ConvertInput(int64_t value,
                                            int32_t width) const {
  return base::ExtendBits(value, width, is_signed());
}

bool LoadInstruction::IsScalar() const {
  return HasAttribute(META_SCALAR) ||
         (!Outputs().empty() && AreScalar(Outputs()));
}

bool StoreInstruction::HasResult() const {
  return Opcode() == OPCODE_daadd || Opcode() == OPCODE_daaddfp;
}

void StoreInstruction::AddOutput(Operand* operand) {
  // With a result, only the first output stays one, so it must be added before any dependency.
  // Address parts become inputs in the order of the calls and have to be added before the value,
  // because printing takes the last data input for the value.
  if (operand->IsData() && !(HasResult() && Outputs().empty())) {
    AddInput(operand);
  } else {
    Instruction::AddOutput(operand);
  }
}

void StoreInstruction::PrintOutputs(const char* prefix,
                                    std::ostream& stream) const {
  // Inputs a0, a1, v and a dependency give 2, so a0 and a1 are printed as the address. Without
  // data inputs this is -1 and the loop doesn't run.
  const int address_end = GetNumDataInputs() - 1;
  size_t next_output = 0;
  const auto print = [&](const Operand* operand) {
    stream << prefix << *operand;
    prefix = ", ";
  };
  // The result comes before the address, and the index moves past it so that it isn't printed
  // again below.
  if (HasResult() && !Outputs().empty()) print(Output(next_output++));
  for (int i = 0; i < address_end; ++i) print(Input(i));
  for (; next_output < Outputs().size(); ++next_output) {
    CHECK(!Output(next_output)->IsData()) << *Output(next_output);
    print(Output(next_output));
  }
}

void StoreInstruction::PrintInputs(const char* prefix,
                                   std::ostream& stream) const {
  // Starts where PrintOutputs() has stopped: with a0, a1, v and a dependency, this prints v and
  // the dependency. Without data inputs it starts at 0, so that dependencies are still shown.
  const int value = std::max(GetNumDataInputs() - 1, 0);
  PrintOperands({Inputs().begin() + std::min<size_t>(value, Inputs().size()),
                 Inputs().end()},
                prefix, stream);
}

}  // namespace korvane
