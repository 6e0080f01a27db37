/*
 * Runs SheetPreload on a loop of three rounds that loads one component of an image per round, and
 * checks whether the load has left the loop. The cases vary the buffer, the row, the reader of the
 * sheet and the register limit. CheckPass gets the pictures, the steps that prepare the loop and
 * the pass.
 */
#include "korvane/compiler/translation/sheet_preload.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/testing/pass_check.h"
#include "korvane/compiler/translation/block_gate_insertion.h"
#include "korvane/compiler/translation/util/bounds_inference.h"
#include "korvane/compiler/translation/util/visa_preprocessor.h"

namespace korvane::translation {
namespace {

struct PreloadCase {
  const char* name;
  const char* buffer;
  const char* y;     // Of the load in round st1.
  const char* read;  // What reads the sheet sheet2 into t1.
  int max_registers;
  bool preloads;
};

class SheetPreloadTest : public testing::TestWithParam<PreloadCase> {};

TEST_P(SheetPreloadTest, LoopsChooseAmongSheets) {
  const PreloadCase& c = GetParam();
  PassCase pass_case;
  // Doubling t0 before each addition makes the order of the sheets visible. For x = y = 0 the
  // components 1, 2 and 3 hold 1000, 2000 and 3000, so t0 becomes 1000, 4000 and 11000. In reverse
  // order it would end at 17000.
  pass_case.program = std::string(R"(
mov t0 <- 0;
loop st1 <- 0, 3, 1;
add.s st2 <- st1, 1;
add.s st3 <- sy, st1;
ldsheet interlock5, sheet1 <- )") +
                      c.buffer + ", sx, " + c.y +
                      R"(, st2, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0;
stall sheet2 <- interlock5, sheet1;
)" + c.read + R"(
shl t0 <- t0, 1;
add t0 <- t0, t1;
endloop;
output __out[x][y][0] <- t0;
)";
  pass_case.pictures["__acc"] = pass_case.pictures["__in"] =
      [](int64_t x, int64_t y, int64_t z) { return 10 * y + x + 1000 * z; };
  // The pass asks for the bounds of the counter, so InferBounds has to run before it, on the loop
  // as the other two steps leave it.
  pass_case.prepare = [](Program* program) {
    ProcessLoops(program);
    BlockGateInsertion(program).Translate();
    InferBounds(program);
  };
  pass_case.pass = [&c](Program* program) {
    SheetPreload(program, c.max_registers).Translate();
    // Loads ahead of the loop have no block head and are not counted.
    int loads_in_loop = 0;
    for (const Instruction* instruction : program->instructions()) {
      loads_in_loop += instruction->Opcode() == OPCODE_ldsheet &&
                               instruction->block_head() != nullptr
                           ? 1
                           : 0;
    }
    EXPECT_EQ(loads_in_loop, c.preloads ? 0 : 1);
  };
  CheckPass(pass_case);
}

// "TooMany" equals "Components" but for the limit: indices 1 to 3 need 2 registers besides the
// first. In "LoopWritesTheNextOne" a round writes component st1 + 2, which is what the next round
// loads as (st1 + 1) + 1.
INSTANTIATE_TEST_SUITE_P(
    Loads, SheetPreloadTest,
    testing::Values(
        PreloadCase{"Components", "__in", "sy", "mmov t1 <- sheet2;", 2, true},
        PreloadCase{"TooMany", "__in", "sy", "mmov t1 <- sheet2;", 1, false},
        PreloadCase{"OtherRowsEachRound", "__in", "st3", "mmov t1 <- sheet2;",
                    2, false},
        PreloadCase{"SheetIsNeeded", "__in", "sy", "add t1 <- sheet2, 0;", 2,
                    false},
        PreloadCase{"LoopWritesTheNextOne", "__acc", "sy",
                    "mmov t1 <- sheet2; add t2 <- t1, 1; add st4 <- st1, 2; "
                    "output __acc, x, 1, 0, 1, y, 1, 0, 1, st4 <- t2;",
                    2, false}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::translation
