#include "korvane/compiler/representation/very_large_instruction_word.h"

#include <algorithm>
#include <string>

#include "base/check.h"

namespace korvane {
namespace {

constexpr size_t kColumnWidth = 25;

}  // namespace

VeryLargeInstructionWord::~VeryLargeInstructionWord() {
  for (Instruction* slot : slots_) delete slot;
}

void VeryLargeInstructionWord::AddSlot(Instruction* instruction) {
  TakeOperands(instruction);
  slots_.push_back(instruction);
}

void VeryLargeInstructionWord::AddSlotFront(Instruction* instruction) {
  TakeOperands(instruction);
  slots_.push_front(instruction);
}

void VeryLargeInstructionWord::ReplaceChild(Instruction* old_child,
                                            Instruction* new_child) {
  *FindSlot(old_child) = new_child;
  delete old_child;
}

void VeryLargeInstructionWord::InsertChildBefore(Instruction* position,
                                                 Instruction* child) {
  slots_.insert(FindSlot(position), child);
}

void VeryLargeInstructionWord::FinalizeOperands() {
  for (Instruction* slot : slots_) slot->FinalizeOperands();
  Instruction::FinalizeOperands();
}

bool VeryLargeInstructionWord::Equals(const Instruction& other) const {
  if (other.Opcode() != OPCODE_VLIW || modifiers() != other.modifiers()) {
    return false;
  }
  const std::list<Instruction*>& others = other.Children();
  return std::equal(
      slots_.begin(), slots_.end(), others.begin(), others.end(),
      [](const Instruction* a, const Instruction* b) { return a->Equals(*b); });
}

void VeryLargeInstructionWord::Print(std::ostream& stream) const {
  const char* separator = "";
  for (const Instruction* slot : slots_) {
    std::string text = slot->ToString();
    text.resize(std::max(text.size(), kColumnWidth), ' ');
    stream << separator << text;
    separator = " | ";
  }
}

void VeryLargeInstructionWord::TakeOperands(Instruction* slot) {
  slot->HandOverLinks();
  for (Operand* input : slot->Inputs()) AppendInput(input);
  for (Operand* output : slot->Outputs()) AppendOutput(output);
  slot->set_address(address());
}

std::list<Instruction*>::iterator VeryLargeInstructionWord::FindSlot(
    const Instruction* instruction) {
  const auto slot = std::find(slots_.begin(), slots_.end(), instruction);
  CHECK(slot != slots_.end()) << *instruction << " is not in " << *this;
  return slot;
}

}  // namespace korvane
