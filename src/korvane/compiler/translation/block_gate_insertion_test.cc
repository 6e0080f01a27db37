#include "korvane/compiler/translation/block_gate_insertion.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/pass_check.h"
#include "korvane/compiler/translation/util/visa_preprocessor.h"

namespace korvane::translation {
namespace {

struct GateCase {
  const char* name;
  const char* code;  // Its result is t9.
  int64_t result;
};

class BlockGateInsertionTest : public testing::TestWithParam<GateCase> {};

TEST_P(BlockGateInsertionTest, ReadersGetWhatWasWrittenLast) {
  PassCase pass_case;
  pass_case.program =
      std::string(GetParam().code) + "output __out[x][y][0] <- t9;";
  pass_case.prepare = ProcessLoops;
  pass_case.pass = [](Program* program) {
    BlockGateInsertion(program).Translate();
    EXPECT_TRUE(program->has_block_gates());
  };
  pass_case.results["__out"] = [](int64_t, int64_t, int64_t) {
    return GetParam().result;
  };
  CheckPass(pass_case);
}

INSTANTIATE_TEST_SUITE_P(
    Blocks, BlockGateInsertionTest,
    testing::Values(
        GateCase{"Sum",
                 "mov t9 <- 1; loop st1 <- 0, 3, 1; add t9 <- t9, st1; "
                 "endloop;",
                 4},
        GateCase{"NoRounds",
                 "mov t9 <- 1; loop st1 <- 0, 0, 1; add t9 <- t9, 1; endloop;",
                 1},
        GateCase{"ReadInInnerBlockOnly",
                 "mov t0 <- 7; mov t9 <- 0; loop st1 <- 0, 2, 1; loop st2 <- "
                 "0, 2, 1; add t9 <- t9, t0; endloop; endloop;",
                 28},
        GateCase{"StartIsNoCounter",
                 "mov st0 <- 2; mov t9 <- 0; loop st1 <- st0, 5, 1; add t9 <- "
                 "t9, st0; endloop;",
                 6},
        GateCase{"StartChangesInside",
                 "mov st0 <- 0; loop st1 <- st0, 3, 1; add st0 <- st0, 2; "
                 "endloop; mov t9 <- st0;",
                 6},
        GateCase{"ConditionChangesInside",
                 "seq sp0 <- 0, 0; if <- sp0; sne sp0 <- 0, 0; endif; sel t9 "
                 "<- sp0, 1, 2;",
                 2},
        GateCase{"CounterOfInnerLoopIsOld",
                 "mov st2 <- 9; loop st1 <- 0, 2, 1; loop st2 <- 0, 3, 1; "
                 "endloop; endloop; mov t9 <- st2;",
                 3},
        GateCase{"Exchange",
                 "mov t0 <- 1; mov t1 <- 2; loop st1 <- 0, 3, 1; mov t2 <- t0; "
                 "mov t0 <- t1; mov t1 <- t2; endloop; sub t9 <- t0, t1;",
                 1}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(BlockGateInsertionDeathTest, BlocksKeepNewRegistersToThemselves) {
  const auto program = ReadCode(
      "loop st1 <- 0, 3, 1; mov t0 <- 1; endloop; mov t1 <- t0; terminate;");
  ProcessLoops(program.get());
  EXPECT_DEATH(BlockGateInsertion(program.get()).Translate(),
               "Use of nonexistent variable: t0");
}

}  // namespace
}  // namespace korvane::translation
