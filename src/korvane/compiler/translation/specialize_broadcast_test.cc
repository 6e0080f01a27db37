/*
 * Runs short programs through SpecializeBroadcast and checks that their results stay the same.
 * Right after the pass, each case also counts the ldsheet and broadcast instructions that are
 * left, which tells whether pixels came from a block, from a scalar or still from the old
 * broadcast.
 */
#include "korvane/compiler/translation/specialize_broadcast.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/translation/prepared_case.h"

namespace korvane::translation {
namespace {

struct BroadcastCase {
  // Becomes the last part of the test's name, so it has to be unique and free of spaces and
  // hyphens.
  const char* name;
  const char* code;  // Its result is t9.
  int blocks;        // That are loaded.
  int broadcasts;    // That are left.
};

class SpecializeBroadcastTest : public testing::TestWithParam<BroadcastCase> {};

TEST_P(SpecializeBroadcastTest, LanesReadPixelsFromBlocks) {
  const BroadcastCase& c = GetParam();
  CheckPass(MakePreparedCase(
      std::string(c.code) + "output __out[x][y][0] <- t9;",
      [&c](Program* program) {
        SpecializeBroadcast(program, {}).Translate();
        // Counts instructions in the code, not how often they run: the load inside a loop of three
        // rounds is one.
        EXPECT_EQ(CountInstructions(*program, OPCODE_ldsheet), c.blocks);
        EXPECT_EQ(CountInstructions(*program, OPCODE_broadcast), c.broadcasts);
      }));
}

// Pixels (5, 2) and (7, 3) share the block from (4, 0) to (7, 3), hence one load for both. In
// BlocksInARow the offset is 0, 4, then 8, and the shift before each sum gives the pixels the
// weights 4, 2 and 1, so that a mixed-up order shows in the result.
INSTANTIATE_TEST_SUITE_P(
    Broadcasts, SpecializeBroadcastTest,
    testing::Values(
        BroadcastCase{"SameBlock",
                      "input t0 <- __in[x][y][0]; broadcast t1 <- t0, 5, 2, "
                      "16, 16; broadcast t2 <- t0, 7, 3, 16, 16; sub t9 <- "
                      "t1, t2;",
                      1, 0},
        // The pixel at -1 is the last one of its block.
        BroadcastCase{"LeftOfTheSheet",
                      "input t0 <- __in[x+-1][y][0]; broadcast t9 <- t0, 0, 0, "
                      "16, 16;",
                      1, 0},
        BroadcastCase{"Scalar",
                      "add st0 <- sx, 3; broadcast t9 <- st0, 0, 0, 16, 16;", 0,
                      0},
        BroadcastCase{"ToSomeLanes",
                      "input t0 <- __in[x][y][0]; broadcast t9 <- t0, 0, 0, "
                      "4, 4;",
                      0, 1},
        BroadcastCase{"BlocksInARow",
                      "mov t9 <- 0; loop st1 <- 0, 3, 1; shl.s st2 <- st1, 2; "
                      "input t0 <- __in, x, 1, st2, 1, y, 1, 0, 1, 0; "
                      "broadcast t1 <- t0, 1, 2, 16, 16; shl t9 <- t9, 1; add "
                      "t9 <- t9, t1; endloop;",
                      1, 0}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
