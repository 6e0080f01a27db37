/*
 * Runs the pass on small loops and counts the input instructions that remain. Each case gives the
 * body of a loop over st1, which the test puts into a fixed frame: t9 starts at zero, gathers what
 * the body adds, and goes to the output behind the loop. CheckPass gets that program with a
 * function that runs the pass and compares the count with the one of the case.
 */
#include "korvane/compiler/translation/shift_insertion.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/translation/prepared_case.h"

namespace korvane::translation {
namespace {

struct ShiftCase {
  const char* name;
  // It can read st2 and st3 too, which the frame sets to st1 - 1 and st1 + 1 ahead of it.
  const char* code;  // In a loop over st1. It adds to t9.
  int inputs;        // That are left.
};

class ShiftInsertionTest : public testing::TestWithParam<ShiftCase> {};

TEST_P(ShiftInsertionTest, NeighboursShareOneInput) {
  const ShiftCase& c = GetParam();
  CheckPass(MakePreparedCase(
      "mov t9 <- 0;\nloop st1 <- 0, 3, 1;\nsub.s st2 <- st1, 1;\n"
      "add.s st3 <- st1, 1;\n" +
          std::string(c.code) + "endloop;\noutput __out[x][y][0] <- t9;",
      [&c](Program* program) {
        // The description keeps its defaults, and the expected counts depend on the halo that
        // these give: ThreeColumns spans two lanes and shares, TooFarAway spans four and does not.
        ShiftInsertion(program, {}).Translate();
        EXPECT_EQ(CountInstructions(*program, OPCODE_input), c.inputs);
      }));
}

// In WideSteps, st4 and st5 lie 8 and 10 elements behind st1, which is four and five lanes. They
// are one lane apart, so t1 and t2 share an input while t0 keeps its own.
INSTANTIATE_TEST_SUITE_P(Inputs, ShiftInsertionTest,
                         testing::Values(ShiftCase{"ThreeColumns", R"(
input t0 <- __in, x, 1, st2, 1, y, 1, 0, 1, 0;
input t1 <- __in, x, 1, st1, 1, y, 1, 0, 1, 0;
input t2 <- __in, x, 1, st3, 1, y, 1, 0, 1, 0;
add t9 <- t9, t0; shl t1 <- t1, 2; add t9 <- t9, t1; sub t9 <- t9, t2;
)",
                                                   1},
                                         ShiftCase{"ColumnsAndRows", R"(
input t0 <- __in, x, 1, st2, 1, y, 1, 0, 1, 0;
input t1 <- __in, x, 1, st1, 1, y, 1, 1, 1, 0;
add t9 <- t9, t0; shl t1 <- t1, 2; add t9 <- t9, t1;
)",
                                                   1},
                                         // With two elements for each lane,
                                         // eight of them are four lanes away.
                                         ShiftCase{"WideSteps", R"(
add.s st4 <- st1, 8; add.s st5 <- st1, 10;
input t0 <- __in, x, 2, st1, 1, y, 1, 0, 1, 0;
input t1 <- __in, x, 2, st4, 1, y, 1, 0, 1, 0;
input t2 <- __in, x, 2, st5, 1, y, 1, 0, 1, 0;
add t9 <- t9, t0; shl t1 <- t1, 2; add t9 <- t9, t1; sub t9 <- t9, t2;
)",
                                                   2},
                                         ShiftCase{"TooFarAway", R"(
add.s st4 <- st1, 4;
input t0 <- __in, x, 1, st1, 1, y, 1, 0, 1, 0;
input t1 <- __in, x, 1, st4, 1, y, 1, 0, 1, 0;
add t9 <- t9, t0; shl t1 <- t1, 2; add t9 <- t9, t1;
)",
                                                   2},
                                         ShiftCase{"KnownPlaces", R"(
input t0 <- __in[x][y][0];
input t1 <- __in[x+1][y][0];
add t9 <- t9, t0; add t9 <- t9, t1;
)",
                                                   2},
                                         ShiftCase{"OtherType", R"(
input t0 <- __in, x, 1, st1, 1, y, 1, 0, 1, 0;
input.s t1 <- __in, x, 1, st3, 1, y, 1, 0, 1, 0;
add t9 <- t9, t0; add t9 <- t9, t1;
)",
                                                   2},
                                         ShiftCase{"CarriedByLoop", R"(
input t0 <- __in, x, 1, st1, 1, y, 1, 0, 1, 0;
input t9 <- __in, x, 1, st3, 1, y, 1, 0, 1, 0;
add t9 <- t9, t0;
)",
                                                   1}),
                         [](const auto& info) {
                           // GoogleTest wants unique names of letters, digits and underscores
                           // here, so a case cannot have spaces in its name.
                           return std::string(info.param.name);
                         });

}  // namespace
}  // namespace korvane::translation
