#include "korvane/compiler/execution/constant_folding.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/instruction_builder.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane {
namespace {

struct FoldCase {
  const char* name;
  const char* code;
  std::optional<int64_t> result;
};

class CanFoldTest : public testing::TestWithParam<FoldCase> {};

TEST_P(CanFoldTest, OnlyWhatIsTheSameEverywhere) {
  const auto program = ReadCode(
      ".buffer __in IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16\n"
      ".set __four=4\n" +
      std::string(GetParam().code) + ";\n");
  EXPECT_EQ(EvaluateConstant(*program, *program->FirstInstruction()),
            GetParam().result);
}

INSTANTIATE_TEST_SUITE_P(
    Fold, CanFoldTest,
    testing::Values(
        FoldCase{"Sum", "add.s t0 <- 32767, 1", -32768},
        FoldCase{"Symbol", "add t0 <- __four, 1", 5},
        FoldCase{"Comparison", "slt p0 <- 1, 2", -1},
        FoldCase{"LaneExchange", "expand t0 <- 7, 2, 2", 7},
        FoldCase{"SameHalo", "makehalo s0 <- 7, 7", 7},
        FoldCase{"EvenButterfly", "butterfly t0 <- 7, 0, 0, 0", 7},

        FoldCase{"BufferNumber", "add t0 <- __in, 1", {}},
        FoldCase{"Register", "add t0 <- t1, 1", {}},
        FoldCase{"Position", "add t0 <- x, 1", {}},
        FoldCase{"TwoResults", "addw t0, t1 <- 1, 2, 0, 0", {}},
        FoldCase{"State", "srdstat st0 <- 2", {}},
        FoldCase{"DivisionByZero", "div t0 <- 7, 0", {}},
        FoldCase{"ExpansionByZero", "expand t0 <- 7, 0, 2", {}},
        FoldCase{"SaturationOf64Bits", "add.b64.sat t0 <- 1, 2", {}},
        FoldCase{"HalvesOf8Bits", "addfp.b8 t0 <- 1, 2", {}},
        FoldCase{"Halo", "makehalo s0 <- 7, 8", {}},
        FoldCase{"InvertingButterfly", "butterfly t0 <- 7, 0, 0, 1", {}},
        FoldCase{
            "DifferentProcessors", "madnn.b32.f8 t0 <- 65536, 65536, 0", {}}),
    [](const auto& info) { return std::string(info.param.name); });

class FoldConstantTest : public testing::Test {
 protected:
  Operand* Int(int64_t value) { return program_->GetConstantOperand(value); }

  const std::unique_ptr<Program> program_ = ReadCode("set t0 <- 1;\n");
  Operand* const t0_ = program_->FirstInstruction()->Output(0);
};

TEST_F(FoldConstantTest, ATreeOfConstantsBecomesOne) {
  Instruction* const product = BuildInstruction(OPCODE_mul, {Int(3), Int(4)});
  Instruction* const sum =
      BuildInstruction(OPCODE_add, {Int(2), product->Output(0)});
  Operand* const result = FoldConstant(program_.get(), sum->Output(0));
  EXPECT_EQ(result->ToString(), "14");
  result->DeleteIfUnused();
}

TEST_F(FoldConstantTest, PredicatesStayPredicates) {
  Instruction* const less = BuildInstruction(OPCODE_slt, {Int(1), Int(2)});
  Operand* const result = FoldConstant(program_.get(), less->Output(0));
  EXPECT_EQ(result->ToString(), "spt");
  result->DeleteIfUnused();
}

TEST_F(FoldConstantTest, WhatIsNotKnownStays) {
  Instruction* const product = BuildInstruction(OPCODE_mul, {Int(3), Int(4)});
  Instruction* const sum =
      BuildInstruction(OPCODE_add, {t0_, product->Output(0)});
  EXPECT_EQ(FoldConstant(program_.get(), sum->Output(0)), sum->Output(0));
  EXPECT_EQ(sum->Input(1)->ToString(), "12");
  EXPECT_EQ(FoldConstant(program_.get(), t0_), t0_) << "Linked already";
  delete sum;
}

}  // namespace
}  // namespace korvane
