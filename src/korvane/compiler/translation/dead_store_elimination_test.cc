#include "korvane/compiler/translation/dead_store_elimination.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/testing/pass_check.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

PassCase PassCaseFor(const std::string& rest) {
  PassCase pass_case;
  pass_case.program = R"(
.buffer __own ACCUM[0].b16 1/1:1/1 [0..0][0..0][0..0][0..0][0..0] -1 -1 16
mmov spill0 <- x;
mmov spill1 <- y;
stsheet interlock0 <- __own, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0, spill0;
stall <- interlock0, spill0;
)" + rest + R"(
stsheet interlock2 <- __out, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0, spill1;
stall <- interlock2, spill1;
)";
  pass_case.pass = [](Program* program) {
    DeadStoreElimination(program).Translate();
  };
  return pass_case;
}

TEST(DeadStoreTest, GoesWithItsValue) {
  PassCase pass_case = PassCaseFor("");
  pass_case.removed_buffers = {"__own"};
  pass_case.code = AllOf(Not(HasSubstr("stsheet interlock0")),
                         Not(HasSubstr("spill0")), HasSubstr("__out, sx"));
  CheckPass(pass_case);
}

TEST(DeadStoreTest, StaysIfTheProgramReadsIt) {
  PassCase pass_case = PassCaseFor(R"(
ldsheet interlock1, spill2 <- __own, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0;
stall spill1 <- interlock1, spill2;)");
  pass_case.code = HasSubstr("stsheet interlock0");
  CheckPass(pass_case);
}

}  // namespace
}  // namespace korvane::translation
