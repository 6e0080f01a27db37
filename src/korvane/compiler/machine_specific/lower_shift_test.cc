/*
 * Checks LowerShift in two ways. ShiftTest hands one program per distance to CheckPass, together
 * with the pass and a matcher that lets no shift remain. The last test compares the printed code,
 * because the choice of the way round shows only there.
 */
#include "korvane/compiler/machine_specific/lower_shift.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/picture_case.h"

namespace korvane::translation {
namespace {

using testing::ContainsRegex;
using testing::Not;

class ShiftTest : public testing::TestWithParam<const char*> {};

TEST_P(ShiftTest, ReadsTheSameLanes) {
  // t0 has no halo and s0 has one, so the cases can shift either kind. st0 depends on sx, which
  // makes it a distance known only at run time.
  PassCase shift = PictureCase(std::string(R"(
mad t0 <- x, 100, y;
copy s2 <- x;
makehalo s0 <- t0, s2;
sub st0 <- sx, 20;
)") + GetParam());
  shift.pass = [](Program* program) {
    LowerShift(program, common::hardware::StencilProcessorDescription())
        .Translate();
  };
  shift.code = Not(ContainsRegex("shift "));
  CheckPass(shift);
}

// The cases cover both signs, distances too long for one read, no distance at all, and run-time
// distances on one or both axes. In the last, the second shift reads the halo of s1, so the first
// has to keep it.
INSTANTIATE_TEST_SUITE_P(
    Distances, ShiftTest,
    testing::Values("shift t9 <- t0, 3, 0", "shift t9 <- t0, 0, -9",
                    "shift t9 <- t0, 13, -14", "shift t9 <- t0, -13, 16",
                    "shift t9 <- t0, 0, 0", "shift t9 <- t0, st0, 5",
                    "shift t9 <- t0, st0, st0",
                    // These see the halo, which t0 lacks.
                    "shift t9 <- s0, 9, -10",
                    "shift s1 <- s0, 11, 2; shift t9 <- s1, -9, 0"));

TEST(LowerShiftTest, GoesTheShorterWay) {
  const auto program = ReadCode("shift t1 <- t0, 13, 0; terminate;");
  LowerShift(program.get(), {}).Translate();
  EXPECT_EQ(CodeOf(*program), "rdnxyi t1 <- t0, memimm(13);\nterminate;\n");
}

}  // namespace
}  // namespace korvane::translation
