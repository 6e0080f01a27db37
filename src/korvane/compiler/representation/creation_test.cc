/*
 * Tests the functions that create, clone and examine instructions and operands. None of the
 * objects belongs to a program: a unique_ptr owns what a create function returns, and an operand
 * that is added to an instruction is released along with it. Instructions are built by hand with
 * just the operands that a question depends on.
 */
#include "korvane/compiler/representation/creation.h"

#include <memory>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace korvane {
namespace {

TEST(CreationTest, NumbersAreUniquePerType) {
  const std::unique_ptr<Operand> first(CreateSheetOperand());
  // A chosen number leaves the counter alone, so the next sheet gets 1001, not 8 or 1002.
  const std::unique_ptr<Operand> chosen(CreateSheetOperand(7));
  const std::unique_ptr<Operand> second(CreateSheetOperand());
  const std::unique_ptr<Operand> other(CreateSheetGeneratorOperand());
  EXPECT_EQ(first->Index(), 1000);
  EXPECT_EQ(chosen->Index(), 7);
  EXPECT_EQ(second->Index(), 1001);
  EXPECT_EQ(other->Index(), 1000);
}

TEST(CreationTest, EveryMnemonicHasAClass) {
  for (int i = 0; i <= OPCODE_unknown; ++i) {
    const Opcode opcode = static_cast<Opcode>(i);
    const std::unique_ptr<Instruction> instruction(
        CreateInstruction(nullptr, opcode));
    // Values below OPCODE_add and OPCODE_unknown itself have no class, and null is the answer for
    // them.
    if (opcode < OPCODE_add || opcode == OPCODE_unknown) {
      EXPECT_EQ(instruction, nullptr) << i;
    } else {
      ASSERT_NE(instruction, nullptr) << i;
      EXPECT_EQ(instruction->Opcode(), opcode);
      // Without modifiers and operands, the text is the bare mnemonic.
      EXPECT_EQ(instruction->ToString(), OpcodeName(opcode));
    }
  }
}

TEST(CreationTest, CloneReadsTheSameAndWritesItsOwn) {
  rdstatInstruction original;
  original.AddModifier(INSTRUCTION_MODIFIER_b32);
  original.AddInput(CreateScalarTempOperand(1));
  original.AddOutput(CreateTempOperand(2));
  original.AddOutput(CreateDependency(OPERAND_DEPENDENCY_Generic));
  const std::unique_ptr<Instruction> clone(CloneInstruction(&original));
  // The same operand object, not an equal one: both instructions are its consumers.
  EXPECT_EQ(clone->Input(0), original.Input(0));
  EXPECT_EQ(clone->width(), 32);
  // The dependency is not taken over, so one of the two outputs remains.
  ASSERT_EQ(clone->Outputs().size(), 1u);
  EXPECT_EQ(clone->Output(0)->RegisterType(), OPERAND_REGISTER_Temp);
  // A register of its own, as two writers of register 2 would overwrite each other.
  EXPECT_NE(clone->Output(0)->Index(), 2);
}

struct LikeCase {
  RegisterType type, like;
};

class CreateOperandLikeTest : public testing::TestWithParam<LikeCase> {};

TEST_P(CreateOperandLikeTest, CanHoldTheValue) {
  const std::unique_ptr<Operand> operand(CreateOperand(GetParam().type));
  const std::unique_ptr<Operand> like(CreateOperandLike(operand.get()));
  EXPECT_EQ(like->RegisterType(), GetParam().like);
}

INSTANTIATE_TEST_SUITE_P(
    Creation, CreateOperandLikeTest,
    testing::Values(LikeCase{OPERAND_REGISTER_Sheet, OPERAND_REGISTER_Shift},
                    LikeCase{OPERAND_REGISTER_Spill, OPERAND_REGISTER_Temp},
                    LikeCase{OPERAND_REGISTER_ScalarSpill,
                             OPERAND_REGISTER_ScalarTemp},
                    LikeCase{OPERAND_REGISTER_Vote, OPERAND_REGISTER_Vote}),
    [](const auto& info) { return "Case" + std::to_string(info.index); });

TEST(CreationTest, KnowsNeighboursAboveAndBelow) {
  rdnxyiInstruction read;
  read.AddInput(CreateShiftOperand(0));
  read.AddInput(CreateConstantOperand(OPERAND_CONSTANT_MemImm, 0x101));
  EXPECT_TRUE(ReadsNeighbourY(&read));
  // The constants 0x101 and 1 differ in bit 8 alone. The old one comes back to the caller, who has
  // to delete it, as no program keeps it.
  read.ReplaceInputAt(1, CreateConstantOperand(OPERAND_CONSTANT_MemImm, 1))
      ->DeleteIfUnused();
  EXPECT_FALSE(ReadsNeighbourY(&read));
}

TEST(CreationTest, TransferIsUnstalledUntilAStallReadsItsInterlock) {
  ldvecInstruction load;
  load.AddOutput(CreateInterlockOperand());
  EXPECT_TRUE(IsUnstalledIo(&load));
  // Declared after the load, so it is destroyed first and leaves the interlock's consumers while
  // the load still holds the operand.
  stallInstruction stall;
  stall.AddInput(load.Output(0));
  EXPECT_FALSE(IsUnstalledIo(&load));
}

}  // namespace
}  // namespace korvane
