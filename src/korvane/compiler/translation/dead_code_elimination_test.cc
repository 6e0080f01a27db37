#include "korvane/compiler/translation/dead_code_elimination.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/testing/pass_check.h"

namespace korvane::translation {
namespace {

using testing::_;
using testing::AllOf;
using testing::HasSubstr;
using testing::Matcher;
using testing::Not;

struct DeadCodeCase {
  const char* name;
  const char* code;
  Matcher<std::string> result;
};

class DeadCodeTest : public testing::TestWithParam<DeadCodeCase> {};

TEST_P(DeadCodeTest, GoesWithoutATrace) {
  PassCase pass_case;
  pass_case.program = std::string(R"(
set t0 <- 3;
)") + GetParam().code +
                      "\noutput __out[x][y][0] <- t9;";
  pass_case.prepare = [](Program* program) {
    program->set_has_block_gates(true);
  };
  pass_case.pass = [](Program* program) {
    DeadCodeElimination(program).Translate();
  };
  pass_case.code = GetParam().result;
  CheckPass(pass_case);
}

INSTANTIATE_TEST_SUITE_P(
    Code, DeadCodeTest,
    testing::Values(
        DeadCodeCase{"Chain", "add t1 <- t0, 1; sub t2 <- t1, 2; mov t9 <- t0;",
                     AllOf(Not(HasSubstr("add")), Not(HasSubstr("sub")))},
        DeadCodeCase{"FalseChoice", "sel t9 <- pf, t0, x;",
                     HasSubstr("mov t9 <- x")},
        DeadCodeCase{"TrueChoice", "sel t9 <- pt, t0, x;",
                     HasSubstr("mov t9 <- t0")},
        DeadCodeCase{
            "LoopWithoutRounds", R"(
loop handle0, st0, null, null, t1 <- null, 8, 3, 1, t0;
  add t2 <- t1, st0;
endloop null, st1, null, null, t3 <- handle0, st0, 3, 1, t2;
add t9 <- t3, st1;)",
            AllOf(Not(HasSubstr("loop")), HasSubstr("add t9 <- t0, 8"))},
        DeadCodeCase{"LoopWithoutRoundsFromAMovedStart", R"(
mov st5 <- 8;
loop handle0, st0, null, null, t1 <- null, st5, 3, 1, t0;
  add t2 <- t1, st0;
endloop null, null, null, null, t9 <- handle0, st0, 3, 1, t2;)",
                     Not(HasSubstr("loop"))},
        DeadCodeCase{"LoopFromTheLowerBitsOfANumber", R"(
mov st5 <- 70000;
loop handle0, st0, null, null, t1 <- null, st5, 5000, 100, t0;
  add t2 <- t1, st0;
endloop null, null, null, null, t9 <- handle0, st0, 5000, 100, t2;)",
                     HasSubstr("endloop")},
        DeadCodeCase{"LoopWithARound", R"(
loop handle0, st0, null, null, t1 <- null, 0, 1, 1, t0;
  add t2 <- t1, 1;
endloop null, st1, null, null, t9 <- handle0, st0, 1, 1, t2;)",
                     HasSubstr("endloop")},
        // Only the loop itself reads t2, to compute t4.
        DeadCodeCase{"UnreadCarriedValue", R"(
set t1 <- 5;
loop handle0, st0, null, null, t2, t3 <- null, 0, 3, 1, t0, t1;
  add t4 <- t2, 1;
  mul t5 <- t3, 5;
  sub t6 <- t5, 2;
  mul t7 <- t2, 3;
endloop null, st1, null, null, t9, t8 <- handle0, st0, 3, 1, t4, t7;)",
                     AllOf(HasSubstr("add"), Not(HasSubstr("mul")))},
        DeadCodeCase{"SkippedBlock", R"(
mov t9 <- t0;
block_start handle0, null <- null, spt;
  output __out[x][y][0] <- 7;
block_end null, null <- handle0, spt;)",
                     HasSubstr("block_end")}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
