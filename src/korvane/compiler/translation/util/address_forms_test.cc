/*
 * Checks the address forms on short programs written as text. Most tests decompose the last value
 * of a program and look at its base and numbers, after inferring the bounds or alignments that the
 * functions ask for. Rebuild also goes the way back and lists the instructions that a form turns
 * into.
 */
#include "korvane/compiler/translation/util/address_forms.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/translation/util/alignment_inference.h"
#include "korvane/compiler/translation/util/bounds_inference.h"

namespace korvane::translation {
namespace {

// The last instruction must have an output, so these programs do not end with a terminate.
Operand* LastValue(const Program& program) {
  return program.LastInstruction()->Output(0);
}

// What the last value of the code should become. Where the base is the register written last, with
// scale 1 and offset 0, the value must be left whole.
struct ScaledCase {
  const char* code;
  const char* base;  // Null if there is none.
  int64_t scale, offset;
};

TEST(DecomposeScaledOffsetOperandTest, ComputesWithScaleAndOffset) {
  // The products by 300 reach 76500 for a t0 of 255, more than 16 bits hold, so the remainder by 3
  // must stay. In the case with div.b32, the reader is wider than the product, which ends the
  // walk.
  const ScaledCase kCases[] = {
      {"add t1 <- t0, 3; mul t2 <- t1, 4;", "t0", 4, 12},
      {"add t1 <- t0, 3; div t2 <- t1, 2;", "t2", 1, 0},
      {"mul t1 <- t0, 4; add t2 <- t1, 8; div t3 <- t2, 4;", "t0", 1, 2},
      {"mul t1 <- t0, 4; add t2 <- t1, 6; rem t3 <- t2, 4;", nullptr, 0, 2},
      {"mul t1 <- t0, 4; sub t2 <- t1, 2; rem t3 <- t2, 4;", nullptr, 0, 2},
      {"shl t1 <- t0, 31;", "t1", 1, 0},
      {"shl t1 <- t0, 14; shr t2 <- t1, 14;", "t2", 1, 0},
      {"mul t1 <- t0, 300; rem t2 <- t1, 3;", "t2", 1, 0},
      {"shl.b8 t1 <- t0, 7; shr t2 <- t1, 6;", "t2", 1, 0},
      {"mul.b8 t1 <- t0, 96; add t2 <- t1, 3; rem t3 <- t2, 3;", "t3", 1, 0},
      {"mul t1 <- t0, 300; div.b32 t2 <- t1, 300;", "t2", 1, 0},
      {"div t1 <- t0, 0;", "t1", 1, 0},
      {"mad t1 <- t0, 3, 5;", "t0", 3, 5},
      {"mad.f4 t1 <- t0, 3, 5;", "t1", 1, 0},
      {"add t1 <- t0, x;", "t1", 1, 0},
  };
  for (const ScaledCase& c : kCases) {
    // The mask limits t0 to 0 to 255, and InferBounds makes that known before the form is
    // computed.
    const auto program = ReadCode(std::string("and t0 <- x, 255; ") + c.code);
    InferBounds(program.get());
    const ScaledOffsetOperand form =
        DecomposeScaledOffsetOperand(LastValue(*program));
    EXPECT_EQ(form.base == nullptr ? "" : form.base->ToString(),
              c.base == nullptr ? "" : c.base)
        << c.code;
    EXPECT_EQ(form.scale, c.scale) << c.code;
    EXPECT_EQ(form.offset, c.offset) << c.code;
  }
}

TEST(OffsetOperandTest, LooksThroughOneMoveAndBecomesAnAddition) {
  const auto program =
      ReadCode("add t1 <- t0, 4; mov t2 <- t1; sub t3 <- t2, 1;");
  // The subtraction gives -1 and the mov ends the walk at t1. The addition of 4 is not entered, or
  // the result would be t0 + 3.
  const OffsetOperand form = DecomposeOffsetOperand(LastValue(*program));
  EXPECT_EQ(form.base->ToString(), "t1");
  EXPECT_EQ(form.offset, -1);
  Instruction* const last = program->LastInstruction();
  const Operand* const value =
      MaterializeOffsetOperand(form, last->modifiers(), last);
  EXPECT_EQ(value->producer()->Opcode(), OPCODE_add);
  // The new addition must lie directly before the instruction that was named.
  EXPECT_EQ(program->NextInstruction(value->producer()), last);
}

TEST(OffsetOperandTest, KnowsMultiples) {
  const auto program = ReadCode("mul t1 <- t0, 8; add t2 <- t1, 4;");
  InferAlignments(program.get());
  // t1 is a multiple of 8, so adding 4 leaves a multiple of 4 but not of 8, while adding 16 keeps
  // the 8.
  const OffsetOperand form = DecomposeOffsetOperand(LastValue(*program));
  EXPECT_TRUE(IsOffsetOperandAligned(*program, form, 4));
  EXPECT_FALSE(IsOffsetOperandAligned(*program, form, 8));
  EXPECT_TRUE(IsOffsetOperandAligned(*program, {form.base, 16}, 8));
  EXPECT_FALSE(IsOffsetOperandAligned(*program, {nullptr, 3}, 2));
}

// The last value of the code as a form, and what it becomes.
std::string Rebuild(const std::string& code) {
  // The terminate gives Materialize a place to insert before, and the form a block to stay in.
  const auto program = ReadCode(code + "terminate;");
  Instruction* const last = program->LastInstruction();
  Operand* const value = program->PreviousInstruction(last)->Output(0);
  const SumWithSymbols form(value, last);
  const size_t old_size = program->instructions().size();
  Operand* result = form.Materialize(last);
  // A result without a producer, such as a constant, is shown by its own text.
  std::string text = result->producer() == nullptr ? result->ToString() : "";
  size_t index = 0;
  for (const Instruction* instruction : program->instructions()) {
    // New instructions lie between the old ones and the terminate. With 4 old instructions, the
    // first 3 are skipped and the list begins at the fourth.
    if (++index < old_size || instruction == last) continue;
    text +=
        instruction->Mnemonic() + " " + instruction->Input(1)->ToString() + ";";
  }
  return text;
}

// An added and a subtracted __s cancel, while an __s that is added twice needs two additions. A
// moved constant comes back without any instruction.
TEST(SumWithSymbolsTest, KeepsSymbolsApart) {
  EXPECT_EQ(
      Rebuild("add.s t1 <- t0, __s; sub.s t2 <- t1, __s; add.s t3 <- t2, 5;"),
      "add 5;");
  EXPECT_EQ(
      Rebuild("add.s t1 <- t0, __s; add.s t2 <- t1, __s; sub.s t3 <- t2, __r;"),
      "add __s;add __s;sub __r;");
  EXPECT_EQ(Rebuild("mov t1 <- 7;"), "7");
}

TEST(SumWithSymbolsTest, OrdersValuesNotNames) {
  // The register gets another value between the two sums.
  const auto program = ReadCode(
      "mov t0 <- x; add t1 <- t0, 1; mov t0 <- y; add t2 <- t0, 1; add t3 <- "
      "t0, 1;");
  std::vector<SumWithSymbols> forms;
  // The walk goes through the moves, so the first sum stands on x and the others on y, although
  // all three read t0.
  for (const Instruction* instruction : program->instructions()) {
    if (instruction->Opcode() == OPCODE_add) {
      forms.emplace_back(instruction->Output(0), program->LastInstruction());
    }
  }
  const auto equal = [](const SumWithSymbols& a, const SumWithSymbols& b) {
    return !(a < b) && !(b < a);
  };
  EXPECT_FALSE(equal(forms[0], forms[1]));
  EXPECT_TRUE(equal(forms[1], forms[2]));
  // The offset is now 2 against 1 on the same base, so the order is settled by the offset.
  forms[2] += program->GetConstantOperand(1);
  EXPECT_TRUE(forms[1] < forms[2]);
}

}  // namespace
}  // namespace korvane::translation
