/*
 * Tests both steps that prepare predicates for sharing a number with a data register. The table
 * runs LowerPredicates on programs with one or more readers, a constant choice and a stored
 * predicate; the last test runs FollowMovedValues alone.
 */
#include "korvane/compiler/machine_specific/lower_predicates.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

using testing::ContainsRegex;

struct PredicateCase {
  const char* name;
  const char* code;
  // A regular expression, because the numbers of new registers are not fixed.
  const char* result;
};

class PredicateTest : public testing::TestWithParam<PredicateCase> {};

TEST_P(PredicateTest, CanHaveTheNumberOfARegister) {
  const auto program = ReadCode(std::string(GetParam().code) + "; terminate;");
  LowerPredicates(program.get()).Translate();
  EXPECT_THAT(CodeOf(*program), ContainsRegex(GetParam().result));
}

// Stored goes through both walks of the pass: the mmov gets a sel of 1 and 0, and then the 1 moves
// into a register, since that sel names its predicate by it.
INSTANTIATE_TEST_SUITE_P(
    Uses, PredicateTest,
    testing::Values(
        PredicateCase{"OneReader", "slt p0 <- t0, 1; sel t1 <- p0, t2, t3",
                      "slt p0 <- t0, 1;\nsel t1 <- p0, t2, t3;"},
        PredicateCase{
            "TwoReaders",
            "slt p0 <- t0, 1; sel t1 <- p0, t2, t3; sel t4 <- p0, t5, t3",
            "copy p[0-9]+ <- p0;\nsel t1 <- p[0-9]+, t2, t3;\n"
            "copy p[0-9]+ <- p0;\nsel t4 <- p"},
        PredicateCase{"ConstantChoice", "slt p0 <- t0, 1; sel t1 <- p0, 5, t3",
                      "mov t[0-9]+ <- 5;\nsel t1 <- p0, t[0-9]+, t3;"},
        PredicateCase{"Stored", "slt p0 <- t0, 1; mmov spill0 <- p0",
                      "sel t[0-9]+ <- p0, t[0-9]+, 0;\nmmov spill0 <- t"}),
    [](const auto& info) { return std::string(info.param.name); });

// The first satu reads t0, which its add wrote, so p0 stays. The second reads t5 while p1 was
// written along with t4, so p1 is copied.
TEST(FollowMovedValuesTest, CopiesFlagsOfValuesThatWereMoved) {
  const auto program = ReadCode(
      "add.s.ov t0, p0 <- t1, t2; satu.s t3 <- p0, t0; "
      "add.s.ov t4, p1 <- t1, t2; copy t5 <- t4; satu.s t6 <- p1, t5; "
      "terminate;");
  FollowMovedValues(program.get());
  EXPECT_THAT(CodeOf(*program),
              ContainsRegex("satu.s t3 <- p0, t0;\n(.*\n)*"
                            "copy p[0-9]+ <- p1;\nsatu.s t6 <- p[0-9]+, t5;"));
}

}  // namespace
}  // namespace korvane::translation
