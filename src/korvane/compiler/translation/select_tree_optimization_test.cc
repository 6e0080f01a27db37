/*
 * Runs SelectTreeOptimization on programs that read several pixels and choose one of them, and
 * counts the input instructions that are left. The test defines the scalar predicates sp0 and sp1
 * ahead of each case and writes t9 behind it. CheckPass receives the program together with an
 * additional picture for the buffer __other.
 */
#include "korvane/compiler/translation/select_tree_optimization.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/translation/prepared_case.h"

namespace korvane::translation {
namespace {

struct TreeCase {
  const char* name;
  const char* code;  // Its result is t9.
  // 1 where the reads merge, 2 where an obstacle keeps both.
  int inputs;        // That are left.
};

class SelectTreeTest : public testing::TestWithParam<TreeCase> {};

// Each sheet of a row makes another choice.
TEST_P(SelectTreeTest, ChoosesBeforeItReads) {
  // With sx / 16 in st9, the value 0 sets both predicates, 1 sets just sp1, and from 2 on neither
  // is set. "Nested" therefore picks t0, t1 and t2 in turn.
  const TreeCase& c = GetParam();
  PassCase pass_case = MakePreparedCase(
      "shr st9 <- sx, 4; slt sp0 <- st9, 1; slt sp1 <- st9, 2;\n" +
          std::string(c.code) + "output __out[x][y][0] <- t9;",
      [&c](Program* program) {
        SelectTreeOptimization(program).Translate();
        EXPECT_EQ(CountInstructions(*program, OPCODE_input), c.inputs);
      });
  pass_case.pictures["__other"] = [](int64_t x, int64_t y, int64_t) {
    return 1000 - x - y;
  };
  CheckPass(pass_case);
}

// Most of the cases that keep two reads change one detail of "Rows" or "Buffers". In
// "BuffersWithPixelsBetween" it is the scale of 2. In "LanesChoose", p0 depends on x, so lanes of
// one sheet can disagree. In "FarColumnsAtFractions" the places advance by 3072/4096 of a pixel
// per lane, and the two reads begin at 4096/4096 = 1 and 40960/4096 = 10, nine columns apart.
INSTANTIATE_TEST_SUITE_P(
    Trees, SelectTreeTest,
    testing::Values(
        TreeCase{"Rows",
                 "input t0 <- __in[x][y][0]; input t1 <- __in[x][y+1][0]; sel "
                 "t9 <- sp0, t0, t1;",
                 1},
        TreeCase{"Nested",
                 "input t0 <- __in[x][y][0]; input t1 <- __in[x+2][y+1][0]; "
                 "input t2 <- __in[x+1][y][0]; sel t3 <- sp1, t1, t2; sel t9 "
                 "<- sp0, t0, t3;",
                 1},
        TreeCase{"Buffers",
                 "input t0 <- __in[x][y][0]; input t1 <- __other[x][y][0]; "
                 "sel t9 <- sp0, t0, t1;",
                 1},
        TreeCase{"BuffersWithPixelsBetween",
                 "input t0 <- __in[x*2][y][0]; input t1 <- __other[x*2][y][0]; "
                 "sel t9 <- sp0, t0, t1;",
                 2},
        TreeCase{"FarColumnsAtFractions",
                 "input t0 <- __in[(x*3072+4096)/4096][y][0]; input t1 <- "
                 "__in[(x*3072+40960)/4096][y][0]; sel t9 <- sp0, t0, t1;",
                 2},
        TreeCase{"LanesChoose",
                 "slt p0 <- x, 5; input t0 <- __in[x][y][0]; input t1 <- "
                 "__in[x][y+1][0]; sel t9 <- p0, t0, t1;",
                 2},
        TreeCase{"LanesReadDifferentPlaces",
                 "and t2 <- x, 1; input t0 <- __in[x][y][0]; input t1 <- __in, "
                 "x, 1, t2, 1, y, 1, 0, 1, 0; sel t9 <- sp0, t0, t1;",
                 2},
        TreeCase{"OtherTypes",
                 "input t0 <- __in[x][y][0]; input.b8 t1 <- __in[x][y+1][0]; "
                 "sel t9 <- sp0, t0, t1;",
                 2},
        TreeCase{"ChoiceCutsPixels",
                 "input t0 <- __in[x][y][0]; input t1 <- __in[x][y+1][0]; "
                 "sel.b8 t9 <- sp0, t0, t1;",
                 2},
        TreeCase{"ChoiceGivesPixelsNoSign",
                 "input.s.b8 t0 <- __in[x][y][0]; "
                 "input.s.b8 t1 <- __in[x][y+1][0]; sel t9 <- sp0, t0, t1;",
                 2},
        TreeCase{"AlsoReadElsewhere",
                 "input t0 <- __in[x][y][0]; input t1 <- __in[x][y+1][0]; sel "
                 "t2 <- sp0, t0, t1; add t9 <- t2, t1;",
                 2}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
