/*
 * Tests LaneProcessor with small programs: the registers and output they leave, the steps they
 * take, the trace they write and the messages for their faults. The fixture has 4 by 4 lanes,
 * while the trace and fault tests make their own processor with 2 by 2.
 */
#include "korvane/simulator/lane_processor.h"

#include <memory>
#include <sstream>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Every output pixel is the sum of two neighbors in an input row that is twice as wide, limited to
// 40. The slt and sel pair makes the limit: p0 is set where the sum is below 40, and elsewhere sel
// takes 40.
constexpr char kLanesProgram[] = R"([lanes]
!visa
.buffer __in IN[0].b16 2/1:1/1 [0..1][0..0][0..0][0..-1][0..-1] 0 1 16
.buffer __out OUT[0].b16 1/1:1/1 [0..0][0..0][0..0][0..0][0..0] 0 1 16
input t0 <- __in[x*2][y][0];
input t1 <- __in[x*2+1][y][0];
add.s t2 <- t0, t1;
slt.s p0 <- t2, 40;
sel t2 <- p0, t2, 40;
output __out[x][y][0] <- t2;
terminate;
)";

// The parser's result is dereferenced without a check, so the text has to be valid.
std::unique_ptr<Program> ReadFinalized(const char* text) {
  std::unique_ptr<Program> program = *ParseProgramFromString(text);
  for (Instruction* instruction : program->instructions()) {
    instruction->FinalizeOperands();
  }
  return program;
}

class LaneProcessorTest : public testing::Test {
 protected:
  int64_t ScalarTemp(int32_t index) {
    return processor_.GetMemory(OPERAND_REGISTER_ScalarTemp)
        ->Read(index, 0, 0, "test");
  }
  // Gives the values in the order of Contents(), so the expectations below also depend on that
  // order within a row.
  std::vector<int64_t> Row(int32_t y) {
    std::vector<int64_t> row;
    for (const auto& [place, value] :
         processor_.GetDataMemory(DATA_MEMORY_OUTPUT)->Contents()) {
      if (place.y == y) row.push_back(value);
    }
    return row;
  }

  LaneProcessor processor_{LaneProcessor::ConfigForLanes(4, 4)};
};

TEST_F(LaneProcessorTest, LoopsCarryValuesFromRoundToRound) {
  const auto program = ReadFinalized(kSumProgram);
  ASSERT_EQ(processor_.Run(program.get()), util::OkStatus());
  EXPECT_EQ(ScalarTemp(0), 4);
  EXPECT_EQ(ScalarTemp(1), 6);
  EXPECT_EQ(processor_.steps(), 16);
}

TEST_F(LaneProcessorTest, OneMoreInstructionRunsBehindABranch) {
  const auto program = ReadFinalized(kJumpProgram);
  ASSERT_EQ(processor_.Run(program.get()), util::OkStatus());
  EXPECT_THAT(
      (std::vector{ScalarTemp(0), ScalarTemp(1), ScalarTemp(2), ScalarTemp(3)}),
      ElementsAre(11, 5, 8, 120));
  EXPECT_EQ(processor_.steps(), 6);
}

TEST_F(LaneProcessorTest, AllLanesComputeTheirPixels) {
  const auto program = ReadFinalized(kLanesProgram);
  EXPECT_THAT(program->ToString(),
              HasSubstr("input.b16 t1 <- __in, x, 2, 1, 1, y, 1, 0, 1, 0;"));
  processor_.SetPosition(8, 4);
  // The source sees places relative to the position (8, 4), so the lane at (0, 0) reads x = 0 and
  // x = 1 and not 16 and 17. Lane x of row y gets (10y + 2x) + (10y + 2x + 1): 0 + 1 = 1 for the
  // first, 6 + 7 = 13 for the last in row 0, and 10 + 11 = 21 for the first in row 1. Row 2 would
  // begin with 20 + 21 = 41, so the limit of 40 applies to all of it and to row 3.
  processor_.GetDataMemory(DATA_MEMORY_INPUT)
      ->set_source([](const SparseMemory::Place& place) {
        return 10 * place.y + place.x;
      });
  ASSERT_EQ(processor_.Run(program.get()), util::OkStatus());
  EXPECT_THAT(Row(0), ElementsAre(1, 5, 9, 13));
  EXPECT_THAT(Row(1), ElementsAre(21, 25, 29, 33));
  EXPECT_THAT(Row(2), ElementsAre(40, 40, 40, 40));
  EXPECT_THAT(Row(3), ElementsAre(40, 40, 40, 40));
  // Two inputs, add, slt, sel, output and terminate, which counts too.
  EXPECT_EQ(processor_.steps(), 7);
}

