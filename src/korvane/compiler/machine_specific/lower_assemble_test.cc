/*
 * Lowers assembles of four sheets with LowerAssemble and checks that none is left, and for one
 * split also which lanes the loads cover. The sheets hold the same picture plus 0, 5000, 10000 and
 * 15000, which tells a value from the wrong sheet.
 */
#include "korvane/compiler/machine_specific/lower_assemble.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/picture_case.h"

namespace korvane::translation {
namespace {

using testing::HasSubstr;
using testing::Not;

void Lower(Program* program) { LowerAssemble(program, {}).Translate(); }

class AssembleTest : public testing::TestWithParam<const char*> {};

TEST_P(AssembleTest, CutsTheSameSheet) {
  PassCase sheets = PictureCase(std::string(R"(
copy s5 <- x;
mad t0 <- x, 100, y;
makehalo s0 <- t0, s5;
add t1 <- t0, 5000;
makehalo s1 <- t1, s5;
add t2 <- t0, 10000;
makehalo s2 <- t2, s5;
add t3 <- t0, 15000;
makehalo s3 <- t3, s5;
)") + GetParam());
  sheets.pass = Lower;
  sheets.code = Not(HasSubstr("assemble"));
  CheckPass(sheets);
}

// The first split cuts through lane groups, the second runs between them, and the third has no
// right sheets. The last one meets the conditions of JoinNeighbours, and its shift by 3 brings
// lanes of the halo into view.
INSTANTIATE_TEST_SUITE_P(
    Splits, AssembleTest,
    testing::Values("assemble t9 <- 5, 16, 3, 16, s0, s1, s2, s3",
                    "assemble t9 <- 8, 16, 2, 16, s0, s1, s2, s3",
                    "assemble t9 <- 0, 16, 13, 16, s0, null, s2, null",
                    "assemble s9 <- 0, 16, 0, 16, s0, s1, null, null; "
                    "shift t9 <- s9, 3, 0"));

TEST(LowerAssembleTest, LoadsEveryQuadrantOfAGroup) {
  const auto program =
      ReadCode("assemble t9 <- 15, 16, 15, 16, s0, s1, s2, s3; terminate;");
  Lower(program.get());
  // Only 1 column and 1 row come from the upper left sheet. In a group of 4 by 2 this gives lane
  // 0, lanes 1 to 3, lane 4 and lanes 5 to 7: 1, 14, 16 and 224.
  for (const char* const lanes :
       {"memimm(1)", "memimm(14)", "memimm(16)", "memimm(224)"}) {
    EXPECT_THAT(CodeOf(*program), HasSubstr(lanes));
  }
}

}  // namespace
}  // namespace korvane::translation
