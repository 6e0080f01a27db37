/*
 * Checks constant folding from single instructions up to trees of them. EvaluateConstant must give
 * the exact number, or nothing where a result is not certain for every lane and processor. Its
 * results then serve as the truth for the interval arithmetic of Bounds: random numbers are
 * computed with it and must lie in the range that Bounds derives. Last, FoldConstant gets
 * instructions that were built but not linked, where it also matters who deletes what.
 */
#include "korvane/compiler/execution/constant_folding.h"

#include <algorithm>
#include <memory>
#include <random>
#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/bounds.h"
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
  // The two directives declare the names __in and __four for the cases. They are no instructions,
  // so the first instruction is the one from the case.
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
        FoldCase{"ExactFloat", "mulfp t0 <- 1.5h, 2.5h", 0x4380},
        FoldCase{"WholeFloat", "f2i.s t0 <- -2.0h", -2},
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
        FoldCase{"RoundedFloat", "addfp t0 <- 2047.0h, 0.5h", {}},
        FoldCase{"FloatWithAFraction", "f2i.s t0 <- -2.5h", {}},
        FoldCase{"NumberBeyondHalves", "i2f.s t0 <- 65536, 32", {}},
        FoldCase{"LongFloatAsHalf", "mov.fp t0 <- 2.5f", {}},
        FoldCase{"WholeLongFloat", "f2i.s t0 <- 3.0f", {}},
        FoldCase{"FloatsWithManyDigits", "sltfp.b32 p0 <- 0.1f, 0.11f", {}},
        FoldCase{"Halo", "makehalo s0 <- 7, 8", {}},
        FoldCase{"InvertingButterfly", "butterfly t0 <- 7, 0, 0, 1", {}},
        FoldCase{
            "DifferentProcessors", "madnn.b32.f8 t0 <- 65536, 65536, 0", {}}),
    [](const auto& info) { return std::string(info.param.name); });

// --- Value ranges tell the truth about what instructions compute.

struct RangeCase {
  Opcode opcode;
  Bounds (*range)(const Bounds& a, const Bounds& b);
};

class RangeTest : public testing::TestWithParam<RangeCase> {};

TEST_P(RangeTest, HoldsEveryResult) {
  const std::unique_ptr<Program> program = ReadCode("nop;\n");
  std::mt19937 random(1);
  // The generator has a fixed seed, so a failure comes back with the same numbers in the next run.
  for (int i = 0; i < 2000; ++i) {
    const auto draw = [&random] {
      return std::uniform_int_distribution<int64_t>(-40, 40)(random);
    };
    const int64_t a = draw(), b = draw();
    const int64_t a_end = draw(), b_end = draw();
    // Each input is one end of its own range, which tests the edges: a = 5 and a_end = -3 give the
    // range from -3 to 5.
    const Bounds a_range(std::min(a, a_end), std::max(a, a_end));
    const Bounds b_range(std::min(b, b_end), std::max(b, b_end));
    // Nothing links this instruction into the program, so the test owns it. It computes in 64 bits
    // because 40 * 2^40 would not fit into fewer than 46.
    const std::unique_ptr<Instruction> instruction(BuildInstruction(
        GetParam().opcode,
        {program->GetConstantOperand(a), program->GetConstantOperand(b)},
        {INSTRUCTION_MODIFIER_s, INSTRUCTION_MODIFIER_b64}));
    const std::optional<int64_t> result =
        EvaluateConstant(*program, *instruction);
    if (!result) continue;  // Division by 0.
    const Bounds range = GetParam().range(a_range, b_range);
    ASSERT_TRUE(Bounds(*result, *result).IsWithin(range))
        << *instruction << " = " << *result << " from " << a_range << " and "
        << b_range << " to " << range;
  }
}

using Range = const Bounds&;
INSTANTIATE_TEST_SUITE_P(
    Range, RangeTest,
    testing::Values(
        RangeCase{OPCODE_add, [](Range a, Range b) { return a + b; }},
        RangeCase{OPCODE_sub, [](Range a, Range b) { return a - b; }},
        RangeCase{OPCODE_mul, [](Range a, Range b) { return a * b; }},
        RangeCase{OPCODE_div,
                  [](Range a, Range b) { return a.DivideInteger(b); }},
        RangeCase{OPCODE_rem, [](Range a, Range b) { return a.Remainder(b); }},
        RangeCase{OPCODE_min, [](Range a, Range b) { return a.Min(b); }},
        RangeCase{OPCODE_max, [](Range a, Range b) { return a.Max(b); }},
        RangeCase{OPCODE_shl, [](Range a, Range b) { return a.ShiftLeft(b); }},
        RangeCase{OPCODE_and, [](Range a, Range b) { return a.And(b); }},
        RangeCase{OPCODE_or, [](Range a, Range b) { return a.Or(b); }}),
    [](const auto& info) {
      return std::string(OpcodeName(info.param.opcode));
    });

class FoldConstantTest : public testing::Test {
 protected:
  Operand* Int(int64_t value) { return program_->GetConstantOperand(value); }

  // Must be declared before t0_, which is initialized from it. The instruction in it is linked,
  // unlike those that the tests build.
  const std::unique_ptr<Program> program_ = ReadCode("set t0 <- 1;\n");
  Operand* const t0_ = program_->FirstInstruction()->Output(0);
};

TEST_F(FoldConstantTest, ATreeOfConstantsBecomesOne) {
  Instruction* const product = BuildInstruction(OPCODE_mul, {Int(3), Int(4)});
  Instruction* const sum =
      BuildInstruction(OPCODE_add, {Int(2), product->Output(0)});
  // Folds from the inputs up: 3 * 4 = 12, then 2 + 12 = 14. Both instructions are gone afterwards,
  // and only the new constant is left to give back.
  Operand* const result = FoldConstant(program_.get(), sum->Output(0));
  EXPECT_EQ(result->ToString(), "14");
  result->DeleteIfUnused();
}

TEST_F(FoldConstantTest, PredicatesStayPredicates) {
  Instruction* const less = BuildInstruction(OPCODE_slt, {Int(1), Int(2)});
  // The comparison computes -1, but its output is a predicate, so the constant has to be one as
  // well and not the number.
  Operand* const result = FoldConstant(program_.get(), less->Output(0));
  EXPECT_EQ(result->ToString(), "spt");
  result->DeleteIfUnused();
}

TEST_F(FoldConstantTest, WhatIsNotKnownStays) {
  Instruction* const product = BuildInstruction(OPCODE_mul, {Int(3), Int(4)});
  Instruction* const sum =
      BuildInstruction(OPCODE_add, {t0_, product->Output(0)});
  // A register among the inputs keeps the sum, but not its other input: the product is still
  // replaced by 12. The sum remains the caller's to delete.
  EXPECT_EQ(FoldConstant(program_.get(), sum->Output(0)), sum->Output(0));
  EXPECT_EQ(sum->Input(1)->ToString(), "12");
  EXPECT_EQ(FoldConstant(program_.get(), t0_), t0_) << "Linked already";
  delete sum;
}

}  // namespace
}  // namespace korvane
