#ifndef KORVANE_COMPILER_REPRESENTATION_VERY_LARGE_INSTRUCTION_WORD_H_
#define KORVANE_COMPILER_REPRESENTATION_VERY_LARGE_INSTRUCTION_WORD_H_

#include <list>
#include <ostream>

#include "korvane/compiler/representation/instruction.h"

namespace korvane {

// Instructions that the processor issues together, one in each of its slots.
// The word owns them and stands in the program in their place: what they read
// and write knows the word.
//
//   auto* word = new VeryLargeInstructionWord;
//   word->AddSlot(add);
//   word->AddSlot(new nopInstruction);
class VeryLargeInstructionWord final : public Instruction {
 public:
  VeryLargeInstructionWord() : Instruction(OPCODE_VLIW) {}
  ~VeryLargeInstructionWord() override;

  const std::list<Instruction*>& Slots() const { return slots_; }
  void AddSlot(Instruction* instruction);
  void AddSlotFront(Instruction* instruction);

  bool IsScalar() const override { return true; }
  const std::list<Instruction*>& Children() const override { return slots_; }
  // These leave the word's own operands as they are.
  void ReplaceChild(Instruction* old_child, Instruction* new_child) override;
  void InsertChildBefore(Instruction* position, Instruction* child) override;

  void FinalizeOperands() override;
  bool Equals(const Instruction& other) const override;
  // In columns, so that the slots of a program's words stand below each other.
  void Print(std::ostream& stream) const override;

 private:
  void TakeOperands(Instruction* slot);
  std::list<Instruction*>::iterator FindSlot(const Instruction* instruction);

  std::list<Instruction*> slots_;
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_VERY_LARGE_INSTRUCTION_WORD_H_
