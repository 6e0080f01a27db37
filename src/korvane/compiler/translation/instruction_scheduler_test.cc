/*
 * Runs the scheduler in both directions on nested blocks, on an empty program and on one that
 * waits for itself, then checks where ScheduleInstructions() puts a load. The block tests use a
 * policy that keeps the order and one that disturbs it, so they cover both the framework's rules
 * and the stable choice. The transfer tests compare only the mnemonics of the resulting order.
 */
#include "korvane/compiler/translation/instruction_scheduler.h"

#include <iterator>
#include <memory>
#include <string>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using Direction = InstructionScheduler::Direction;

// Instructions with the same mnemonic cannot be told apart in the result, so only their places
// count.
std::vector<std::string> Mnemonics(const Program& program) {
  std::vector<std::string> mnemonics;
  for (const Instruction* instruction : program.instructions()) {
    mnemonics.push_back(instruction->Mnemonic());
  }
  return mnemonics;
}

// Has a block inside a block, an empty loop, and st4, which leaves the inner block through its
// end.
constexpr char kNestedBlocks[] = R"(
mov st9 <- sx;
loop handle0, st0, null, null, st1 <- null, 0, 4, 1, st9;
  add st2 <- st1, st0;
  if handle1, null, st3 <- null, p0, st2;
    sub st4 <- st3, 1;
  endif null, null, st5 <- handle1, null, st4;
  mul st6 <- st5, st5;
endloop null, st7, null, null, st8 <- handle0, st0, 4, 1, st6;
loop handle2, st10, null, null <- null, 0, 4, 1;
endloop null, st11, null, null <- handle2, st10, 4, 1;
or st12 <- st8, st7;
)";

class DirectionTest : public testing::TestWithParam<Direction> {};

TEST_P(DirectionTest, TheStablePolicyKeepsAValidOrder) {
  const std::unique_ptr<Program> program = ReadCode(kNestedBlocks);
  const std::string before = program->ToString();
  InstructionScheduler({}, {}, program.get(), GetParam(),
                       std::make_unique<StableScheduler>())
      .Schedule();
  // The text is already in a valid order, so the stable policy must give back exactly the same.
  EXPECT_EQ(program->ToString(), before);
}

// Takes what has become ready last, wherever it stands in the program.
class Impatient final : public BlockScheduler {
 public:
  std::unique_ptr<BlockScheduler> Clone() const override {
    return std::make_unique<Impatient>();
  }
  Instruction* Select() override {
    return ready().empty() ? parent()->FailUnscheduled()
                           : *std::prev(ready().end());
  }
};

TEST_P(DirectionTest, BlocksStayInOnePiece) {
  const std::unique_ptr<Program> program = ReadCode(kNestedBlocks);
  InstructionScheduler({}, {}, program.get(), GetParam(),
                       std::make_unique<Impatient>())
      .Schedule();
  // The code has 11 instructions; none may be lost or issued twice.
  EXPECT_EQ(program->instructions().size(), 11u);
  // Follows the innermost open block. An end still belongs to its own start, so it is compared
  // before the block is left.
  const Instruction* block = nullptr;
  for (const Instruction* instruction : program->instructions()) {
    EXPECT_EQ(instruction->block_head(), block) << program->ToString();
    if (instruction->IsBlockStart()) block = instruction;
    if (instruction->IsBlockEnd()) block = block->block_head();
    for (const Operand* input : instruction->Inputs()) {
      // Inputs such as sx have no producer and set no order.
      if (input->producer() == nullptr) continue;
      EXPECT_LT(input->producer()->sequence_number(),
                instruction->sequence_number())
          << program->ToString();
    }
  }
}

TEST_P(DirectionTest, AnEmptyProgramStaysEmpty) {
  Program program;
  InstructionScheduler({}, {}, &program, GetParam(),
                       std::make_unique<StableScheduler>())
      .Schedule();
  EXPECT_TRUE(program.instructions().empty());
}

TEST_P(DirectionTest, TellsWhatWaitsForItself) {
  const std::unique_ptr<Program> program = ReadCode(R"(
add st1 <- st0, 1;
sub st2 <- st1, 1;
)");
  // Makes the add read the result of the sub, which reads that of the add, so neither can be
  // issued first in either direction.
  SetInput(program->FirstInstruction(), 0,
           program->LastInstruction()->Output(0));
  EXPECT_DEATH(InstructionScheduler({}, {}, program.get(), GetParam(),
                                    std::make_unique<StableScheduler>())
                   .Schedule(),
               "Not all instructions were scheduled in .*\n.*not ready(.*\n)*"
               "Loop: ");
}

// Runs each test of the fixture once per direction and names it after that.
INSTANTIATE_TEST_SUITE_P(Both, DirectionTest,
                         testing::Values(Direction::kForward,
                                         Direction::kBackward),
                         [](const auto& info) {
                           return std::string(info.param == Direction::kForward
                                                  ? "Forward"
                                                  : "Backward");
                         });

// The load and its stall stand side by side, and the adds around them depend on nothing in the
// code, so they are free to fill the gap.
constexpr char kTransferCode[] = R"(
.buffer __in IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16
add st0 <- sx, 1;
add st1 <- sx, 2;
add st2 <- sx, 3;
ldsheet interlock0, s0 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 1, 1, 0, 0;
stall s1 <- interlock0, s0;
add st3 <- sx, 4;
mmov t0 <- s1;
)";

TEST(ScheduleInstructionsTest, TransfersBeginEarly) {
  common::hardware::StencilProcessorDescription processor;
  processor.line_buffer_latency = 0;
  TranslatorOptions options;
  options.estimated_ipc = 2;  // One piece takes two instructions.
  options.hide_memory_latency = 1;
  const std::unique_ptr<Program> program = ReadCode(kTransferCode);
  ScheduleInstructions(processor, options, program.get());
  // Built from the end: mmov, add and stall come first, then the load has to wait for two steps.
  // Two adds fill them, the load follows, and the remaining add ends up in front of it.
  EXPECT_THAT(Mnemonics(*program), ElementsAre("add", "ldsheet", "add", "add",
                                               "stall", "add", "mmov"));
}

TEST(ScheduleInstructionsTest, WhereNothingElseIsLeftTransfersDontWait) {
  TranslatorOptions options;
  // This value also turns on the waiting for channels.
  options.hide_memory_latency = 3;
  const std::unique_ptr<Program> program = ReadCode(kTransferCode);
  ScheduleInstructions({}, options, program.get());
  // Going backward, all three leading adds are issued while the load waits. Once they are gone
  // nothing else is ready, so UpdateReady() takes the load even before its cycle, and it becomes
  // the first instruction.
  EXPECT_THAT(Mnemonics(*program), ElementsAre("ldsheet", "add", "add", "add",
                                               "stall", "add", "mmov"));
}

}  // namespace
}  // namespace korvane::translation
