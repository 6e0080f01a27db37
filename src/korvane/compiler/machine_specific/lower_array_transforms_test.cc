/*
 * Checks LowerArrayTransforms in two ways: TransformTest lowers one transform at a time in a
 * picture program and demands that none of the four opcodes is left, while the other tests read
 * the lowered code as text or expect a CHECK to fail. The factors cover 1, powers of two up to and
 * beyond the array, a value with a halo, and for compact also 3 and 5.
 */
#include "korvane/compiler/machine_specific/lower_array_transforms.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/picture_case.h"

namespace korvane::translation {
namespace {

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::Not;

void Lower(Program* program) { LowerArrayTransforms(program, {}).Translate(); }

class TransformTest : public testing::TestWithParam<const char*> {};

TEST_P(TransformTest, MovesValuesToTheSameLanes) {
  // While y is below 100, 100 * x + y differs from place to place, which shows a value from a
  // wrong lane. s0 has a halo, for which CountTiles gives twice as many tiles.
  PassCase transform = PictureCase(std::string(R"(
mad t0 <- x, 100, y;
copy s2 <- x;
makehalo s0 <- t0, s2;
)") + GetParam());
  transform.pass = Lower;
  // The result alone would also be right if the pass did nothing.
  transform.code = Not(ContainsRegex("compact|expand|broadcast|butterfly"));
  CheckPass(transform);
}

// What compact leaves in the lanes behind the packed ones is nobody's business.
INSTANTIATE_TEST_SUITE_P(
    Transforms, TransformTest,
    testing::Values(
        "expand t9 <- t0, 2, 1", "expand t9 <- t0, 4, 8",
        "expand t9 <- t0, 16, 2", "expand t9 <- t0, 32, 1",
        "broadcast t9 <- t0, 0, 0, 4, 2", "broadcast t9 <- t0, 0, 0, 1, 1",
        "broadcast t9 <- t0, 0, 0, 16, 16", "butterfly t9 <- t0, 0, 0, 0",
        "butterfly t9 <- t0, 2, 1, 1", "butterfly t9 <- t0, 3, 0, 1",
        "compact t1 <- t0, 2, 1; slt p0 <- lx, 8; "
        "sel t9 <- p0, t1, 0",
        "compact t1 <- t0, 4, 8; slt p0 <- lx, 4; slt p1 <- ly, 2; "
        "pand p2 <- p0, p1; sel t9 <- p2, t1, 0",
        "compact t1 <- t0, 3, 5; slt p0 <- lx, 5; slt p1 <- ly, 3; "
        "pand p2 <- p0, p1; sel t9 <- p2, t1, 0",
        "compact t1 <- s0, 4, 1; slt p0 <- lx, 4; "
        "sel t9 <- p0, t1, 0"));

std::string LowerCode(const char* code) {
  const auto program = ReadCode(code);
  Lower(program.get());
  return CodeOf(*program);
}

// In the first program the factors agree, and the mov in between doesn't hide the compact: a plain
// copy of t0 stands directly before it. In the second, 4 and 2 differ, so that IsUndone is false.
TEST(LowerArrayTransformsTest, LeavesOutWhatIsUndone) {
  EXPECT_THAT(LowerCode("broadcast t1 <- t0, 0, 0, 4, 2; mov t2 <- t1; "
                        "compact t3 <- t2, 4, 2; terminate;"),
              HasSubstr("t0;\nmov t2"));
  EXPECT_THAT(LowerCode("broadcast t1 <- t0, 0, 0, 4, 2; "
                        "compact t3 <- t1, 2, 2; terminate;"),
              Not(HasSubstr("set")));
}

// Each program has one bad factor, 3 along x or 6 along y, and the message must name that axis.
TEST(LowerArrayTransformsTest, TakesPowersOfTwoOnly) {
  EXPECT_DEATH(LowerCode("expand t1 <- t0, 3, 1;"), "Invalid X expand");
  EXPECT_DEATH(LowerCode("broadcast t1 <- t0, 0, 0, 1, 6;"), "Invalid Y broad");
}

}  // namespace
}  // namespace korvane::translation
