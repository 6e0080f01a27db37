/*
 * Compares the order that the scheduler gives to small programs with the expected one, and hands a
 * larger program with a loop to CheckPass() with MinimizeLiveness() as the pass.
 */
#include "korvane/compiler/translation/working_set_scheduler.h"

#include <memory>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/translation/prepared_case.h"

namespace korvane::translation {
namespace {

struct OrderCase {
  const char* name;
  const char* code;
  const char* scheduled;
};

TEST(WorkingSetSchedulerTest, ValuesDieBeforeOthersAreBorn) {
  // In the first case st0 costs 3 and t0 48, so st0 goes first. Then t3 costs 0 and precedes t0.
  // Of the last two, t2 reads st0 for the last time and costs -1, while t1 costs 0.
  const OrderCase kCases[] = {
      // A vector value with three readers costs 48, a scalar one 3.
      {"scalars first",
       "add t0 <- x, 1;\nadd st0 <- sx, 1;\nadd t1 <- t0, t0;\nadd t2 <- t0, "
       "st0;\nadd t3 <- st0, st0;\n",
       "add st0 <- sx, 1;\nadd t3 <- st0, st0;\nadd t0 <- x, 1;\nadd t2 <- "
       "t0, st0;\nadd t1 <- t0, t0;\n"},
      {"equal costs keep the order", "add t0 <- x, 1;\nadd t1 <- x, 2;\n",
       "add t0 <- x, 1;\nadd t1 <- x, 2;\n"}};
  for (const OrderCase& c : kCases) {
    const auto program = ReadCode(c.code);
    InstructionScheduler({}, {}, program.get(),
                         InstructionScheduler::Direction::kForward,
                         std::make_unique<WorkingSetScheduler>(false))
        .Schedule();
    EXPECT_EQ(CodeOf(*program), c.scheduled) << c.name;
  }
}

TEST(WorkingSetSchedulerTest, ProgramsDoTheSameInTheNewOrder) {
  // Goes backwards, unlike the cases above, with a sum carried round the loop.
  CheckPass(MakePreparedCase(
      "input t0 <- __in[x][y][0]; input t1 <- __in[x+1][y][0]; input t2 <- "
      "__in[x+2][y][0]; mov t9 <- 0; loop st1 <- 0, 3, 1; mul t3 <- t0, st1; "
      "mul t4 <- t1, t3; add t9 <- t9, t4; endloop; add t9 <- t9, t2; output "
      "__out[x][y][0] <- t9;",
      [](Program* program) { MinimizeLiveness({}, {}, program); }));
}

}  // namespace
}  // namespace korvane::translation
