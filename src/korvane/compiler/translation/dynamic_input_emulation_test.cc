/*
 * Short programs go through DynamicInputEmulation here, and the text that it leaves is matched.
 * PassCaseFor wraps the translation in a PassCase, the parameterised test adds the pictures that
 * the programs read, and CheckPass takes it from there. The matchers tell two ways apart: vldpm
 * for selecting among pixels that were all read, ldsheet for loading from a computed place. A
 * death test covers offsets for which neither way is open.
 */
#include "korvane/compiler/translation/dynamic_input_emulation.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/translation/prepared_case.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Matcher;
using testing::Not;

PassCase PassCaseFor(const std::string& code) {
  return MakePreparedCase(code, [](Program* program) {
    DynamicInputEmulation(program, {}).Translate();
  });
}

// The name becomes part of the test's name, for which gtest wants unique names of letters and
// digits.
struct DynamicCase {
  const char* name;
  const char* code;
  Matcher<std::string> result;
};

class DynamicInputTest : public testing::TestWithParam<DynamicCase> {};

TEST_P(DynamicInputTest, ReadsTheSamePixel) {
  PassCase pass_case = PassCaseFor(GetParam().code);
  // Masks in the programs cut these values down: that for z = 0 is 1237, where & 3 leaves 1 and &
  // 8191 leaves all of it.
  pass_case.pictures["__offsets"] = [](int64_t, int64_t, int64_t z) {
    return (z + 1) * 1237;
  };
  pass_case.pictures["__acc"] = pass_case.pictures["__in"];
  // OtherBuffer writes __in + __other minus the pixel that it has read, which leaves the pixel of
  // the buffer that was not chosen.
  pass_case.pictures["__other"] = [](int64_t x, int64_t y, int64_t) {
    return 500 + x * y;
  };
  pass_case.code = GetParam().result;
  CheckPass(pass_case);
}

// In OddSteps, st1 is 0 to 3, so that x offsets are 4 * st1 - 5, from -5 to 7, and y offsets 0 to
// 3; its matcher looks for the first and the last pair. Loops that multiply the sum by 3 before
// they add a pixel get another result if pixels change places.
INSTANTIATE_TEST_SUITE_P(
    Offset, DynamicInputTest,
    testing::Values(
        DynamicCase{"OneOfFour", R"(
ldc st0 <- __offsets, 0;
and.s st1 <- st0, 3;
input t0 <- __in[x+st1][y][0];
output __out[x][y][0] <- t0;)",
                    AllOf(HasSubstr("__in, x, 1, 3, 1, y"), HasSubstr("vldpm"),
                          Not(HasSubstr("ldsheet")))},
        DynamicCase{"OddSteps", R"(
ldc st0 <- __offsets, 0;
and.s st1 <- st0, 3;
mul.s st2 <- st1, 4;
add.s st3 <- st2, -5;
input t0 <- __in[x+st3][y+st1][0];
output __out[x][y][0] <- t0;)",
                    AllOf(HasSubstr("__in, x, 1, -5, 1, y, 1, 0"),
                          HasSubstr("__in, x, 1, 7, 1, y, 1, 3"))},
        DynamicCase{"OneForEachLane", R"(
and.s t1 <- x, 1;
input t0 <- __in[x+t1][y][0];
output __out[x][y][0] <- t0;)",
                    HasSubstr("vldpm")},
        DynamicCase{"ManyInOneDirection", R"(
ldc st0 <- __offsets, 0;
and.s st1 <- st0, 8191;
input t0 <- __in[x+st1][y][0];
output __out[x][y][0] <- t0;)",
                    AllOf(HasSubstr("ldsheet"), Not(HasSubstr("vldpm")))},
        DynamicCase{"ManyElementsOfEachPosition", R"(
mov.s t1 <- 0;
loop.s st0 <- -2, 3, 1;
  loop.s st1 <- -3, 4, 1;
    input t0 <- __in[x*3+st1][y*2+st0][0];
    mad.s t1 <- t1, 3, t0;
  endloop;
endloop;
output __out[x][y][0] <- t1;)",
                    HasSubstr("ldsheet")},
        DynamicCase{"ManyWithinSharedElements", R"(
mov.s t1 <- 0;
loop st0 <- 0, 100, 3;
  input t0 <- __in[x][(y+st0)/2][0];
  mad.s t1 <- t1, 3, t0;
endloop;
output __out[x][y][0] <- t1;)",
                    HasSubstr("ldsheet")},
        DynamicCase{"InALoop", R"(
mov.s t1 <- 0;
loop st0 <- 0, 3, 1;
  input t0 <- __in[x+st0][y][0];
  add.s t1 <- t1, t0;
endloop;
output __out[x][y][0] <- t1;)",
                    HasSubstr("vldpm")},
        DynamicCase{"WhatTheLoopWrites", R"(
ldc st0 <- __offsets, 0;
and.s st1 <- st0, 1;
mov.s t1 <- 0;
loop st2 <- 0, 3, 1;
  input t0 <- __acc[x+st1][y][0];
  add.s t1 <- t0, 1;
  output __acc[x][y][0] <- t1;
endloop;
output __out[x][y][0] <- t1;)",
                    HasSubstr("vldpm")},
        DynamicCase{"OtherBuffer", R"(
ldc st0 <- __offsets, 1;
slt sp0 <- st0, 10000;
input t2 <- __in[x][y][0];
input t3 <- __other[x][y][0];
sel st1 <- sp0, __other, __in;
input t0 <- st1, x, 1, 0, 1, y, 1, 0, 1, 0;
add.s t4 <- t2, t3;
sub.s t5 <- t4, t0;
output.s __out[x][y][0] <- t5;)",
                    HasSubstr("ldsheet")}),
    [](const auto& info) { return std::string(info.param.name); });

// The 64 offsets lie in one row, so the product of distances is only 63 * 0 = 0, but CanSelect
// also wants at most 40 places. A sheet is no way out, because t1 differs between lanes.
TEST(DynamicInputDeathTest, LanesCannotLookAnywhere) {
  EXPECT_DEATH(CheckPass(PassCaseFor(R"(
and.s t1 <- x, 63;
input t0 <- __in[x+t1][y][0];
output __out[x][y][0] <- t0;)")),
               "Non-scalar dynamic offset region 0 - 63x0 - 0 exceeds maximum "
               "size of 16");
}

}  // namespace
}  // namespace korvane::translation
