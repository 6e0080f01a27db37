/*
 * Checks what replaces popc by its results as well as its text, and that a width of 32 bits stops
 * the pass.
 */
#include "korvane/compiler/machine_specific/emulate_popcount.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/arithmetic_check.h"

namespace korvane::translation {
namespace {

using testing::HasSubstr;
using testing::Not;

TEST(EmulatePopcountTest, CountsTheOnesInEveryNumber) {
  ArithmeticCase count;
  count.code = "def.s t0; popc.s t1 <- t0; dump <- t1;";
  count.pass = [](Program* program) { EmulatePopcount(program).Translate(); };
  // Results alone would also agree if popc were still there.
  count.result = Not(HasSubstr("popc"));
  count.tries_all = true;
  CheckArithmetic(count);
}

TEST(EmulatePopcountTest, RefusesNumbersThatAreNotSplit) {
  const auto program = ReadCode("popc.b32 t0 <- x;");
  // The failed check prints the instruction, which the pattern looks for.
  EXPECT_DEATH(EmulatePopcount(program.get()).Translate(), "popc.b32 t0 <- x");
}

}  // namespace
}  // namespace korvane::translation
