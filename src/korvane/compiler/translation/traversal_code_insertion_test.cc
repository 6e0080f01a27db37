/*
 * Runs small programs through the insertion and checks the results over a picture of 48 by 32.
 */
#include "korvane/compiler/translation/traversal_code_insertion.h"

#include "gtest/gtest.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/prepared_case.h"

namespace korvane::translation {
namespace {

class TraversalCodeTest : public testing::TestWithParam<const char*> {};

TEST_P(TraversalCodeTest, ProgramWalksOverThePicture) {
  PassCase pass_case = MakePreparedCase(GetParam(), [](Program* program) {
    // The pass refuses a final terminate, so it is taken away before and put back behind the
    // loops.
    RemoveTerminate(program);
    TraversalCodeInsertion(program).Translate();
    EXPECT_EQ(program->SymbolValue("__test.step.0"), 16);
    EXPECT_EQ(program->SymbolValue("__test.step.1"), 16);
    program->AppendInstruction(new terminateInstruction);
  });
  // With steps of 16, x takes 0, 16 and 32, and y takes 0 and 16.
  pass_case.symbols = {{"__test.start.0", 0},
                       {"__test.end.0", 48},
                       {"__test.start.1", 0},
                       {"__test.end.1", 32}};
  CheckPass(pass_case);
}

// These cover the position as data, an inner loop that must stay a block of its own, and a test
// for the first x.
INSTANTIATE_TEST_SUITE_P(
    Programs, TraversalCodeTest,
    testing::Values(
        "add t0 <- x, y; output __out[x][y][0] <- t0;",
        "mov t0 <- 0; loop st1 <- 0, 3, 1; add t0 <- t0, sx; endloop; output "
        "__out[x][y][0] <- t0;",
        "is_first_xy sp0 <- 0; sel t0 <- sp0, 5, 7; output __out[x][y][0] <- "
        "t0;"));

}  // namespace
}  // namespace korvane::translation
