/*
 * Checks the helpers on single instructions and on short programs that ReadCode() parses from
 * text, against literal masks, indices and operand names. Expected operands are compared as text,
 * so that a missing one fits into the same table as a found one. Two of the tests also count on a
 * helper ending the process when its input asks for more than there is room for.
 */
#include "korvane/compiler/machine_specific/util/machine_specific_util.h"

#include <memory>
#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

std::string TextOf(const Operand* operand) {
  return operand == nullptr ? "none" : operand->ToString();
}

struct OperandCase {
  const char* code;
  const char* broadcast;
  const char* immediate;
};

TEST(MachineSpecificUtilTest, FindsTheOperandsWithOnePlace) {
  // A number given twice counts as one operand, as in 3, 3. A scalar instruction such as add st0
  // has an immediate value but broadcasts nothing, since no lanes read it.
  const OperandCase kCases[] = {
      {"add t0 <- t1, t2;", "none", "none"},
      {"add t0 <- t1, 3;", "3", "3"},
      {"add t0 <- 3, 3;", "3", "3"},
      {"add t0 <- t1, st2;", "st2", "none"},
      {"add st0 <- st1, 3;", "none", "3"},
      {"vldpm t0 <- t1, memimm(255), 2, 1, spill0, spill1;", "2", "2"},
  };
  for (const OperandCase& c : kCases) {
    const auto program = ReadCode(c.code);
    EXPECT_EQ(TextOf(GetBroadcastOperand(program->FirstInstruction())),
              c.broadcast)
        << c.code;
    EXPECT_EQ(TextOf(GetImmediateOperand(program->FirstInstruction())),
              c.immediate)
        << c.code;
  }
  // Both st1 and 3 would have to go to the lanes, and there is room for one.
  const auto crowded = ReadCode("add t0 <- st1, 3;");
  EXPECT_DEATH(GetBroadcastOperand(crowded->FirstInstruction()),
               "Multiple broadcast operands in add");
}

TEST(MachineSpecificUtilTest, KnowsWhichInstructionsShareAWord) {
  const auto resources = [](Opcode opcode) {
    // Created without a program, so the test has to delete it.
    const std::unique_ptr<Instruction> instruction(
        CreateInstruction(nullptr, opcode));
    return GetSlotResources(instruction.get());
  };
  // Two masks clash if they have a bit in common: madnw and stp do, as 15 & 20 is 4, but mul and
  // stp can meet in a word, as 3 & 20 is 0.
  EXPECT_EQ(resources(OPCODE_mul), 3);
  EXPECT_EQ(resources(OPCODE_madnn), 11);
  EXPECT_EQ(resources(OPCODE_madnw), 15);
  EXPECT_EQ(resources(OPCODE_addw), 15);
  EXPECT_EQ(resources(OPCODE_ldp), 16);
  EXPECT_EQ(resources(OPCODE_stp), 20);
  EXPECT_EQ(resources(OPCODE_vstpm), 20);
  // A scalar source costs the move the bit of value 4 as well, 16 + 4; with a vector source it
  // stays at 16.
  const auto moves = ReadCode("mmov spill0 <- st0; mmov spill1 <- t0;");
  EXPECT_EQ(GetSlotResources(moves->FirstInstruction()), 20);
  EXPECT_EQ(GetSlotResources(moves->LastInstruction()), 16);
}

TEST(MachineSpecificUtilTest, PairsPredicatesWithData) {
  const auto program =
      ReadCode("sel t0 <- p1, t1, t2; add.co t3, p3 <- t1, t2;");
  EXPECT_TRUE(HasNamedPredicateInput(program->FirstInstruction()));
  EXPECT_FALSE(HasNamedPredicateInput(program->LastInstruction()));
  EXPECT_FALSE(HasNamedPredicateOutput(program->FirstInstruction()));
  EXPECT_TRUE(HasNamedPredicateOutput(program->LastInstruction()));
  EXPECT_FALSE(
      HasNamedPredicateOutput(program->LastInstruction(), /*relaxed=*/true));
}

TEST(MachineSpecificUtilTest, PacksExtents) {
  // Each side takes five bits, so 31 by 31 fills ten of them and a width of 32 is refused.
  EXPECT_EQ(PackXYExtent(0, 0, 31, 31), 0x3FF);
  EXPECT_EQ(UnpackXYExtent(PackXYExtent(2, 3, 7, 20)), std::pair(5, 17));
  EXPECT_DEATH(PackXYExtent(0, 0, 32, 0), "");
}

TEST(MachineSpecificUtilTest, ReachesAnyNeighbourInSteps) {
  const auto program = ReadCode("copy s0 <- s1; terminate;");
  Instruction* const copy = program->FirstInstruction();
  common::hardware::StencilProcessorDescription processor;
  NeighbourRead read;
  read.axis = 1;
  read.distance = -9;
  read.edge_mask = 0b10011;
  read.source = copy->Input(0);
  read.fallback = program->GetConstantOperand(0);
  read.result = CreateShiftOperand();
  const std::vector<Instruction*> reads =
      CreateNeighborReads(processor, copy, read);
  ASSERT_EQ(reads.size(), 3u);
  program->InsertInstructionListBefore(copy, {reads.begin(), reads.end()});
  EXPECT_EQ(reads[0]->Input(1)->Index(), 0x10C);
  EXPECT_EQ(reads[1]->Input(1)->Index(), 0x10C);
  EXPECT_EQ(reads[2]->Input(1)->Index(), 0x33F);
  // The reads form a chain: the second starts from what the first one fetched, and the last takes
  // the fallback and writes the result that the caller gave.
  EXPECT_EQ(reads[1]->Input(0), reads[0]->Output(0));
  EXPECT_EQ(reads[2]->Input(2), read.fallback);
  EXPECT_EQ(reads[2]->Output(0), read.result);
}

}  // namespace
}  // namespace korvane::translation
