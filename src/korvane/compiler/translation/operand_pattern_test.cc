/*
 * Matches patterns against short programs in text form and checks the captures, the widths, the
 * exclusiveness and the code after a replacement. ReadCode builds the program, ResultOf finds the
 * operand to start from by its opcode, and Matches sets it as the root before it runs the pattern.
 * Some tests use one Match again, so captures of an earlier attempt can still be in it.
 */
#include "korvane/compiler/translation/operand_pattern.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation::pattern {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsNull;

// t2 and t3 have 32 bits, while the mov to t4 cuts to 16, the default width. The mul can be
// matched in both input orders, the shr in one.
constexpr char kCode[] = R"(
mul.b32 t2 <- t0, 5;
shr.b32 t3 <- t2, 8;
mov t4 <- t3;
add t5 <- t4, t1;
)";

// The result of the first instruction with this opcode.
Operand* ResultOf(const Program& program, Opcode opcode) {
  for (const Instruction* instruction : program.instructions()) {
    if (instruction->Opcode() == opcode) return instruction->Output(0);
  }
  return nullptr;
}

bool Matches(const Pattern& pattern, Match* match, Operand* operand) {
  match->root = operand;
  return pattern(match, operand);
}

TEST(OperandPatternTest, CapturesLeaves) {
  const auto program = ReadCode(kCode);
  Operand* const scaled = ResultOf(*program, OPCODE_shr);
  // Index 3 is the highest one captured, so four entries come out, with nulls at 1 and 2. The
  // constant 8 has no producer and passes as 16 bits wide.
  const Pattern pattern =
      Result(OPCODE_shr, {Result(OPCODE_mul, {Capture(3), Immediate({4, 5})}),
                          Width(16, Capture(0))});
  Match match;
  ASSERT_TRUE(Matches(pattern, &match, scaled));
  EXPECT_THAT(match.captures,
              ElementsAre(scaled->producer()->Input(1), IsNull(), IsNull(),
                          program->FirstInstruction()->Input(0)));
}

TEST(OperandPatternTest, AFailedOrderLeavesNoCaptures) {
  const auto program = ReadCode(kCode);
  Operand* const product = ResultOf(*program, OPCODE_mul);
  // Immediate first meets t0 and fails; in the swapped order it gets 5 and captures it as 0, and
  // t0 becomes 1.
  const Pattern pattern =
      Result(OPCODE_mul, {Immediate({5}, Capture(0)), Capture(1)});
  Match match;
  ASSERT_TRUE(Matches(pattern, &match, product));
  EXPECT_THAT(match.captures, ElementsAre(product->producer()->Input(1),
                                          product->producer()->Input(0)));

  // Here the first order fails after its capture.
  Match other;
  ASSERT_TRUE(
      Matches(Result(OPCODE_mul, {Immediate({5}), Capture(0, Capture(1))}),
              &other, product));
  Match third;
  const Pattern late = Result(OPCODE_mul, {Capture(2), Immediate({0})});
  EXPECT_FALSE(Matches(late, &third, product));
  EXPECT_FALSE(Matches(Result(OPCODE_shr, {Immediate({8}), Capture(0)}), &third,
                       ResultOf(*program, OPCODE_shr)))
      << "A shift is not commutative";
}

TEST(OperandPatternTest, WidthsLookThroughMovesThatCutNothing) {
  const auto program = ReadCode(kCode);
  Operand* const moved = ResultOf(*program, OPCODE_mov);
  constexpr WidthOptions kThroughMoves = {/*looks_through_mov=*/true};
  Match match;
  EXPECT_FALSE(Matches(Width(32, Capture(0)), &match, moved));
  // The mov computes 16 bits, which is not more than 32, so it is not looked through although its
  // input has 32.
  EXPECT_FALSE(Matches(Width(32, kThroughMoves, Capture(0)), &match, moved));
  const auto wide = ReadCode("add t2 <- t0, 5; mov.b32 t3 <- t2;");
  ASSERT_TRUE(Matches(Width(16, kThroughMoves, Capture(0)), &match,
                      ResultOf(*wide, OPCODE_mov)));
  EXPECT_THAT(match.captures, ElementsAre(ResultOf(*wide, OPCODE_add)));
  EXPECT_TRUE(Matches(Width(32, {false, /*allows_narrower=*/true}, Capture(0)),
                      &match, moved));
  EXPECT_TRUE(Matches(ConsumerWidth(16, Capture(0)), &match, moved));
  EXPECT_FALSE(Matches(ConsumerWidth(16, Capture(0)), &match,
                       ResultOf(*program, OPCODE_mul)));
}

TEST(OperandPatternTest, InnerValuesCanBeExclusive) {
  const auto program = ReadCode(std::string(kCode) + "add t6 <- t2, 1;");
  const Pattern pattern = Result(
      OPCODE_shr, {Result(OPCODE_mul, {Capture(0), Capture(1)}), Capture(2)});
  Match match;
  match.is_exclusive = true;
  // The additional add is a second reader of t2, an inner value here. Below, t2 is the root, whose
  // readers do not count.
  EXPECT_FALSE(Matches(pattern, &match, ResultOf(*program, OPCODE_shr)));
  EXPECT_TRUE(Matches(Result(OPCODE_mul, {Capture(0), Capture(1)}), &match,
                      ResultOf(*program, OPCODE_mul)));
}

TEST(OperandPatternTest, OneInstructionTakesThePlaceOfAll) {
  const auto program = ReadCode(
      "memdep dep0;\nmul.s.b32 t2 <- t0, t1, dep0;\n"
      "shr.s.b32 t3 <- t2, 8;\nadd t4 <- t3, 1;\n");
  Operand* const scaled = ResultOf(*program, OPCODE_shr);
  Match match;
  // t0 gets index 1 and t1 index 0, so the new instruction reads them swapped. The 8 is not
  // captured and goes, while dep0 moves over from the mul.
  ASSERT_TRUE(Matches(
      Result(OPCODE_shr,
             {Result(OPCODE_mul, {Capture(1), Capture(0)}), Immediate({8})}),
      &match, scaled));
  ReplaceMatchedInstruction(scaled->producer(), OPCODE_madnn, 16, match);
  EXPECT_EQ(CodeOf(*program),
            "memdep dep0;\nmadnn.s t3 <- t1, t0, dep0;\nadd t4 <- t3, 1;\n");
}

}  // namespace
}  // namespace korvane::translation::pattern
