/*
 * Compares the two times of each instruction with literal values, for a whole program, for one
 * block and for a long chain. The estimator gives a fixed latency, so the way from a transfer to
 * its stall counts 10 and every other step counts 1. Results are collected in program order.
 */
#include "korvane/compiler/translation/instruction_priority.h"

#include <memory>
#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

using testing::ElementsAre;

class TenCycles final : public LatencyEstimator {
 public:
  int32_t Latency(const Instruction*) override { return 10; }
};

struct Times {
  std::vector<int32_t> asap;
  std::vector<int32_t> alap;
};

// Of all instructions from the first to the last one.
Times Compute(Program* program, const Instruction* block,
              const Instruction* last) {
  TenCycles estimator;
  const InstructionPriority priority(program, block, &estimator);
  Times times;
  // Bounded by the instruction after last, so that last itself is included.
  for (const Instruction* i = block; i != program->NextInstruction(last);
       i = program->NextInstruction(i)) {
    times.asap.push_back(priority.AsapTime(i));
    times.alap.push_back(priority.AlapTime(i));
  }
  return times;
}

TEST(InstructionPriorityTest, StallsWaitForTheirTransfer) {
  const std::unique_ptr<Program> program = ReadCode(R"(
.buffer __in IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16
ldsheet interlock0, s0 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0;
add st0 <- sx, 1;
add st1 <- st0, 1;
stall s1 <- interlock0, s0;
mov st2 <- sy;
)");
  TenCycles estimator;
  const InstructionPriority priority(program.get(), nullptr, &estimator);
  std::vector<int32_t> asap, alap;
  for (const Instruction* instruction : program->instructions()) {
    asap.push_back(priority.AsapTime(instruction));
    alap.push_back(priority.AlapTime(instruction));
  }
  // The stall comes 10 after the load, the second add 1 after the first.
  EXPECT_THAT(asap, ElementsAre(0, 0, 1, 10, 0));
  // The length is 10. Nothing reads the results of the second add and the mov, so they may slip to
  // 10, and the first add to 9.
  EXPECT_THAT(alap, ElementsAre(0, 9, 10, 10, 10));
}

TEST(InstructionPriorityTest, ABlockIsAsLongAsItsLongestPath) {
  const std::unique_ptr<Program> program = ReadCode(R"(
mov st9 <- sx;
loop handle0, st0, null, null, st1 <- null, 0, 4, 1, st9;
  add st2 <- st1, st0;
  add st3 <- st2, 1;
  mov st4 <- st0;
endloop null, st5, null, null, st6 <- handle0, st0, 4, 1, st3;
)");
  // Skips the mov. Its st9 enters the loop from outside and must not push the start to 1.
  const Instruction* const loop =
      program->NextInstruction(program->FirstInstruction());
  const Times times = Compute(program.get(), loop, program->LastInstruction());
  // The longest path is loop, add, add, endloop, at 0, 1, 2 and 3.
  EXPECT_THAT(times.asap, ElementsAre(0, 1, 2, 1, 3));
  // Nothing reads st4, so its mov may slip from 1 to 3.
  EXPECT_THAT(times.alap, ElementsAre(0, 1, 2, 3, 3));
}

// A chain of joins has 2^60 paths.
TEST(InstructionPriorityTest, LooksAtEachInstructionOnce) {
  std::string code = "mov st0 <- sx;\n";
  for (int i = 0; i < 60; ++i) {
    const std::string from = "st" + std::to_string(i);
    // Reading the same value twice doubles the number of paths with each add.
    code +=
        "add st" + std::to_string(i + 1) + " <- " + from + ", " + from + ";\n";
  }
  const std::unique_ptr<Program> program = ReadCode(code);
  TenCycles estimator;
  const InstructionPriority priority(program.get(), nullptr, &estimator);
  // The mov is at 0, and each of the 60 adds comes one later.
  EXPECT_EQ(priority.AsapTime(program->LastInstruction()), 60);
  EXPECT_EQ(priority.AlapTime(program->FirstInstruction()), 0);
}

}  // namespace
}  // namespace korvane::translation
