/*
 * Stores rows 0 to 15 of an accumulator after loading some rows of it, and checks how much of the
 * store is left. Each case sets which rows the load reads and how far the program moves down
 * between blocks.
 */
#include "korvane/compiler/translation/memory_footprint_reduction.h"

#include <cstdint>
#include <memory>
#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

struct FootprintCase {
  const char* name;
  int32_t first_read;
  int32_t read_rows;
  int32_t step;
  // Only skip_y and height are compared. Height is the row behind the last one stored, so
  // LastRows, with 12 and 16, keeps four rows.
  IoRectangle stored;  // Of rows 0 to 15.
};

class FootprintTest : public testing::TestWithParam<FootprintCase> {};

TEST_P(FootprintTest, StoresOnlyRowsThatAreRead) {
  const FootprintCase& c = GetParam();
  const std::unique_ptr<Program> program =
      ReadCode(R"(
.buffer __acc ACCUM[0].b16 1/1:1/1 [0..0][0..0][0..0][0..0][0..0] 0 1 16
loop handle0, sy, null, null <- null, 0, 32, 16;
loop handle1, sx, null, null <- null, 0, 48, 16;
add st0 <- sy, )" +
               std::to_string(c.first_read) +
               R"(;
ldsheet interlock0, sheet0 <- __acc, sx, st0, 0, spt, spf, spf, spf, 0, 0, 16, )" +
               std::to_string(c.read_rows) +
               R"(, 0, 0;
stall sheet1 <- interlock0, sheet0;
stsheet interlock1 <- __acc, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0, sheet1;
stall <- interlock1, sheet1;
endloop null, sx, null, null <- handle1, sx, 48, 16;
endloop null, sy, null, null <- handle0, sy, 32, 16;
)");
  // The last value is the block height, which the pass takes as its step. It is set by hand and
  // need not agree with the 16 rows of the loops.
  program->set_traversal_method(
      {TraversalMethod::FIXED_RASTER_SCAN, 16, c.step});
  MemoryFootprintReduction(program.get()).Translate();
  for (const Instruction* instruction : program->instructions()) {
    if (instruction->Opcode() != OPCODE_stsheet) continue;
    const IoRectangle stored = GetIoRectangle(instruction, 0, 0);
    EXPECT_EQ(stored.skip_y, c.stored.skip_y);
    EXPECT_EQ(stored.height, c.stored.height);
  }
}

// TwoRuns reads rows -2 to 1, and 14 to 17 one block further down. So 0, 1, 14 and 15 are live
// with a gap between them, and nothing is cut. WithoutStep reads the same rows as FirstRows, but a
// step of 0 gives no answer and leaves the store whole.
INSTANTIATE_TEST_SUITE_P(
    Reads, FootprintTest,
    testing::Values(FootprintCase{"FirstRows", 0, 4, 16, {0, 0, 16, 4}},
                    FootprintCase{"LastRows", 12, 4, 16, {0, 12, 16, 16}},
                    FootprintCase{"AllInSteps", 4, 8, 4, {0, 0, 16, 16}},
                    FootprintCase{"TwoRuns", -2, 4, 16, {0, 0, 16, 16}},
                    FootprintCase{"WithoutStep", 0, 4, 0, {0, 0, 16, 16}}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
