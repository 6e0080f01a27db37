/*
 * Runs loop merging on short programs and checks how many blocks are left. Each case is put
 * between a common start, which sets t0, t1, t2 and two predicates, and a common end, which writes
 * the sum of the three registers. The expected number of blocks is compared with the lines that
 * close one.
 */
#include "korvane/compiler/translation/loop_merging.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/translation/prepared_case.h"

namespace korvane::translation {
namespace {

struct MergingCase {
  const char* name;
  const char* code;
  int blocks;  // That are left.
};

// Counts the lines after the first that begin with "end", which covers endloop and endif alike. A
// nested pair therefore counts as 2.
int CountEnds(const std::string& code) {
  int count = 0;
  for (size_t at = 0; (at = code.find("\n", at + 1)) != std::string::npos;) {
    // Behind the last newline there may be no word. Comparing at npos would throw, so that is
    // asked first.
    const size_t word = code.find_first_not_of(" \n", at);
    if (word != std::string::npos && code.compare(word, 3, "end") == 0) ++count;
  }
  return count;
}

class LoopMergingTest : public testing::TestWithParam<MergingCase> {};

// All of t0, t1 and t2 go into the output, so a merge that spoils one of them shows in the picture
// and not just in the count.
TEST_P(LoopMergingTest, KeepsWhatBlocksCompute) {
  PassCase pass_case = MakePreparedCaseFor<LoopMerging>(std::string(R"(
mov t0 <- x;
mov t1 <- y;
mov t2 <- 5;
slt sp0 <- sx, 7;
slt sp1 <- sy, 7;
)") + GetParam().code + R"(
add t3 <- t0, t1;
add t3 <- t3, t2;
output __out[x][y][0] <- t3;
)");
  pass_case.code = testing::ResultOf(CountEnds, GetParam().blocks);
  CheckPass(pass_case);
}

// Different rounds keep loops apart. For sx = 0, the lower 16 bits of 65537 are 1, which makes
// four rounds up to 65587 instead of one, and the lower 8 bits of 300 are 44, below the limit of
// 50. In SecondLoopReadsTheFirst, x + 3 is added three times, where a merged loop would add x, x +
// 1 and x + 3. In ThroughMemory, the second loop begins with slot 2, which the first fills last.
// InsideALoop leaves the outer loop and one merged inner loop.
INSTANTIATE_TEST_SUITE_P(
    Blocks, LoopMergingTest,
    testing::Values(MergingCase{"ThreeLoops", R"(
loop st0 <- 0, 3, 1; add t0 <- t0, st0; endloop;
loop st1 <- 0, 3, 1; add t1 <- t1, st1; endloop;
loop st2 <- 0, 3, 1; add t2 <- t2, st2; endloop;)",
                                1},
                    MergingCase{"OtherStart", R"(
loop st0 <- 0, 3, 1; add t0 <- t0, st0; endloop;
loop st1 <- 1, 3, 1; add t1 <- t1, st1; endloop;)",
                                2},
                    MergingCase{"CopiesOfOneStart", R"(
mov st8 <- sx;
mov st9 <- sx;
loop st0 <- st8, 50, 1; add t0 <- t0, st0; endloop;
loop st1 <- st9, 50, 1; add t1 <- t1, st1; endloop;)",
                                1},
                    MergingCase{"LowerHalfOfTheOtherStart", R"(
add.b32 st8 <- sx, 65537;
mov st9 <- st8;
loop.b32 st0 <- st8, 65587, 20000; add t0 <- t0, st0; endloop;
loop.b32 st1 <- st9, 65587, 20000; add t1 <- t1, st1; endloop;)",
                                2},
                    MergingCase{"LowerBitsOfTheOtherStart", R"(
add st8 <- sx, 300;
mov.b8 st9 <- st8;
loop st0 <- st8, 50, 1; add t0 <- t0, st0; endloop;
loop st1 <- st9, 50, 1; add t1 <- t1, st1; endloop;)",
                                2},
                    MergingCase{"OneMovesItsCounterOn", R"(
loop st0 <- 0, 4, 1; add t0 <- t0, st0; endloop;
loop st1 <- 0, 4, 1; add t1 <- t1, st1; add st1 <- st1, 1; endloop;)",
                                2},
                    MergingCase{"SecondLoopReadsTheFirst", R"(
loop st0 <- 0, 3, 1; add t0 <- t0, st0; endloop;
loop st1 <- 0, 3, 1; add t1 <- t1, t0; endloop;)",
                                2},
                    MergingCase{"BothChangeAndReadOneInput", R"(
mov t4 <- t2;
loop st0 <- 0, 3, 1; add t0 <- t0, t2; add t2 <- t2, 1; endloop;
loop st1 <- 0, 3, 1; add t1 <- t1, t4; add t4 <- t4, 2; endloop;)",
                                1},
                    MergingCase{"ThroughMemory", R"(
loop st0 <- 0, 3, 1; store __local, st0 <- t0; endloop;
loop st1 <- 0, 3, 1; sub t3 <- 2, st1; load t4 <- __local, t3; add t1 <- t1, t4; endloop;)",
                                2},
                    MergingCase{"InsideALoop", R"(
loop st9 <- 0, 2, 1;
  loop st0 <- 0, 3, 1; add t0 <- t0, st0; endloop;
  loop st1 <- 0, 3, 1; add t1 <- t1, st1; endloop;
endloop;)",
                                2},
                    MergingCase{"WithWorkBetween", R"(
loop st0 <- 0, 3, 1; add t0 <- t0, st0; endloop;
mul t4 <- t2, 3;
loop st1 <- 0, 3, 1; add t1 <- t1, t4; endloop;)",
                                1},
                    MergingCase{"EqualConditions", R"(
if <- sp0; add t0 <- t0, 1; endif;
if <- sp0; add t1 <- t1, t2; endif;)",
                                1},
                    MergingCase{"OtherConditions", R"(
if <- sp0; add t0 <- t0, 1; endif;
if <- sp1; add t1 <- t1, t2; endif;)",
                                2},
                    MergingCase{"OneChangesWhatTheOtherHasChanged", R"(
if <- sp0; add t0 <- t0, 1; endif;
if <- sp0; add t0 <- t0, t0; add t1 <- t1, 1; endif;)",
                                1},
                    MergingCase{"ACircleThroughTheMiddle", R"(
if <- sp0; add t0 <- t0, 1; endif;
mul t4 <- t0, 3;
if <- sp0; add t1 <- t1, t4; endif;)",
                                2}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
