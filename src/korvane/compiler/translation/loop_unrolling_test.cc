/*
 * Checks that unrolled programs compute what their loops did, and that loops which must stay do
 * stay. MakeCase() wraps a piece of code so that it starts with t1 = 0 and t2 = x and writes t1 to
 * the output. The tests then change the pass, the preparation or the expected picture where they
 * need to, and CheckPass() runs the case. The special cases are the size limit, a loop without
 * rounds, and loops that use memory.
 */
#include "korvane/compiler/translation/loop_unrolling.h"

#include <cstdint>
#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/io_dependency_insertion.h"
#include "korvane/compiler/translation/prepared_case.h"
#include "korvane/compiler/translation/random_order.h"
#include "korvane/compiler/translation/util/loop_util.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Matcher;
using testing::Not;

// Adds something up in t1.
PassCase MakeCase(const std::string& code) {
  // The limit of 250 is far above the size of the loops used here, so a loop that remains was
  // refused for another reason.
  return MakePreparedCase(
      "mov t1 <- 0; mov t2 <- x;" + code + "output __out[x][y][0] <- t1;",
      [](Program* program) {
        LoopUnrolling(program, /*max_unrolled_size=*/250).Translate();
      });
}

// Unless a case says otherwise, no loop may be left over.
struct UnrollCase {
  const char* name;
  const char* code;
  Matcher<std::string> result = Not(HasSubstr("loop"));
};

class LoopUnrollingTest : public testing::TestWithParam<UnrollCase> {};

TEST_P(LoopUnrollingTest, KeepsWhatLoopsCompute) {
  PassCase pass_case = MakeCase(GetParam().code);
  pass_case.code = GetParam().result;
  CheckPass(pass_case);
}

