/*
 * Checks the estimates for single instructions, and then how transfers delay each other. The code
 * of each case follows the declarations of three buffers, and the estimator is asked about the
 * last instruction only. Expected numbers are the pieces of 4 x 4 elements plus the fixed latency
 * from Processor().
 */
#include "korvane/compiler/translation/latency_estimator.h"

#include <memory>
#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

common::hardware::StencilProcessorDescription Processor() {
  common::hardware::StencilProcessorDescription processor;
  // Differs from the numbers of pieces in the cases, so a sum shows whether it was added.
  processor.line_buffer_latency = 12;
  return processor;
}

struct LatencyCase {
  const char* name;
  const char* code;
  int32_t latency;
};

class LatencyTest : public testing::TestWithParam<LatencyCase> {};

// The buffers differ in what matters for the size: __whole begins at offset 0, __edge at -1, and
// __wide has 4 elements for each position along both axes.
TEST_P(LatencyTest, GrowsWithTheSizeOfTheTransfer) {
  const std::unique_ptr<Program> program = ReadCode(std::string(R"(
.buffer __whole IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16
.buffer __edge IN[1].b16 1/1:1/1 [-1..1][-1..1][0..0][0..-1][0..-1] 0 1 16
.buffer __wide IN[2].b16 4/1:4/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16
)") + GetParam().code);
  StaticLatencyEstimator estimator(Processor());
  EXPECT_EQ(estimator.Latency(program->LastInstruction()), GetParam().latency);
}

// A sheet of 16 x 16 has 4 * 4 pieces. With 20 x 20 elements from -1 on there are 6 * 6, and 36 +
// 12 = 48. In __wide, 20 positions are 80 elements, so 20 * 20 = 400 pieces are cut to 100. The
// stall costs as much as its load, but nothing if a set made its interlock.
INSTANTIATE_TEST_SUITE_P(
    Transfer, LatencyTest,
    testing::Values(
        LatencyCase{"Sheet",
                    "ldsheet interlock0, s0 <- __whole, sx, sy, 0, spt, spf, "
                    "spf, spf, 0, 0, 16, 16, 0, 0;",
                    16 + 12},
        LatencyCase{"BeginsInsideAPiece",
                    "ldsheet interlock0, s0 <- __edge, sx, sy, 0, spt, spf, "
                    "spf, spf, 0, 0, 20, 20, 0, 0;",
                    48},
        LatencyCase{"Capped",
                    "ldsheet interlock0, s0 <- __wide, sx, sy, 0, spt, spf, "
                    "spf, spf, 0, 0, 20, 20, 0, 0;",
                    100 + 12},
        LatencyCase{"Stall",
                    "ldsheet interlock0, s0 <- __edge, sx, sy, 0, spt, spf, "
                    "spf, spf, 0, 0, 20, 20, 0, 0; stall s1 <- interlock0, s0;",
                    48},
        LatencyCase{"StallForNoTransfer",
                    "set interlock0 <- 0; stall null <- interlock0;", 0},
        LatencyCase{"Pointers",
                    "consume interlock0 <- __whole, sx, sy, 0, spt, spf, spf, "
                    "spf;",
                    12}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(StatefulLatencyEstimatorTest, TransfersQueueForTheirChannel) {
  const std::unique_ptr<Program> program = ReadCode(R"(
.buffer __in IN[0].b16 1/1:1/1 [0..0][0..0][0..0][0..-1][0..-1] 0 1 16
ldsheet interlock0, s0 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0;
)");
  int32_t cycle = 10;
  // The clock holds a reference, so the estimator sees each later change of the cycle.
  StatefulLatencyEstimator estimator(Processor(), [&cycle] { return cycle; });
  const Instruction* const load = program->FirstInstruction();
  EXPECT_EQ(estimator.Latency(load), 28);
  // The cycle is still 10, so this one waits for the 28 cycles of the first and then takes its own
  // 28.
  EXPECT_EQ(estimator.Latency(load), 56);
  // Long after the channel became free, so nothing is left of the wait.
  cycle = 1000;
  EXPECT_EQ(estimator.Latency(load), 28);
}

}  // namespace
}  // namespace korvane::translation
