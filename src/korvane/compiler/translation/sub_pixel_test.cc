/*
 * Compares small programs before and after SubPixel, which has to yield the same picture from a
 * larger group of lanes. The cases cover positions used as values, positions inside a loop,
 * shifted reads and wide steps. Two plain tests cover CheckSubPixels, which sorts out programs
 * that cannot be rewritten, and the property that holds the rate.
 */
#include "korvane/compiler/translation/sub_pixel.h"

#include <utility>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/translation/prepared_case.h"

namespace korvane::translation {
namespace {

struct SubPixelCase {
  const char* name;
  const char* code;
  PixelFactor factor;
};

class SubPixelTest : public testing::TestWithParam<SubPixelCase> {};

TEST_P(SubPixelTest, LanesTogetherWriteTheSamePicture) {
  const SubPixelCase& c = GetParam();
  PassCase pass_case = MakePreparedCase(c.code, [&c](Program* program) {
    SubPixel(program, c.factor).Translate();
    // The pass changes scales, offsets and divisors, so the buffers are declared anew for the
    // rewritten accesses.
    DeclareBuffersAgain(program);
  });
  // The picture stays 16 x 16 pixels, but more lanes run for it: factor {2, 1} needs 32 x 16
  // positions.
  pass_case.region = {16, 16};
  pass_case.region_after = {16 * c.factor.x, 16 * c.factor.y};
  CheckPass(pass_case);
}

INSTANTIATE_TEST_SUITE_P(
    Programs, SubPixelTest,
    testing::Values(
        SubPixelCase{"Positions",
                     "add t0 <- x, sy; output __out[x][y][0] <- t0;",
                     {2, 1}},
        SubPixelCase{"PositionsInBlocks",
                     "mov t0 <- 0; loop st1 <- 0, 3, 1; add t0 <- t0, x; "
                     "endloop; add t0 <- t0, y; output __out[x][y][0] <- t0;",
                     {2, 2}},
        SubPixelCase{
            "PositionIsTheValue", "output __out[x][y][0] <- x;", {2, 2}},
        SubPixelCase{"Neighbours",
                     "input t0 <- __in[x+-3][y][0]; input t1 <- __in[x][y+1]"
                     "[0]; shl t1 <- t1, 1; add t0 <- t0, t1; output "
                     "__out[x][y][0] <- t0;",
                     {2, 2}},
        SubPixelCase{"WideSteps",
                     "input t0 <- __in[x*2+1][y*4][0]; output __out[x][y][0] "
                     "<- t0;",
                     {2, 2}}),
    [](const auto& info) { return std::string(info.param.name); });

// At two lanes per axis, a read may step by 2 but not by 3, and a scale from a register is not
// known in advance. Flipped reads and writes with a scale of 2 are refused. A divisor of 8 grows
// to 16, which still fits a sheet; 16 would grow to 32.
TEST(SubPixelTest, LanesMustFindTheirPixel) {
  const std::pair<const char*, bool> kPrograms[] = {
      {"input t0 <- __in[x*2][y][0]; output __out[x][y][0] <- t0;", true},
      {"input t0 <- __in[x*3][y][0]; output __out[x][y][0] <- t0;", false},
      {"input t0 <- __in[x*st0][y][0]; output __out[x][y][0] <- t0;", false},
      {"input.flip_x t0 <- __in[x][y][0]; output __out[x][y][0] <- t0;", false},
      {"output __out[x*2][y][0] <- x; output __out[x*2+1][y][0] <- y;", false},
      {"output __out[x/8][y][0] <- x;", true},
      {"output __out[x][y/16][0] <- x;", false},
  };
  for (const auto& [code, can_translate] : kPrograms) {
    EXPECT_EQ(CheckSubPixels(*ReadCode(code), {2, 2}).ok(), can_translate)
        << code;
  }
}

// A program without the property has rate 1, both before it is set and after it is erased.
TEST(SubPixelTest, AuthorsChooseTheRate) {
  Program program("test");
  EXPECT_EQ(GetSubsampleRate(program), 1);
  program.properties().SetIntegerProperty("__translator_option_subsample_rate",
                                          4);
  EXPECT_EQ(GetSubsampleRate(program), 4);
  EraseSubsampleRate(&program);
  EXPECT_EQ(GetSubsampleRate(program), 1);
}

}  // namespace
}  // namespace korvane::translation
