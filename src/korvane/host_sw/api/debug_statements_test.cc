/*
 * Runs FindDebugStatements on small programs read from text: once after LowerDump has turned dump
 * instructions into interrupts, and once on interrupts that the programs wrote themselves, which
 * must yield no statements.
 */
#include "korvane/host_sw/api/debug_statements.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/machine_specific/lower_dump.h"
#include "korvane/compiler/representation/test_programs.h"

namespace imx_internal {
namespace {

using testing::ElementsAre;

TEST(DebugStatementsTest, AreKnownByTheirInterrupts) {
  const auto program =
      korvane::ReadCode("dump <- t0, 10; dump32 <- t2, t3; terminate;");
  korvane::translation::LowerDump(program.get()).Translate();
  const auto statements = FindDebugStatements(*program);
  ASSERT_EQ(statements.size(), 2u);
  EXPECT_EQ(statements.at(1).width, 16);
  // The constant 10 comes back as four hex digits, 000a, within quotes and with an escaped
  // newline, while a register keeps its bare name.
  EXPECT_THAT(statements.at(1).tokens, ElementsAre("t0", "\"000a\\n\""));
  EXPECT_EQ(statements.at(2).width, 32);
  EXPECT_THAT(statements.at(2).tokens, ElementsAre("t2", "t3"));
}

// Programs may have interrupts of their own.
TEST(DebugStatementsTest, LeaveOtherInterruptsOut) {
  for (const char* code :
       {"interrupt <- 1, 5; terminate;", "interrupt <- 1, 5, 6; terminate;",
        "interrupt <- 1, st0, t1; terminate;"}) {
    const auto program = korvane::ReadCode(code);
    ASSERT_NE(program, nullptr) << code;
    EXPECT_TRUE(FindDebugStatements(*program).empty()) << code;
  }
}

}  // namespace
}  // namespace imx_internal