// "Exchange" shows values that change places: from (t1, t2) = (0, x) the rounds lead to (x, 1),
// (1, x + 1) and (x + 1, 2). "CounterBehindLoop" gives 4 * x + 8, as the counter ends at 8 and not
// at the limit of 7. In "Nested", the outer loop can go only once the inner one has. The cases
// with "endloop" have a block inside, a counter changed by the body, or a limit that is not
// constant.
INSTANTIATE_TEST_SUITE_P(
    Code, LoopUnrollingTest,
    testing::Values(
        UnrollCase{"Counter",
                   "loop st0 <- 0, 7, 2; add t1 <- t1, st0; endloop;"},
        UnrollCase{"CounterBehindLoop",
                   "loop st0 <- 0, 7, 2; add t1 <- t1, x; endloop; "
                   "add t1 <- t1, st0;"},
        UnrollCase{"Exchange",
                   "loop st0 <- 0, 3, 1; mov t3 <- t1; mov t1 <- t2; "
                   "add t2 <- t3, 1; endloop;"},
        UnrollCase{"Nested",
                   "loop st0 <- 0, 3, 1; loop st1 <- 0, 2, 1; "
                   "add t1 <- t1, st1; endloop; add t1 <- t1, st0; endloop;"},
        UnrollCase{"AroundIf",
                   "loop st0 <- 0, 3, 1; slt sp0 <- sx, st0; if <- sp0; "
                   "add t1 <- t1, 1; endif; endloop;",
                   HasSubstr("endloop")},
        UnrollCase{"CounterThatTheBodyMovesOn",
                   "loop st0 <- 0, 7, 1; add st0 <- st0, 1; "
                   "add t1 <- t1, st0; endloop;",
                   HasSubstr("endloop")},
        UnrollCase{"UnknownLimit",
                   "mov st1 <- sx; loop st0 <- 0, st1, 1; add t1 <- t1, 1; "
                   "endloop;",
                   HasSubstr("endloop")}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(LoopUnrollingTest, UnrollsSumsOfInputs) {
  PassCase pass_case = MakeCase(R"(
loop st0 <- 0, 4, 1;
  input t3 <- __in, x, 1, st0, 1, y, 1, 0, 1, 0;
  add t1 <- t1, t3;
endloop;)");
  pass_case.code = Not(HasSubstr("loop"));
  // The rounds read at x, x + 1, x + 2 and x + 3, which adds 0 + 1 + 2 + 3 = 6 to four times the
  // pixel.
  pass_case.results["__out"] = [](int64_t x, int64_t y, int64_t) {
    return 4 * (10 * y + x) + 6;
  };
  CheckPass(pass_case);
}

TEST(LoopUnrollingTest, LimitsTheSize) {
  // Four rounds of three instructions make 12. The size has to stay below the limit, so 12 keeps
  // the loop and 13 removes it.
  for (const auto& [limit, result] :
       {std::pair<int, Matcher<std::string>>(12, HasSubstr("endloop")),
        std::pair<int, Matcher<std::string>>(13, Not(HasSubstr("loop")))}) {
    PassCase pass_case = MakeCase(
        "loop st0 <- 0, 8, 2; add t1 <- t1, 1; shl t1 <- t1, 1; "
        "add t1 <- t1, st0; endloop;");
    // The limit is captured under a new name because it is a structured binding, which lambdas
    // cannot capture directly before C++20.
    pass_case.pass = [limit = limit](Program* program) {
      LoopUnrolling(program, limit).Translate();
    };
    pass_case.code = result;
    CheckPass(pass_case);
  }
}

// The first loop in the order of the program, or null. The callers below use the result without a
// check, so their program must contain one.
Instruction* FindLoop(const Program& program) {
  for (Instruction* instruction : program.instructions()) {
    if (instruction->Opcode() == OPCODE_loop) return instruction;
  }
  return nullptr;
}

TEST(LoopUnrollingTest, ALoopWithoutRoundsHandsItsValuesOn) {
  PassCase pass_case = MakeCase(
      "mov t1 <- 5; loop st0 <- 3, 4, 1; add t1 <- t1, 1; endloop; "
      "add t1 <- t1, st0;");
  // Kept as a copy, since the assignment below replaces the original, which still has to run
  // first.
  const PassCase::Pass prepare = pass_case.prepare;
  pass_case.prepare = [prepare](Program* program) {
    prepare(program);
    Instruction* const loop = FindLoop(*program);
    // Loop and endloop both carry the limit and have to agree. With 3 as start and limit, no round
    // is left.
    for (Instruction* boundary : {loop, GetBlockHandleTarget(loop)}) {
      SetInput(boundary, kLoopLimit, program->GetConstantOperand(3));
    }
  };
  pass_case.pass = [](Program* program) {
    LoopUnrolling(program, FindLoop(*program)).Translate();
  };
  pass_case.code = Not(HasSubstr("loop"));
  // The body never runs: t1 keeps its 5, and the counter its start of 3.
  pass_case.results["__out"] = [](int64_t, int64_t, int64_t) { return 8; };
  CheckPass(pass_case);
}

// The copies of a loop that uses memory, before and behind others that do.
TEST(LoopUnrollingTest, RoundsKeepTheirOrder) {
  // The value in memory goes from x over 2x, 4x + 1 and 8x + 4 to 16x + 11. A load that slips past
  // the store of another round, or past those around the loop, changes this. All seeds shuffle
  // here, 0 included.
  for (uint32_t seed = 0; seed < 20; ++seed) {
    PassCase pass_case = MakeCase(R"(
store __local, 0 <- x;
loop st0 <- 0, 4, 1;
  load t3 <- __local, 0;
  shl t3 <- t3, 1;
  add t3 <- t3, st0;
  store __local, 0 <- t3;
endloop;
load t1 <- __local, 0;)");
    pass_case.pass = [seed](Program* program) {
      // Must run before the unrolling, which passes on the dependencies that the loop and its body
      // already have.
      IODependencyInsertion(program).Translate();
      LoopUnrolling(program, 250).Translate();
      ShuffleInstructions(program, seed);
    };
    pass_case.code = Not(HasSubstr("loop"));
    CheckPass(pass_case);
  }
}

}  // namespace
}  // namespace korvane::translation
