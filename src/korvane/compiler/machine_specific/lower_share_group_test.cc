/*
 * Tests that LowerShareGroup reads the words of other lanes and that it refuses data which does
 * not come from a load.
 */
#include "korvane/compiler/machine_specific/lower_share_group.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/picture_case.h"

namespace korvane::translation {
namespace {

void Lower(Program* program) { LowerShareGroup(program, {}).Translate(); }

// The first share_group has a constant lane. The second takes x from st0, which is 5 & 3 = 1 but
// not a constant operand, so its load has to wait. The last add still reads the original load.
TEST(LowerShareGroupTest, LoadsFromOtherLanes) {
  PassCase shared = PictureCase(R"(
mad t0 <- x, 100, y;
store __words, 3 <- t0;
load t1 <- __words, 3;
share_group t2 <- t1, 2, 1;
and st0 <- 5, 3;
share_group t3 <- t1, st0, 0;
mad t4 <- t2, 2, t3;
add t9 <- t4, t1)");
  shared.pass = Lower;
  shared.code = testing::Not(testing::HasSubstr("share_group"));
  CheckPass(shared);
}

TEST(LowerShareGroupTest, NeedsALocalBuffer) {
  const auto program = ReadCode("mov t0 <- 5; share_group t1 <- t0, 1, 0;");
  EXPECT_DEATH(Lower(program.get()), "Currently share_group is only supported");
}

}  // namespace
}  // namespace korvane::translation
