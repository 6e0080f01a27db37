#include "korvane/compiler/representation/very_large_instruction_word.h"

#include "gtest/gtest.h"
#include "korvane/compiler/representation/creation.h"

namespace korvane {
namespace {

Instruction* MakeMove(Operand* output, Operand* input) {
  Instruction* const move = new movInstruction;
  move->AddOutput(output);
  move->AddInput(input);
  return move;
}

TEST(VeryLargeInstructionWordTest, StandsForItsSlots) {
  Operand* const source = CreateTempOperand(0);
  Operand* const target = CreateTempOperand(1);
  VeryLargeInstructionWord word;
  word.AddSlot(MakeMove(target, source));
  word.AddSlotFront(new nopInstruction);
  EXPECT_EQ(target->producer(), &word);
  EXPECT_EQ(source->consumers().size(), 1u);
  EXPECT_EQ(source->consumers().front(), &word);
  EXPECT_EQ(word.ToString(),
            "nop                       | mov t1 <- t0             ");
}

TEST(VeryLargeInstructionWordTest, SlotMayReadWhatAnotherWrites) {
  Operand* const shared = CreateTempOperand(1);
  VeryLargeInstructionWord word;
  word.AddSlot(MakeMove(shared, CreateTempOperand(0)));
  word.AddSlot(MakeMove(CreateTempOperand(2), shared));
  EXPECT_EQ(word.Slots().back()->ToString(), "mov t2 <- t1");
}

TEST(VeryLargeInstructionWordTest, ComparesSlotBySlot) {
  VeryLargeInstructionWord a, b;
  a.AddSlot(new nopInstruction);
  a.AddSlot(new addInstruction);
  b.AddSlot(new addInstruction);
  b.AddSlot(new nopInstruction);
  EXPECT_FALSE(a.Equals(b));
  b.ReplaceChild(b.Slots().back(), new addInstruction);
  b.InsertChildBefore(b.Slots().front(), new nopInstruction);
  EXPECT_FALSE(a.Equals(b)) << "One more slot";
  a.AddSlot(new addInstruction);
  EXPECT_TRUE(a.Equals(b));
}

TEST(VeryLargeInstructionWordTest, FinalizesItsSlots) {
  VeryLargeInstructionWord word;
  Instruction* const move =
      MakeMove(CreateTempOperand(1), CreateTempOperand(0));
  move->AddInput(CreateDependency(OPERAND_DEPENDENCY_Generic));
  word.AddSlot(move);
  word.FinalizeOperands();
  EXPECT_EQ(move->ToString(), "mov.b16 t1 <- t0");
  EXPECT_EQ(word.Inputs().size(), 1u);
}

}  // namespace
}  // namespace korvane
