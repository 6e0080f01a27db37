/*
 * Tests how instructions and operands stay linked as inputs and outputs are added, removed or
 * destroyed, and what instructions derive from their operands: scalarity, halo coverage, constant
 * values and printed text. Most cases build instructions on the stack without a program; the one
 * about a second definition needs a program, because the replaced operand is looked up there.
 */
#include "korvane/compiler/representation/instruction.h"

#include <memory>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program.h"

namespace korvane {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

TEST(InstructionTest, OperandsKnowWhoWritesAndReadsThem) {
  Operand* const t = CreateTempOperand(0);
  setInstruction set;
  set.AddInput(CreateNumber(1));
  set.AddOutput(t);
  {
    addInstruction add;
    add.AddInput(t);
    add.AddInput(t);
    EXPECT_EQ(t->producer(), &set);
    // A reader is listed once per input, so reading t twice gives two entries, and removing one
    // input takes away just one of them. Leaving the scope destroys add, which has to take the
    // last entry with it.
    EXPECT_THAT(t->consumers(), ElementsAre(&add, &add));
    add.RemoveInputAt(0);
    EXPECT_THAT(t->consumers(), ElementsAre(&add));
  }
  EXPECT_THAT(t->consumers(), IsEmpty());
}

TEST(InstructionTest, SecondDefinitionGetsAnOperandOfItsOwn) {
  Program program;
  Operand* const first = program.GetOperand(SIMPLE_OPERAND_Temp, 0);
  setInstruction one(nullptr), two(nullptr);
  two.set_program(&program);
  one.AddOutput(first);
  // An operand has one producer. As one already writes first, two gets a new operand with the same
  // name, t0, and the program's lookup now leads to the new one. This is why two is given its
  // program before the output is added.
  two.AddOutput(first);
  EXPECT_EQ(first->producer(), &one);
  EXPECT_NE(two.Output(0), first);
  EXPECT_EQ(two.Output(0)->ToString(), "t0");
  EXPECT_EQ(program.GetOperand(SIMPLE_OPERAND_Temp, 0), two.Output(0));
}

TEST(InstructionTest, RefusesItsOwnResultAndRepeatedDependencies) {
  addInstruction add;
  add.AddOutput(CreateTempOperand(0));
  EXPECT_DEATH(add.AddInput(add.Output(0)), "producer_ != this");
  add.AddInput(CreateDependency(OPERAND_DEPENDENCY_Generic));
  // A dependency may be read once only, unlike a register, which the first test reads twice.
  EXPECT_DEATH(add.AddInput(add.Input(0)), "!HasInput");
}

TEST(InstructionTest, ComparesConstantsInItsWidth) {
  addInstruction add;
  add.AddInput(CreateNumber(65535));
  add.AddInput(CreateTempOperand(0));
  // Without a size modifier the add works in 16 bits, where 65535 and -1 have the same bits. In 32
  // bits they differ, so the same question is answered with no below.
  EXPECT_TRUE(add.IsConstantInt(0, -1));
  EXPECT_FALSE(add.IsConstantInt(1, 0));
  add.set_modifiers(InstructionModifiers::Signed32());
  EXPECT_FALSE(add.IsConstantInt(0, -1));
  // Input 1 is a register and has no constant to read, so the fallback 8 comes back.
  EXPECT_EQ(add.ReadConstantInputOr(1, 8), 8);
}

TEST(InstructionTest, FinalizingDropsDependenciesAndAddsTheSize) {
  Operand* const dependency = CreateDependency(OPERAND_DEPENDENCY_Resource);
  stallInstruction first;
  first.AddOutput(dependency);
  addInstruction add;
  add.AddInput(CreateNumber(1));
  add.AddInput(dependency);
  add.AddOutput(CreateTempOperand(0));
  add.FinalizeOperands();
  // The dependency is gone from the inputs and b16 is now written out. The stall below loses its
  // only output, and gets no size.
  EXPECT_EQ(add.ToString(), "add.b16 t0 <- 1");
  first.AddModifier(INSTRUCTION_MODIFIER_s);
  first.FinalizeOperands();
  EXPECT_EQ(first.ToString(), "stall.s");
}

TEST(InstructionTest, ArithmeticIsScalarIfItsResultIs) {
  addInstruction add;
  add.AddInput(CreateTempOperand(0));
  // Without an output there is no scalar result yet, so the answer is no until the scalar register
  // is added.
  EXPECT_FALSE(add.IsScalar());
  add.AddOutput(CreateScalarTempOperand(0));
  EXPECT_TRUE(add.IsScalar());
  ldpInstruction load;
  EXPECT_FALSE(load.IsScalar());
  load.AddOutput(CreateScalarTempOperand(0));
  EXPECT_TRUE(load.IsScalar());
}

TEST(InstructionTest, WantsShiftOutputIfAllItReadsCoversTheHalo) {
  setInstruction set;
  set.AddInput(CreateShiftOperand(0));
  EXPECT_TRUE(set.WantsShiftOutput());
  set.AddInput(CreateTempOperand(0));
  // One input without the halo is enough to say no. An instruction with no inputs says no as well.
  EXPECT_FALSE(set.WantsShiftOutput());
  EXPECT_FALSE(addInstruction().WantsShiftOutput());

  set.AddOutput(CreateShiftOperand(1));
  EXPECT_TRUE(set.RunsInShiftNetwork());
  set.AddModifier(INSTRUCTION_MODIFIER_nh);
  EXPECT_FALSE(set.RunsInShiftNetwork());
}

TEST(StoreInstructionTest, LooksLikeAnAssignment) {
  stuInstruction stu;
  stu.AddOutput(CreateScalarTempOperand(3));
  stu.AddOutput(CreateDependency(OPERAND_DEPENDENCY_Null));
  stu.AddInput(CreateScalarTempOperand(4));
  // Only st4 went through AddInput, yet two operands count as inputs: one of those given to
  // AddOutput is read, not written. The text still prints it left of the arrow.
  EXPECT_EQ(stu.Inputs().size(), 2u);
  EXPECT_THAT(stu.ToString(),
              testing::MatchesRegex("stu st3, nulldep[0-9]+ <- st4"));
}

TEST(StoreInstructionTest, AccumulationShowsItsResultFirst) {
  daaddInstruction daadd;
  daadd.AddOutput(CreateTempOperand(9));
  for (int i = 0; i < 3; ++i) daadd.AddOutput(CreateTempOperand(i));
  daadd.AddInput(CreateTempOperand(3));
  // Four operands went through AddOutput, but only one remains a real output. The text keeps them
  // in the order they were added.
  EXPECT_EQ(daadd.Outputs().size(), 1u);
  EXPECT_EQ(daadd.ToString(), "daadd t9, t0, t1, t2 <- t3");
}

TEST(InstructionTest, EqualMeansSameText) {
  const auto make = [](int64_t value, InstructionModifiers modifiers) {
    auto add = std::make_unique<addInstruction>();
    add->set_modifiers(modifiers);
    add->AddInput(CreateNumber(value));
    return add;
  };
  const InstructionModifiers plain;
  EXPECT_TRUE(make(1, plain)->Equals(*make(1, plain)));
  EXPECT_FALSE(make(1, plain)->Equals(*make(2, plain)));
  // Equality goes by the modifiers as written: a plain add also works in 16 bits, but isn't equal
  // to one that says so.
  EXPECT_FALSE(
      make(1, plain)->Equals(*make(1, InstructionModifiers::Unsigned16())));
}

}  // namespace
}  // namespace korvane