TEST(LaneProcessorTraceTest, TellsWhatInstructionsLeaveInRegisters) {
  LaneProcessor processor(LaneProcessor::ConfigForLanes(2, 2));
  std::ostringstream trace;
  processor.set_trace(&trace);
  const auto program = ReadCode(
      "set st0 <- 10; add t0 <- x, st0; slt p0 <- t0, 11; "
      "terminate;");
  ASSERT_EQ(processor.Run(program.get()), util::OkStatus());
  // In a row, x is 0 and 1, so t0 is 10 and 11, or 000a and 000b, and p0 is 1 only where t0 is
  // below 11. Both rows are the same, as y is not used. Terminate leaves nothing but its pc.
  EXPECT_EQ(trace.str(),
            "LAUNCH stp_id:1\n"
            "REGISTER stage:1 pc:0 reg:pc bits:16 0000\n"
            "REGISTER stage:1 pc:0 reg:st0 bits:16 000a\n"
            "REGISTER stage:1 pc:1 reg:pc bits:16 0001\n"
            "REGISTER stage:1 pc:1 reg:t0 bits:16\n000a 000b\n000a 000b\n"
            "REGISTER stage:1 pc:2 reg:pc bits:16 0002\n"
            "REGISTER stage:1 pc:2 reg:p0 bits:1\n1 0\n1 0\n"
            "REGISTER stage:1 pc:3 reg:pc bits:16 0003\n");
}

struct FaultCase {
  const char* name;
  const char* code;
  const char* message;
};

class LaneProcessorFaultTest : public testing::TestWithParam<FaultCase> {};

TEST_P(LaneProcessorFaultTest, IsReported) {
  LaneProcessor processor(LaneProcessor::ConfigForLanes(2, 2));
  const auto program = ReadCode(GetParam().code);
  // The limit of 100 steps is what ends the endless loop; the other programs halt long before it.
  EXPECT_THAT(processor.Run(program.get(), 100).ToString(),
              HasSubstr(GetParam().message));
}

// Run appends the last " at " and the program counter. The unwritten register is read behind a
// nop, so its message ends with 1, whereas the 1 after "reads" is the index of t1. The part from "
// in " in the message about the division comes from Refuse.
INSTANTIATE_TEST_SUITE_P(
    Fault, LaneProcessorFaultTest,
    testing::Values(
        FaultCase{"UnwrittenRegister", "nop; add t0 <- t1, 1; terminate;",
                  "reads 1 at (0, 0), where nothing was written at 1"},
        FaultCase{"DivisionByZero", "div st0 <- 7, 0; terminate;",
                  "Division by 0 in div.b16 st0 <- 7, 0 at 0"},
        FaultCase{"PastATable",
                  ".buffer __lut LUT[0].b16 [0..3]/4,1 -1 -1 16\n"
                  "lut t0 <- __lut, 4; terminate;",
                  "The table has no such entry"},
        FaultCase{"EndlessLoop", "branch <- spt, 0; nop; terminate;",
                  "Still runs after 100 steps"},
        FaultCase{"Assertion", "assert <- 0; terminate;",
                  "An assertion fails at 0"}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane
