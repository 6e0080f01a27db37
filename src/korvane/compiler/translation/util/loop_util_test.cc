/*
 * Tests the loop helpers on small programs that are read from text, with values looked up by their
 * printed names. One shared loop serves the questions about carried values and dependence, and
 * another is built step by step with the helpers themselves. A long chain of sums shows that the
 * backward walks do not repeat themselves. The affine cases run from one table, after bounds were
 * inferred for each program.
 */
#include "korvane/compiler/translation/util/loop_util.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/translation/util/bounds_inference.h"

namespace korvane::translation {
namespace {

// The first output with that name, or null. The tests use most results without a check, so a
// misspelled name would crash them.
Operand* FindValue(const Program& program, const std::string& name) {
  for (const Instruction* instruction : program.instructions()) {
    for (Operand* output : instruction->Outputs()) {
      if (output->ToString() == name) return output;
    }
  }
  return nullptr;
}

// Sums up x + counter.
constexpr char kLoop[] =
    "mov st0 <- 2; mov t0 <- 0; mov t5 <- x;"
    "loop handle0, st1, null, null, t1, null <- null, st0, 6, 1, t0, t5;"
    "add t2 <- t5, st1; add t3 <- t1, t2; add t4 <- t5, 1; mul t6 <- t4, t4;"
    "endloop null, st2, null, null, t7, null <- handle0, st1, 6, 1, t3, t5;"
    "mov t8 <- t7;";

TEST(LoopUtilTest, FollowsCarriedValues) {
  const auto program = ReadCode(kLoop);
  Instruction* const loop = FindValue(*program, "t1")->producer();
  // Both are at place 4: endloop reads t3 there and the loop gives t1, having taken in t0. The
  // exit value t7 has the same place.
  EXPECT_EQ(GetLoopTopValue(FindValue(*program, "t3")),
            FindValue(*program, "t1"));
  // Endloop hands back the counter unchanged, so its top and its bottom are one operand.
  EXPECT_EQ(GetLoopTopValue(FindValue(*program, "st1")),
            FindValue(*program, "st1"));
  // Only an add reads t2, and no endloop.
  EXPECT_EQ(GetLoopTopValue(FindValue(*program, "t2")), nullptr);
  EXPECT_EQ(GetLoopBottomValue(FindValue(*program, "t1")),
            FindValue(*program, "t3"));
  EXPECT_EQ(GetLoopExitValue(loop, FindValue(*program, "t0")),
            FindValue(*program, "t7"));
  // The only reader of t0 is the loop, so the search goes on behind it with t7, which the last
  // move reads.
  EXPECT_EQ(GetFirstConsumerAcrossLoop(FindValue(*program, "t0")),
            program->LastInstruction());
}

TEST(LoopUtilTest, CreatesLoopsThatCarryValues) {
  const auto program = ReadCode("mov t0 <- 1; terminate;");
  Operand* const initial = FindValue(*program, "t0");
  Instruction* const loop = CreateLoop(
      program->LastInstruction(), program->GetConstantOperand(3),
      program->GetConstantOperand(9), program->GetConstantOperand(2));
  const LoopCarriedValue value = AddLoopCarriedValue(loop, initial);
  Instruction* const end = GetBlockHandleTarget(loop);
  // AddLoopCarriedValue() leaves the bottom value without a producer. This add, which doubles the
  // value in each round, supplies it.
  Instruction* const step = CreateInstruction(end, OPCODE_add);
  step->AddInput(value.top);
  step->AddInput(value.top);
  step->AddOutput(value.bottom);
  program->InsertInstruction(end, step);

  // Standing just before endloop is enough to belong to the loop.
  EXPECT_EQ(step->block_head(), loop);
  EXPECT_EQ(GetLoopTopValue(value.bottom), value.top);
  // The start is found through the move that CreateLoop() puts before the loop.
  ASSERT_TRUE(HasConstantLoopBounds(loop));
  const LoopBounds bounds = GetConstantLoopBounds(loop);
  EXPECT_EQ(bounds.start, 3);
  EXPECT_EQ(bounds.limit, 9);
  EXPECT_EQ(bounds.step, 2);
  // The same constants count as exact only after their bounds were inferred.
  EXPECT_FALSE(HasExactLoopBounds(loop));
  InferBounds(program.get());
  EXPECT_TRUE(HasExactLoopBounds(loop));
}

TEST(LoopUtilTest, TellsWhatDependsOnTheLoop) {
  const auto program = ReadCode(kLoop);
  const Instruction* const loop = FindValue(*program, "t1")->producer();
  const auto depends = [&](const char* name) {
    return IsLoopDependent(loop, FindValue(*program, name));
  };
  const auto hoistable = [&](const char* name, bool with_producers) {
    return IsHoistable(FindValue(*program, name)->producer(), with_producers);
  };
  EXPECT_TRUE(depends("st1"));
  EXPECT_TRUE(depends("t2"));
  // The loop takes in t5, and t6 is computed from nothing but t5 and constants, though both are
  // read within the loop.
  EXPECT_FALSE(depends("t5"));
  EXPECT_FALSE(depends("t6"));
  // Moving producers along does not help, as t2 reads the counter itself.
  EXPECT_FALSE(hoistable("t2", true));
  EXPECT_TRUE(hoistable("t4", false));
  // t6 reads t4, which is made in the loop, so it can only leave together with t4.
  EXPECT_FALSE(hoistable("t6", false));
  EXPECT_TRUE(hoistable("t6", true));
  // t8 stands behind the loop, in no block that it could leave.
  EXPECT_FALSE(hoistable("t8", true));
}

// Sums of sums have 2^60 paths.
TEST(LoopUtilTest, AnswersForChainsAtOnce) {
  std::string code =
      "loop handle0, st1, null, null <- null, 0, 6, 1; add t0 <- 1, 1;";
  // Each sum reads the one before it twice, so the paths double 60 times. The test ends only if
  // each value is walked through once.
  for (int i = 0; i < 60; ++i) {
    const std::string from = "t" + std::to_string(i);
    code += "add t" + std::to_string(i + 1) + " <- " + from + ", " + from + ";";
  }
  const auto program =
      ReadCode(code + "endloop null, st2, null, null <- handle0, st1, 6, 1;");
  const Operand* const last = FindValue(*program, "t60");
  EXPECT_FALSE(IsLoopDependent(program->FirstInstruction(), last));
  EXPECT_TRUE(IsHoistable(last->producer(), true));
  AffineExpression expression;
  expression.base = FindValue(*program, "st1");
  // The counter is nowhere in the chain. Each failed sum must be remembered, or its second input
  // would start the same search again.
  EXPECT_FALSE(MatchAffineExpression(*program, last, &expression));
}

// Where `matches` is false, scale and offset are not compared.
struct AffineCase {
  const char* code;
  bool matches;
  int32_t scale;
  Bounds offset;
};

TEST(MatchAffineExpressionTest, FindsScaleAndOffsetOfTheBase) {
  // The first two cases differ in order only: t0 * 4 + 3 keeps the offset 3, while (t0 + 3) * 4
  // turns it into 12. The last two fail because t0 * t0 has no constant factor, and because 3 - t0
  // has the base on the right.
  const AffineCase kCases[] = {
      {"mul t1 <- t0, 4; add t9 <- t1, 3;", true, 4, Bounds(3)},
      {"add t1 <- t0, 3; mul t9 <- t1, 4;", true, 4, Bounds(12)},
      {"add t1 <- 3, t0; shl t9 <- t1, 2;", true, 4, Bounds(12)},
      {"sub t1 <- t0, 3; mov t9 <- t1;", true, 1, Bounds(-3)},
      {"mad t9 <- t0, 2, 5;", true, 2, Bounds(5)},
      {"mad t9 <- 5, 2, t0;", true, 1, Bounds(10)},
      {"mul t9 <- t0, t0;", false, 1, Bounds(0)},
      {"sub t9 <- 3, t0;", false, 1, Bounds(0)},
  };
  for (const AffineCase& c : kCases) {
    const auto program = ReadCode(std::string("mov t0 <- x;") + c.code);
    // Offsets are taken from inferred bounds, even those of constants, so this must come before
    // the match.
    InferBounds(program.get());
    AffineExpression expression;
    expression.base = FindValue(*program, "t0");
    ASSERT_EQ(
        MatchAffineExpression(*program, FindValue(*program, "t9"), &expression),
        c.matches)
        << c.code;
    if (!c.matches) continue;
    EXPECT_EQ(expression.scale, c.scale) << c.code;
    EXPECT_EQ(expression.offset, c.offset) << c.code;
  }
}

}  // namespace
}  // namespace korvane::translation
