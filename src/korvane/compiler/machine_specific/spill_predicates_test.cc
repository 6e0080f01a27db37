/*
 * Looks at the code that SpillPredicates leaves, for a processor so small that a third live
 * predicate is too many. First one of three is spilled, then none, because one ends before the
 * next begins, and last two that wait while a block runs.
 */
#include "korvane/compiler/machine_specific/spill_predicates.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

// For a processor with room for two predicates that wait, and two more.
std::string Spill(const char* code) {
  common::hardware::StencilProcessorDescription processor;
  processor.number_of_register[OPERAND_REGISTER_Predicate] = 4;
  const auto program = ReadCode(code);
  SpillPredicates(program.get(), processor).Translate();
  return CodeOf(*program);
}

TEST(SpillPredicatesTest, LetsOneTooManyWaitAsNumber) {
  // All three live behind the third slt. p2 is read last, so it waits in t1000 and comes back as
  // p1000 right before its sel.
  EXPECT_EQ(Spill("slt p0 <- t0, 1; slt p1 <- t0, 2; slt p2 <- t0, 3;"
                  "sel t1 <- p1, t0, 0; sel t1 <- p0, t1, 0;"
                  "sel t1 <- p2, t1, 0;"),
            "slt p0 <- t0, 1;\nslt p1 <- t0, 2;\nslt p2 <- t0, 3;\n"
            "sel t1000 <- p2, 1, 0;\n"
            "sel t1 <- p1, t0, 0;\nsel t1 <- p0, t1, 0;\n"
            "sne p1000 <- t1000, 0;\nsel t1 <- p1000, t1, 0;\n");
}

TEST(SpillPredicatesTest, LeavesThoseThatHaveRoom) {
  // The first sel is the last to read p1, before p2 begins, so that no more than two live at once.
  const char kCode[] =
      "slt p0 <- t0, 1;\nslt p1 <- t0, 2;\nsel t1 <- p1, t0, 0;\n"
      "slt p2 <- t0, 3;\nsel t1 <- p0, t1, 0;\nsel t1 <- p2, t1, 0;\n";
  EXPECT_EQ(Spill(kCode), kCode);
}

// Those that a block changes keep their predicates. What one instruction reads
// has to be back beside them.
TEST(SpillPredicatesTest, LeavesThoseThatAreBack) {
  // por reads p2 and p3 behind the endif, later than the if reads p0 and p1, so these two wait.
  const std::string code = Spill(
      "slt p0 <- t0, 1; slt p1 <- t0, 2; slt p2 <- t0, 3; slt p3 <- t0, 4;"
      "if handle0, null, p4, p5 <- null, sp0, p0, p1;"
      "pnot p6 <- p4; pnot p7 <- p5;"
      "endif null, null, p8, p9 <- handle0, null, p6, p7;"
      "por p10 <- p2, p3; sel t1 <- p10, t0, 0;"
      "sel t1 <- p8, t1, 0; sel t1 <- p9, t1, 0;");
  EXPECT_THAT(code, testing::HasSubstr("sne p1001 <- t1001, 0;\n"
                                       "sne p1002 <- t1002, 0;\n"
                                       "por p10 <- p1001, p1002;\n"));
}

}  // namespace
}  // namespace korvane::translation
