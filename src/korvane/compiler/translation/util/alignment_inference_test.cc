/*
 * Runs small pieces of code through InferAlignments and compares what it finds out about t9 with
 * the expected multiple and rest. The pieces stand in a loop whose counter st1 begins at 1 and
 * goes up by 4 while it is below 9, so st1 is known as {4, 1}. A second test asks IsMultipleOf
 * directly, without a program.
 */
#include "korvane/compiler/translation/util/alignment_inference.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

// What the named register holds last.
const Operand* FindValue(const Program& program, const std::string& name) {
  const Operand* value = nullptr;
  for (const Instruction* instruction : program.instructions()) {
    for (const Operand* output : instruction->Outputs()) {
      if (output->ToString() == name) value = output;
    }
  }
  return value;
}

struct AlignmentCase {
  const char* code;
  Alignment t9;
};

// The counter is a multiple of 4 and 1 more.
TEST(InferAlignmentsTest, FollowsWhatProcessorsCompute) {
  // With 0 in front, the rest is the number itself: 3 - 8 wraps at 16 bits to 65531. Otherwise 6 *
  // (4k + 1) is 24k + 6, and 0 - (4k + 1) leaves 3 above a multiple of 4.
  const AlignmentCase kCases[] = {
      {"add t9 <- 3, 5;", {0, 8}},
      {"add t9 <- st1, 0;", {4, 1}},
      {"mul t9 <- st1, 6;", {24, 6}},
      {"mul t0 <- st1, 6; add t1 <- t0, 2; add t9 <- t1, st1;", {4, 1}},
      {"mul t0 <- x, 6; add t1 <- t0, 2; add t9 <- st1, t1;", {2, 1}},
      {"sub.s t9 <- 0, st1;", {4, 3}},
      {"add t0 <- st1, 2; max t9 <- st1, t0;", {}},
      {"add t0 <- st1, 4; max t9 <- st1, t0;", {4, 1}},
      {"max t9 <- 3, 7;", {0, 7}},
      {"max t9 <- -1, 7;", {0, 65535}},
      {"sub t9 <- 3, 8;", {0, 65531}},
      {"shl t9 <- x, 3;", {8, 0}},
      {"and t9 <- x, 12;", {4, 0}},
      {"mad t9 <- st1, 2, 3;", {8, 5}},
      {"mul.f4 t9 <- x, 16;", {}},
  };
  for (const AlignmentCase& c : kCases) {
    const auto program = ReadCode(
        std::string(
            "set st0 <- 1; loop handle0, st1, null, null <- null, st0, 9, 4;") +
        c.code + "endloop null, st2, null, null <- handle0, st1, 9, 4;");
    InferAlignments(program.get());
    EXPECT_EQ(
        program->inferred_values().GetAlignment(FindValue(*program, "t9")),
        c.t9)
        << c.code;
  }
}

// Both numbers must divide: 24k + 6 fails for its rest, 6k for its factor.
TEST(InferAlignmentsTest, TellsMultiples) {
  EXPECT_TRUE(Alignment(24, 8).IsMultipleOf(8));
  EXPECT_FALSE(Alignment(24, 6).IsMultipleOf(8));
  EXPECT_FALSE(Alignment(6, 0).IsMultipleOf(4));
  EXPECT_TRUE(Alignment(0, -12).IsMultipleOf(4));
}

}  // namespace
}  // namespace korvane::translation
