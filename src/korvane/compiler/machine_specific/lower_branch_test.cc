/*
 * Parses programs of instruction words, lowers their branches and checks the targets in the text;
 * one program also runs on a simulated processor, to show that the branches alone steer it. A last
 * test feeds in a branch that no block follows and expects a CHECK to fail.
 */
#include "korvane/compiler/machine_specific/lower_branch.h"

#include <memory>
#include <string>

#include "base/check.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "korvane/simulator/lane_processor.h"

namespace korvane::translation {
namespace {

std::unique_ptr<Program> Lower(const std::string& words) {
  // LowerBranch accepts only programs of the type that this header sets.
  auto program = ParseProgramFromString("[words]\n!pisa\n" + words);
  CHECK(program.ok()) << program.status();
  LowerBranch((*program).get()).Translate();
  return *std::move(program);
}

int64_t RunFor(Program* program, int32_t result) {
  // One lane is enough, because the result is read from a scalar register.
  LaneProcessor processor(LaneProcessor::ConfigForLanes(1, 1));
  EXPECT_EQ(processor.Run(program), util::OkStatus()) << program->ToString();
  return processor.GetMemory(OPERAND_REGISTER_ScalarTemp)
      ->Read(result, 0, 0, "test");
}

TEST(LowerBranchTest, SkipsAndRepeatsBlocks) {
  // Counts to 5, and skips what adds 100.
  const auto program = Lower(R"(
set st0 <- 0 | nop | nop;
block_start handle0, null <- null, spf | nop | nop;
add st0 <- st0, 1 | nop | nop;
slt sp0 <- st0, 5 | nop | nop;
vbranch dep0 <- sp0 | nop | nop;
block_end null, null, dep1 <- handle0, sp0, dep0 | nop | nop;
vbranch dep2 <- spt | nop | nop;
block_start handle1, null, dep3 <- null, spt, dep2 | nop | nop;
add st0 <- st0, 100 | nop | nop;
block_end null, null <- handle1, spf | nop | nop;
terminate | nop | nop;
)");
  EXPECT_THAT(program->ToString(),
              testing::AllOf(testing::HasSubstr("branch.b16 null <- sp0, 1"),
                             testing::HasSubstr("branch.b16 null <- spt, 10"),
                             testing::Not(testing::HasSubstr("vbranch"))));
  EXPECT_EQ(RunFor(program.get(), 0), 5);
}

TEST(LowerBranchTest, NeedsABlockBehindTheBranch) {
  // The membar reads dep0 but has no handle among its inputs, and no outputs at all, so that
  // FindTarget finds no other end.
  EXPECT_DEATH(Lower("vbranch dep0 <- spt | nop; membar <- dep0 | nop;"),
               "No handle in ");
}

}  // namespace
}  // namespace korvane::translation
