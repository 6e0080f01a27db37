/*
 * Runs Scalarize on short programs that broadcast into st9 and matches the text that comes out.
 * The parameterized cases get a common ending that reads st9, and an alignment of 16x16. The death
 * test leaves the alignment out and must stop.
 */
#include "korvane/compiler/translation/scalarize.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/translation/prepared_case.h"

namespace korvane::translation {
namespace {

using testing::HasSubstr;
using testing::Matcher;
using testing::Not;

struct ScalarCase {
  const char* name;
  const char* code;  // Broadcasts into st9.
  Matcher<std::string> result;
};

class ScalarizeTest : public testing::TestWithParam<ScalarCase> {};

TEST_P(ScalarizeTest, ComputesOnceWhatIsNeededOnce) {
  PassCase pass_case = MakePreparedCaseFor<Scalarize>(
      std::string(GetParam().code) +
      "add t8 <- st9, x; output __out[x][y][0] <- t8;");
  // The case's own preparation is kept in a copy, since the new function takes its place and has
  // to run it first.
  const auto prepare = pass_case.prepare;
  pass_case.prepare = [prepare](Program* program) {
    prepare(program);
    program->SetStartAddressAlignment({16, 16, 0, 0});
  };
  pass_case.code = GetParam().result;
  CheckPass(pass_case);
}

// In AlsoNeededByLanes, the output reads t0 in all lanes, so the add must keep x. In
// OfAnotherLane, t1 is a lane register filled from another lane, so its broadcast has to survive.
INSTANTIATE_TEST_SUITE_P(
    Broadcasts, ScalarizeTest,
    testing::Values(
        ScalarCase{"Chain",
                   "input t0 <- __in[x][y][0]; add t1 <- t0, 1; mul t2 <- t1, "
                   "2; broadcast st9 <- t2, 0, 0, 1, 1;",
                   testing::ContainsRegex("broadcast st[0-9]+ <- t0.*\n.*add "
                                          "st[0-9]+ <- st.*\n.*mul st")},
        ScalarCase{"Position",
                   "add t0 <- x, y; broadcast st9 <- t0, 0, 0, 1, 1;",
                   Matcher<std::string>(HasSubstr("<- sx, sy"))},
        ScalarCase{"AlsoNeededByLanes",
                   "add t0 <- x, 1; broadcast st9 <- t0, 0, 0, 1, 1; output "
                   "__all[x][y][0] <- t0;",
                   Matcher<std::string>(HasSubstr("add t0 <- x, 1"))},
        ScalarCase{"OfAnotherLane",
                   "add t0 <- x, 1; broadcast t1 <- t0, 3, 0, 16, 16; "
                   "broadcast st9 <- t1, 0, 0, 1, 1;",
                   Matcher<std::string>(HasSubstr("broadcast t1 <- t0, 3"))}),
    [](const auto& info) { return std::string(info.param.name); });

// t0 comes from an image and is neither scalar nor a position, so without an alignment the check
// in AskForScalars fails.
TEST(ScalarizeDeathTest, ImagesNeedAlignedSheets) {
  EXPECT_DEATH(CheckPass(MakePreparedCaseFor<Scalarize>(
                   "input t0 <- __in[x][y][0]; broadcast st9 <- t0, 0, 0, 1, "
                   "1; output __out[x][y][0] <- st9;")),
               "IpuScalarize requires kernel test");
}

}  // namespace
}  // namespace korvane::translation
