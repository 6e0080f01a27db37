/*
 * Builds pairs in both ways, from instructions that have operands and from empty ones that get
 * them later, and compares the printed pair and its children. Some tests also look at the links of
 * the operands, which must name the pair and not the children. The pairs own the instructions
 * passed to them, so the tests delete only what no pair takes.
 */
#include "korvane/compiler/representation/bundled_instruction.h"

#include <initializer_list>
#include <memory>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program.h"

namespace korvane {
namespace {

class BundledInstructionTest : public testing::Test {
 protected:
  // Operands are scalar registers, unless they are constants.
  Operand* Register(int number) {
    // Tests ask for the same number again to look at its links, so this has to return the same
    // operand each time.
    return program_.GetOperand(SIMPLE_OPERAND_ScalarTemp, number);
  }
  Operand* Constant(int value) { return program_.GetConstantOperand(value); }

  Instruction* Make(Opcode opcode, std::initializer_list<Operand*> outputs,
                    std::initializer_list<Operand*> inputs) {
    Instruction* const instruction = CreateInstruction(nullptr, opcode);
    instruction->set_program(&program_);
    for (Operand* output : outputs) instruction->AddOutput(output);
    for (Operand* input : inputs) instruction->AddInput(input);
    return instruction;
  }

  Program program_;
};

TEST_F(BundledInstructionTest, ListsTheOperandsOfBoth) {
  Instruction* const abs = Make(OPCODE_abs, {Register(1)}, {Register(0)});
  Instruction* const sub =
      Make(OPCODE_sub, {Register(2)}, {Register(0), Constant(3)});
  const BundledInstruction pair(abs, sub);
  // The null fills the second place of abs, which reads only one input.
  EXPECT_EQ(pair.ToString(), "abs&sub st1, st2 <- st0, null, st0, 3");
  EXPECT_EQ(Register(1)->producer(), &pair);
  // The pair reads st0 once for each child, and each read counts.
  EXPECT_EQ(Register(0)->consumers().size(), 2u);
  EXPECT_EQ(Register(0)->consumers().front(), &pair);
  EXPECT_TRUE(pair.IsScalar());
}

TEST_F(BundledInstructionTest, DealsOutWhatItGetsLater) {
  // Neither child has inputs, which makes the pair deal out its own.
  BundledInstruction pair(new selInstruction, new shlInstruction);
  pair.set_program(&program_);
  for (int i : {1, 2}) pair.AddOutput(Register(i));
  for (int i : {3, 4, 5, 6, 7}) pair.AddInput(Register(i));
  EXPECT_EQ(pair.Children().front()->ToString(),
            "sel.b16 st1 <- st3, st4, st5");
  EXPECT_EQ(pair.Children().back()->ToString(), "shl.b16 st2 <- st6, st7");
}

TEST_F(BundledInstructionTest, BypassAlsoGoesToTheRegister) {
  BundledInstruction pair(new addInstruction, new shlInstruction);
  pair.set_program(&program_);
  // The outputs come first, because the bypass below looks for one that the first child writes.
  for (int i : {1, 2}) pair.AddOutput(Register(i));
  for (int i : {3, 4}) pair.AddInput(Register(i));
  Operand* const bypass = CreateOperand(OPERAND_REGISTER_Bypass, 0);
  EXPECT_TRUE(pair.HasOutputToBypass(bypass));
  pair.AddInput(bypass);
  pair.AddInput(Register(5));
  EXPECT_EQ(pair.Opcode(), OPCODE_FUSED);
  // The tee stands for bypass0 and st1 together, as st1 is a real output that has to be kept.
  EXPECT_EQ(pair.Children().front()->ToString(), "add.b16 tee <- st3, st4");
  EXPECT_EQ(pair.Children().back()->ToString(), "shl.b16 st2 <- bypass0, st5");
}

TEST_F(BundledInstructionTest, FusesOnlyAResultWithItsOnlyReader) {
  Instruction* const sub =
      Make(OPCODE_sub, {Register(1)}, {Register(0), Constant(1)});
  // No pair takes this one, so the test owns it.
  const std::unique_ptr<Instruction> shl(
      Make(OPCODE_shl, {Register(2)}, {Constant(7), Register(1)}));
  EXPECT_TRUE(CanBeBundled(sub, shl.get()));
  EXPECT_FALSE(CanBeFused(sub, shl.get())) << "shl needs it as input 0";

  // Without this, st1 would have two readers and could not be fused with either.
  shl->RemoveInputAt(1);
  Instruction* const add =
      Make(OPCODE_add, {Register(3)}, {Constant(7), Register(1)});
  EXPECT_TRUE(CanBeFused(sub, add));
  FusedInstruction pair(sub, add);
  // The bypass moves in front of the 7, which add allows as it is commutative.
  EXPECT_EQ(pair.ToString(), "sub&add null, st3 <- st0, 1, bypass0, 7");
  EXPECT_EQ(pair.Children().front()->ToString(), "sub bypass0 <- st0, 1");
  EXPECT_EQ(pair.Children().back()->ToString(), "add st3 <- bypass0, 7");
}

TEST_F(BundledInstructionTest, FusedPairReadFromTextGetsItsBypassInTheEnd) {
  FusedInstruction pair(new satuInstruction, new addInstruction);
  pair.set_program(&program_);
  pair.AddOutput(Register(9));
  for (int i : {1, 2, 3, 4}) pair.AddInput(Register(i));
  EXPECT_EQ(pair.ToString(), "satu.add.b16 st9 <- st1, st2, st3, st4");
  pair.FinalizeOperands();
  // satu takes three inputs, so the bypass lands between st3 and st4.
  EXPECT_EQ(pair.ToString(),
            "satu.b16&add.b16 null, st9 <- st1, st2, st3, bypass0, st4");
  EXPECT_EQ(pair.Children().back()->ToString(), "add.b16 st9 <- bypass0, st4");
}

TEST_F(BundledInstructionTest, TakesOverDependencies) {
  Operand* const before = CreateDependency(OPERAND_DEPENDENCY_Generic);
  Operand* const between = CreateDependency(OPERAND_DEPENDENCY_Generic);
  Instruction* const a =
      Make(OPCODE_abs, {Register(1), between}, {Register(0), before});
  Instruction* const b =
      Make(OPCODE_abs, {Register(2)}, {Register(0), before, between});
  const BundledInstruction pair(a, b);
  // Both children wait for it, but the pair lists it once.
  EXPECT_EQ(before->consumers().size(), 1u);
  EXPECT_EQ(between->producer(), &pair);
  // The pair must not wait for itself, though it still writes the dependency for others.
  EXPECT_TRUE(between->consumers().empty());
}

}  // namespace
}  // namespace korvane
