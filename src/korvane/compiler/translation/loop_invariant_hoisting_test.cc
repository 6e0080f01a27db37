/*
 * Checks on small programs where an input ends up relative to the loops or the if around it. The
 * cases of HoistingTest run the pass alone and match the order of the resulting instructions with
 * a regular expression. A separate test runs dependency insertion, hoisting and scheduling in a
 * row.
 */
#include "korvane/compiler/translation/loop_invariant_hoisting.h"

#include <cstdint>
#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/translation/instruction_scheduler.h"
#include "korvane/compiler/translation/io_dependency_insertion.h"
#include "korvane/compiler/translation/prepared_case.h"

namespace korvane::translation {
namespace {

using testing::ContainsRegex;
using testing::Matcher;

struct HoistingCase {
  const char* name;
  const char* code;
  Matcher<std::string> result;
};

class HoistingTest : public testing::TestWithParam<HoistingCase> {};

TEST_P(HoistingTest, InputsLeaveBlocksThatDontMatter) {
  PassCase pass_case = MakePreparedCaseFor<LoopInvariantHoisting>(
      "mov t1 <- 0;" + std::string(GetParam().code) +
      "output __out[x][y][0] <- t1;");
  pass_case.pictures["__acc"] = [](int64_t, int64_t, int64_t) { return 0; };
  pass_case.code = GetParam().result;
  CheckPass(pass_case);
}

// In the first case, the add that makes st2 = 2 has to move with the input, and six reads become
// one. In the second, the input needs st0 and stops inside the outer loop, which leaves three
// reads. In the last, the loop writes the picture it reads, which starts from 0: its rounds yield
// 1, 2 and 3, while a single read before the loop would leave 1.
INSTANTIATE_TEST_SUITE_P(
    Code, HoistingTest,
    testing::Values(
        HoistingCase{"OutOfBothLoops", R"(
loop st0 <- 0, 3, 1;
  loop st1 <- 0, 2, 1;
    add st2 <- 1, 1;
    input t0 <- __in, x, 1, st2, 1, y, 1, 0, 1, 0;
    add t1 <- t1, t0;
  endloop;
endloop;)",
                     ContainsRegex("input(.*\n)+ *loop(.*\n)+ *loop")},
        HoistingCase{"OutOfTheInnerLoop", R"(
loop st0 <- 0, 3, 1;
  loop st1 <- 0, 2, 1;
    input t0 <- __in, x, 1, st0, 1, y, 1, 0, 1, 0;
    add t1 <- t1, t0;
  endloop;
endloop;)",
                     ContainsRegex("loop(.*\n)+ *input(.*\n)+ *loop")},
        HoistingCase{"DependsOnTheCounter", R"(
loop st0 <- 0, 3, 1;
  input t0 <- __in, x, 1, st0, 1, y, 1, 0, 1, 0;
  add t1 <- t1, t0;
endloop;)",
                     ContainsRegex("loop(.*\n)+ *input")},
        HoistingCase{"WhatTheLoopWrites", R"(
loop st0 <- 0, 3, 1;
  input t0 <- __acc, x, 1, 0, 1, y, 1, 0, 1, 0;
  add t1 <- t0, 1;
  output __acc[x][y][0] <- t1;
endloop;)",
                     ContainsRegex("loop(.*\n)+ *input")}),
    [](const auto& info) { return std::string(info.param.name); });

// The block then waits for the input, which must not wait for itself.
TEST(HoistingOrderTest, BarriersInTheBlockStayBehind) {
  PassCase pass_case =
      MakePreparedCase(R"(
slt sp0 <- sx, 20;
mov t0 <- 1;
if <- sp0;
  input t0 <- __in[x][y][0];
  loop st0 <- 0, 2, 1;
    membarall;
  endloop;
endif;
output __out[x][y][0] <- t0;)",
                       [](Program* program) {
                         // The dependencies have to exist before the input moves, and scheduling
                         // comes last to arrange the program by what waits for what.
                         IODependencyInsertion(program).Translate();
                         LoopInvariantHoisting(program).Translate();
                         ScheduleInstructions({}, {}, program);
                       });
  pass_case.code = ContainsRegex("input(.*\n)+ *if");
  CheckPass(pass_case);
}

}  // namespace
}  // namespace korvane::translation
