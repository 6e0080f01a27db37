/*
 * Runs SplitLifetimes on programs written as text and compares the printed outcome with the
 * expected text. Each case is a pair of programs, and the program is verified before and after the
 * pass, so that a malformed input is not mistaken for a fault of the pass. Cases in which names
 * must survive use the same text for both sides.
 */
#include "korvane/compiler/translation/util/lifetime_splitting.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/translation/util/program_verification.h"

namespace korvane::translation {
namespace {

struct SplitCase {
  // Becomes part of the test's name, so it has to be unique and free of spaces and dashes.
  const char* name;
  const char* before;
  // Compared as a whole, so register numbers matter too: names that survive keep theirs, and gaps
  // stay.
  const char* after;
};

class SplitLifetimesTest : public testing::TestWithParam<SplitCase> {};

TEST_P(SplitLifetimesTest, KeepsOnlyNeededNamesAndImports) {
  const SplitCase& c = GetParam();
  const auto program = ReadCode(c.before);
  program->set_has_block_gates(true);
  VerifyProgram(*program);
  SplitLifetimes(program.get());
  VerifyProgram(*program);
  EXPECT_EQ(CodeOf(*program), c.after);
}

// The block reads t1 and hands on t2, so the value really changes. If t3 became t0, the last add
// would give 2 instead of 3 after the block has run.
constexpr char kChanged[] = R"(mov t0 <- 1;
if handle0, null, t1 <- null, pt, t0;
  add t2 <- t1, 1;
endif null, null, t3 <- handle0, null, t2;
add t4 <- t3, 1;
)";

// Nobody reads the value behind the inner block, but the next turn does.
constexpr char kNextTurn[] = R"(mov t0 <- 1;
loop handle0, st0, null, null, t1 <- null, 0, 4, 1, t0;
  stu 0 <- t1;
  if handle1, null, null <- null, pt, t1;
    mov t2 <- 5;
  endif null, null, t3 <- handle1, null, t2;
endloop null, st1, null, null, t4 <- handle0, st0, 4, 1, t3;
)";

// The last turn tells what the one before has left.
constexpr char kTurnBefore[] = R"(mov t0 <- 1;
mov t1 <- 2;
loop handle0, st0, null, null, t2, t3 <- null, 0, 4, 1, t0, t1;
  mov t4 <- 6;
  if handle1, null, null <- null, pt, t4;
    mov t5 <- 5;
  endif null, null, t6 <- handle1, null, t5;
endloop null, st1, null, null, t7, t8 <- handle0, st0, 4, 1, t6, t2;
stu 0 <- t8;
)";

// In TwoNames, t6 leaves the loop twice, but nobody reads t2 or t7, so only the pair that began
// with t0 goes. In TwoBlocksDeep, the if can see that its value is unchanged only after the loop's
// t4 has become t1; both imports then stay without names, because the add in the loop reads t0. In
// SecondNameInLaterBlock, t2 turns into t0, which the second if would then import twice; as
// neither import has a name inside or behind, one pair is dropped. The first if has no reader left
// and loses its import altogether.
INSTANTIATE_TEST_SUITE_P(
    Programs, SplitLifetimesTest,
    testing::Values(SplitCase{"OnlyRead", R"(mov t0 <- 1;
if handle0, null, t1 <- null, pt, t0;
  add t2 <- t1, 1;
endif null, null, t3 <- handle0, null, t1;
add t4 <- t3, 1;
)",
                              R"(mov t0 <- 1;
if handle0, null, null <- null, pt, t0;
  add t2 <- t0, 1;
endif null, null, null <- handle0, null, t0;
add t4 <- t0, 1;
)"},
                    SplitCase{"NotReadAtAll", R"(mov t0 <- 1;
mov t1 <- 2;
if handle0, null, t2, t3 <- null, pt, t0, t1;
endif null, null, t4, t5 <- handle0, null, t2, t3;
add t6 <- t4, t5;
)",
                              R"(mov t0 <- 1;
mov t1 <- 2;
if handle0, null <- null, pt;
endif null, null <- handle0, null;
add t6 <- t0, t1;
)"},
                    SplitCase{"Changed", kChanged, kChanged},
                    SplitCase{"NextTurn", kNextTurn, kNextTurn},
                    SplitCase{"TurnBefore", kTurnBefore, kTurnBefore},
                    SplitCase{"TwoNames", R"(mov t0 <- 1;
mov t1 <- 2;
loop handle0, st0, null, null, t2, t3 <- null, 0, 4, 1, t0, t1;
  mov t4 <- 6;
  if handle1, null, null <- null, pt, t4;
    mov t5 <- 5;
  endif null, null, t6 <- handle1, null, t5;
endloop null, st1, null, null, t7, t8 <- handle0, st0, 4, 1, t6, t6;
stu 0 <- t8;
)",
                              R"(mov t0 <- 1;
mov t1 <- 2;
loop handle0, st0, null, null, t3 <- null, 0, 4, 1, t1;
  mov t4 <- 6;
  if handle1, null, null <- null, pt, t4;
    mov t5 <- 5;
  endif null, null, t6 <- handle1, null, t5;
endloop null, st1, null, null, t8 <- handle0, st0, 4, 1, t6;
stu 0 <- t8;
)"},
                    SplitCase{"TwoBlocksDeep", R"(mov t0 <- 1;
if handle0, null, t1 <- null, pt, t0;
  loop handle1, st0, null, null, t2 <- null, 0, 4, 1, t1;
    add t3 <- t2, 1;
  endloop null, st1, null, null, t4 <- handle1, st0, 4, 1, t2;
endif null, null, t5 <- handle0, null, t4;
add t6 <- t5, 1;
)",
                              R"(mov t0 <- 1;
if handle0, null, null <- null, pt, t0;
  loop handle1, st0, null, null, null <- null, 0, 4, 1, t0;
    add t3 <- t0, 1;
  endloop null, st1, null, null, null <- handle1, st0, 4, 1, t0;
endif null, null, null <- handle0, null, t0;
add t6 <- t0, 1;
)"},
                    SplitCase{"SecondNameInLaterBlock", R"(mov t0 <- 1;
if handle0, null, t1 <- null, pt, t0;
endif null, null, t2 <- handle0, null, t1;
if handle1, null, null, null <- null, pt, t0, t2;
  add t3 <- t0, t2;
endif null, null, null, null <- handle1, null, t0, t2;
)",
                              R"(mov t0 <- 1;
if handle0, null <- null, pt;
endif null, null <- handle0, null;
if handle1, null, null <- null, pt, t0;
  add t3 <- t0, t0;
endif null, null, null <- handle1, null, t0;
)"}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
