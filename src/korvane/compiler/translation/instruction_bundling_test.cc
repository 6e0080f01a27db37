/*
 * Checks when two instructions become one, for both passes: fusion, where the second reads the
 * result of the first, and bundling, where they are independent. Each case is a few instructions
 * and a matcher for the code after the pass. MakeCase completes the program, the test sets the
 * pass to run, and CheckPass does the rest.
 */
#include "korvane/compiler/translation/instruction_bundling.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/testing/pass_check.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Matcher;
using testing::Not;

// The code has to leave its result in t9, which the added output reads. The caller still has to
// set the pass.
PassCase MakeCase(const std::string& code, const Matcher<std::string>& result) {
  PassCase pass_case;
  pass_case.program = code + "\noutput __out[x][y][0] <- t9;";
  pass_case.code = result;
  return pass_case;
}

// A joined pair is printed with "&" between its opcodes, so a matcher can demand a pair or rule it
// out.
struct PairCase {
  const char* name;
  const char* code;
  Matcher<std::string> result;
};

class FusionTest : public testing::TestWithParam<PairCase> {};

TEST_P(FusionTest, JoinsAResultWithItsOnlyReader) {
  PassCase pass_case = MakeCase(GetParam().code, GetParam().result);
  pass_case.pass = [](Program* program) {
    InstructionFusion(program).Translate();
  };
  CheckPass(pass_case);
}

// In the first case, null stands for the output t2 that nobody else needs and bypass0 for the
// place where it was read. The pair takes the place of the reader, so t3 is ready in
// ReadsWhatFollows. The result can be what is subtracted from, but not the subtrahend. A
// comparison fuses with sel only if both have x and y in the same order. In PredicateForLanes a
// sel of the lanes reads sp0, so the comparison has to stay alone.
INSTANTIATE_TEST_SUITE_P(
    Code, FusionTest,
    testing::Values(
        PairCase{"Sum", "add t2 <- x, y; sub t9 <- t2, x;",
                 HasSubstr("add&sub null, t9 <- x, y, bypass0, x")},
        PairCase{"ReadsWhatFollows",
                 "add t2 <- x, y; mul t3 <- x, x; sub t9 <- t2, t3;",
                 HasSubstr("add&sub")},
        PairCase{"Subtrahend", "add t2 <- x, y; sub t9 <- x, t2;",
                 Not(HasSubstr("&"))},
        PairCase{"TwoReaders", "add t2 <- x, y; sub t9 <- t2, t2;",
                 Not(HasSubstr("&"))},
        PairCase{"Smaller", "slt p0 <- x, y; sel t9 <- p0, x, y;",
                 HasSubstr("slt&sel")},
        PairCase{"Larger", "slt p0 <- x, y; sel t9 <- p0, y, x;",
                 Not(HasSubstr("&"))},
        PairCase{"PredicateForLanes",
                 "add st2 <- sx, sy; slt sp0 <- st2, 9; sel t9 <- sp0, x, y;",
                 Not(HasSubstr("&"))},
        PairCase{"ScalarAndVector", "add st2 <- sx, sy; add t9 <- x, st2;",
                 Not(HasSubstr("&"))}),
    [](const auto& info) { return std::string(info.param.name); });

class BundlingTest : public testing::TestWithParam<PairCase> {};

TEST_P(BundlingTest, JoinsIndependentInstructions) {
  PassCase pass_case = MakeCase(GetParam().code, GetParam().result);
  pass_case.pass = [](Program* program) {
    InstructionBundling(program, /*ignores_operand_limits=*/false).Translate();
  };
  CheckPass(pass_case);
}

// Scheduling runs backwards and meets the sub first, yet the add, which comes earlier in the
// program, is the first half of the pair. Both use the immediate 1, which takes up the room of
// one. The scalars st0 and st1 differ and don't fit together, so neither order of the pair may
// appear; with st0 in both instructions they do.
INSTANTIATE_TEST_SUITE_P(
    Code, BundlingTest,
    testing::Values(
        PairCase{"EarlierOneFirst",
                 "add t2 <- x, 1; sub t3 <- y, 1; mul t9 <- t2, t3;",
                 HasSubstr("add&sub t2, t3 <- x, 1, y, 1")},
        PairCase{"Dependent", "add t2 <- x, 1; sub t9 <- t2, 1;",
                 Not(HasSubstr("add&sub"))},
        PairCase{"TwoBroadcasts",
                 "mul st0 <- sx, sx; shl st1 <- sy, 1; add t2 <- x, st0; "
                 "sub t3 <- y, st1; mul t9 <- t2, t3;",
                 AllOf(Not(HasSubstr("add&sub")), Not(HasSubstr("sub&add")))},
        PairCase{"OneBroadcast",
                 "mul st0 <- sx, sx; add t2 <- x, st0; sub t3 <- y, st0; "
                 "mul t9 <- t2, t3;",
                 HasSubstr("add&sub")}),
    [](const auto& info) { return std::string(info.param.name); });

// This is the program of TwoBroadcasts, where only the limit on operands keeps add and sub apart.
TEST(BundlingTest, LimitsCanBeIgnored) {
  PassCase pass_case = MakeCase(
      "mul st0 <- sx, sx; shl st1 <- sy, 1; add t2 <- x, st0; "
      "sub t3 <- y, st1; mul t9 <- t2, t3;",
      HasSubstr("add&sub"));
  pass_case.pass = [](Program* program) {
    InstructionBundling(program, /*ignores_operand_limits=*/true).Translate();
  };
  CheckPass(pass_case);
}

}  // namespace
}  // namespace korvane::translation
