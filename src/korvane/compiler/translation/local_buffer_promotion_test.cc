#include "korvane/compiler/translation/local_buffer_promotion.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "korvane/compiler/translation/prepared_case.h"
#include "korvane/compiler/translation/program_preparation.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

struct PromotionCase {
  const char* name;
  const char* code;
  GlobalToLocalPromotion::Options options;
  bool is_removed;
  testing::Matcher<std::string> result;
};

class LocalBufferPromotionTest : public testing::TestWithParam<PromotionCase> {
};

TEST_P(LocalBufferPromotionTest, ProgramWritesTheSame) {
  const PromotionCase& c = GetParam();
  PassCase pass_case = MakePreparedCase(c.code, [&c](Program* program) {
    GlobalToLocalPromotion(program, "__mid", c.options).Translate();
  });
  pass_case.code = c.result;
  if (c.is_removed) pass_case.removed_buffers = {"__mid"};
  CheckPass(pass_case);
}

const testing::Matcher<std::string> kIsRead = HasSubstr("input t0 <- __mid");
const testing::Matcher<std::string> kIsGone =
    AllOf(Not(kIsRead), Not(HasSubstr("output __mid")));

INSTANTIATE_TEST_SUITE_P(
    Programs, LocalBufferPromotionTest,
    testing::Values(
        PromotionCase{"LastValueCounts",
                      "output __mid[x][y][0] <- x; output __mid[x][y][0] <- y;"
                      "membar <- __mid; input t0 <- __mid[x][y][0];"
                      "add t0 <- t0, 1; output __out[x][y][0] <- t0;",
                      {},
                      true,
                      AllOf(kIsGone, Not(HasSubstr("membar")))},
        PromotionCase{
            "SomebodyElseReadsIt",
            "output __mid[x][y][0] <- x;"
            "input t0 <- __mid[x][y][0]; output __out[x][y][0] <- t0;",
            {true, false},
            false,
            AllOf(Not(kIsRead), HasSubstr("output __mid"))},
        PromotionCase{
            "InnerBlock",
            "add t0 <- x, y; output __mid[x][y][0] <- t0; mov t1 <- 0;"
            "loop st1 <- 0, 3, 1; input t2 <- __mid[x][y][0];"
            "add t1 <- t1, t2; endloop; output __out[x][y][0] <- t1;",
            {},
            true,
            kIsGone},
        PromotionCase{"Bytes",
                      "mul t0 <- x, 37; output.s.b8 __mid[x][y][0] <- t0;"
                      "input.s.b8 t1 <- __mid[x][y][0];"
                      "output __out[x][y][0] <- t1;",
                      {},
                      true,
                      kIsGone},
        PromotionCase{"WrittenOnlySometimes",
                      "output __mid[x][y][0] <- 7; slt sp0 <- sy, 16;"
                      "if <- sp0; output __mid[x][y][0] <- y; endif; input t0 "
                      "<- __mid[x][y][0];"
                      "output __out[x][y][0] <- t0;",
                      {},
                      false,
                      kIsRead},
        PromotionCase{"WrittenForTheNextRound",
                      "output __mid[x][y][0] <- 7; loop st1 <- 0, 3, 1;"
                      "input t0 <- __mid[x][y][0]; add t0 <- t0, 1;"
                      "output __mid[x][y][0] <- t0; endloop;"
                      "input t0 <- __mid[x][y][0];"
                      "output __out[x][y][0] <- t0;",
                      {},
                      false,
                      kIsRead},
        PromotionCase{"RunTimeComponents",
                      "output __mid[x][y][0] <- x; output __mid[x][y][1] <- y;"
                      "and t2 <- x, 1; input t0 <- __mid[x][y][t2];"
                      "output __out[x][y][0] <- t0;",
                      {false, true},
                      true,
                      AllOf(kIsGone, HasSubstr("load"))}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(LocalBufferPromotionTest, NeighboursAndSumsNeedTheBuffer) {
  for (const char* const use :
       {"input t0 <- __mid[x+1][y][0];",
        "aadd __mid[x][y][0] <- 1; input t0 <- __mid[x][y][0];"}) {
    auto program = ParseProgramFromString(
        std::string("[test]\n!visa\noutput __mid[x][y][0] <- x;") + use +
        "output __out[x][y][0] <- t0; terminate;");
    ASSERT_TRUE(program.ok()) << program.status();
    PrepareVisaProgram(program->get(), {}, {});
    const std::string before = (*program)->ToString();
    GlobalToLocalPromotion(program->get(), "__mid", {}).Translate();
    EXPECT_EQ((*program)->ToString(), before);
  }
}

}  // namespace
}  // namespace korvane::translation
