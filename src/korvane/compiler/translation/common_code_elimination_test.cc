#include "korvane/compiler/translation/common_code_elimination.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/pass_check.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Matcher;
using testing::Not;

struct CommonCodeCase {
  const char* name;
  const char* code;
  Matcher<std::string> result;
};

class CommonCodeTest : public testing::TestWithParam<CommonCodeCase> {};

TEST_P(CommonCodeTest, IsComputedOnce) {
  PassCase pass_case;
  pass_case.program = std::string(R"(
input t0 <- __in[x][y][0];
input t1 <- __in[x+1][y][0];
)") + GetParam().code +
                      "\noutput __out[x][y][0] <- t9;";
  pass_case.pictures["__in"] = [](int64_t x, int64_t y, int64_t) {
    return 10 * y + x * x;
  };
  pass_case.prepare = [](Program* program) {
    program->set_has_block_gates(true);
  };
  pass_case.pass = [](Program* program) {
    CommonCodeOptions options;
    options.skips_memory_outputs = true;
    options.predicate_window = 3;
    CommonCodeElimination(program, options).Translate();
  };
  pass_case.code = GetParam().result;
  CheckPass(pass_case);
}

INSTANTIATE_TEST_SUITE_P(
    Code, CommonCodeTest,
    testing::Values(
        CommonCodeCase{"OtherOrder",
                       "add t2 <- t0, t1; add t3 <- t1, t0; mul t9 <- t2, t3;",
                       HasSubstr("mul t9 <- t2, t2")},
        CommonCodeCase{"OrderMatters",
                       "sub t2 <- t0, t1; sub t3 <- t1, t0; mul t9 <- t2, t3;",
                       HasSubstr("mul t9 <- t2, t3")},
        CommonCodeCase{"Chain",
                       "add t2 <- t0, 1; shl t3 <- t2, 2; add t4 <- t0, 1; "
                       "shl t5 <- t4, 2; mul t9 <- t3, t5;",
                       HasSubstr("mul t9 <- t3, t3")},
        CommonCodeCase{"ScalarBehindLanes",
                       "add t2 <- 6, 4; add st2 <- 6, 4; mad t9 <- t0, t2, "
                       "st2;",
                       HasSubstr("mad t9 <- t0, t2, st2")},
        CommonCodeCase{"OtherSign",
                       "shr t2 <- t0, 1; shr.s t3 <- t0, 1; add t9 <- t2, t3;",
                       HasSubstr("add t9 <- t2, t3")},
        CommonCodeCase{"SameLoad",
                       "input t2 <- __in[x][y][0]; add t9 <- t0, t2;",
                       HasSubstr("add t9 <- t0, t0")},
        CommonCodeCase{"LoadBehindAStore",
                       "store __words, 1 <- t0; load t2 <- __words, 1; "
                       "store __words, 1 <- t1; load t3 <- __words, 1; "
                       "load t4 <- __words, 1; add t5 <- t2, t3; "
                       "add t9 <- t5, t4;",
                       AllOf(HasSubstr("add t5 <- t2, t3"),
                             HasSubstr("add t9 <- t5, t3"))},
        CommonCodeCase{
            "NearPredicate",
            "slt p0 <- t0, t1; slt p1 <- t0, t1; sel t2 <- p0, 1, 2; "
            "sel t3 <- p1, 3, 4; add t9 <- t2, t3;",
            HasSubstr("sel t3 <- p0")},
        CommonCodeCase{"FarPredicate",
                       "slt p0 <- t0, t1; sel t2 <- p0, 1, 2; add t4 <- t2, 1; "
                       "add t5 <- t4, t0; slt p1 <- t0, t1; "
                       "sel t3 <- p1, 3, 4; add t9 <- t5, t3;",
                       HasSubstr("sel t3 <- p1")},
        CommonCodeCase{"ValueInMemory",
                       "mmov spill0 <- t0; mmov spill1 <- t0; and t2 <- t0, 1; "
                       "vldpm t9 <- 0, 255, t2, 1, spill0, spill1;",
                       HasSubstr("spill0, spill1")},
        CommonCodeCase{"OtherBlock", R"(
add t2 <- t0, 1;
if handle0, null, t3 <- null, spt, t0;
  add t4 <- t3, 1;
  output __out[x][y][0] <- t4;
endif null, null, t5 <- handle0, null, t3;
mov t9 <- t2;)",
                       HasSubstr("add t4 <- t3, 1")}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(CommonCodeTest, OthersCanKeepInstructions) {
  const auto program =
      ReadCode("add t2 <- t0, 1; add t3 <- t0, 1; add t4 <- t0, 2;");
  Instruction* const first = program->FirstInstruction();
  const Instruction* const second = program->NextInstruction(first);
  const Instruction* const third = program->LastInstruction();
  CommonCodeElimination code(program.get());
  EXPECT_EQ(code.FindEquivalent(second), nullptr);
  code.Add(first);
  EXPECT_EQ(code.FindEquivalent(second), first);
  EXPECT_EQ(code.FindEquivalent(third), nullptr);
  EXPECT_TRUE(code.AreOperandsEqual(first->Output(0), second->Output(0)));
  EXPECT_FALSE(code.AreOperandsEqual(first->Output(0), third->Output(0)));
  code.RemoveEquivalents(second);
  EXPECT_EQ(code.FindEquivalent(second), nullptr);
}

}  // namespace
}  // namespace korvane::translation
