/*
 * Cracks one instruction at a time and compares the whole resulting text, both for operations that
 * must be split or folded and for those that must stay as they are.
 */
#include "korvane/compiler/translation/mega_operations.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

struct CrackCase {
  const char* code;
  const char* result;
};

TEST(MegaOperationsTest, ValuesAreJoinedStepByStep) {
  const CrackCase kCases[] = {
      {"add t0 <- t1, 3, t2, 4;",
       "add t[0-9]+ <- t1, t2;\nadd t0 <- t[0-9]+, 7;\n"},
      {"max.s t0 <- 3, t2, -4;", "max.s t0 <- t2, 3;\n"},
      {"add t0 <- 1, 2, 3;", "mov t0 <- 6;\n"},
      // Neither a carry nor the halves of wide numbers are further values.
      {"add.ci t0 <- t1, t2, p0;", "add.ci t0 <- t1, t2, p0;\n"},
      {"addw t0, t1 <- t2, t3, t4, t5;", "addw t0, t1 <- t2, t3, t4, t5;\n"}};
  for (const CrackCase& c : kCases) {
    const auto program = ReadCode(c.code);
    CrackMegaOps(program.get());
    // The pattern must match all of the text, so a leftover instruction fails. Numbers of new
    // registers are left open.
    EXPECT_THAT(CodeOf(*program), testing::MatchesRegex(c.result)) << c.code;
  }
}

}  // namespace
}  // namespace korvane::translation
