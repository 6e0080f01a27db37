/*
 * Checks the pass on a program that loads a sheet, computes with it and stores it for each place
 * of a row. The first test expects one load and one store outside the loop over the row, for rows
 * of different lengths. The second lets a round read what the round before has stored and expects
 * the store to stay inside.
 */
#include "korvane/compiler/translation/software_pipelining.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/testing/pass_check.h"
#include "korvane/compiler/translation/block_gate_insertion.h"
#include "korvane/compiler/translation/util/loop_util.h"

namespace korvane::translation {
namespace {

// Loads a sheet, computes with it, and stores it, for each place of a row that
// ends here.
std::string MakeProgram(const std::string& end) {
  // So that a store comes late.
  std::string long_computation;
  // These 60 dependent steps put the load into the first half of a round and the store into the
  // second, with enough steps ahead of it to be sunk.
  for (int i = 0; i < 60; ++i) long_computation += "add t0 <- t0, 1;\n";
  return R"(
output __all[x][y][0] <- 1;
mov.s sy <- 0;
loop.s handle0, sy, null, null <- null, sy, 32, 16;
mov.s sx <- 0;
loop.s handle1, sx, null, null <- null, sx, )" +
         end + R"(, 16;
ldsheet interlock5, sheet1 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0;
stall sheet2 <- interlock5, sheet1;
add t0 <- sheet2, 1;
)" + long_computation +
         R"(
copy sheet3 <- t0;
stsheet interlock6 <- __out, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0, sheet3;
stall <- interlock6, sheet3;
endloop.s null, sx, null, null <- handle1, sx, )" +
         end + R"(, 16;
endloop.s null, sy, null, null <- handle0, sy, 32, 16;
)";
}

// The limit decides the number of rounds, as the loop steps by 16: 48 gives rounds at 0, 16 and
// 32.
TEST(SoftwarePipeliningTest, SheetsTravelWhileOthersCompute) {
  // Without rounds, with one, two and three.
  for (const char* end : {"0", "16", "32", "48"}) {
    SCOPED_TRACE(end);
    PassCase pass_case;
    pass_case.program = MakeProgram(end);
    // At the same place of a sheet, the next round has a value greater by 16, so a mix-up of
    // rounds changes the result.
    pass_case.pictures["__in"] = [](int64_t x, int64_t y, int64_t) {
      return 10 * y + x;
    };
    pass_case.prepare = [](Program* program) {
      BlockGateInsertion(program).Translate();
    };
    pass_case.pass = [](Program* program) {
      common::hardware::StencilProcessorDescription processor;
      SoftwarePipelining(program, processor).Translate();
      const Instruction* const row = FindTraversalLoop(*program, 0);
      int loads = 0, stores = 0;  // Before and behind the loop over a row.
      for (const Instruction* i : program->instructions()) {
        // Keeps what lies in the block around the loop, beside it. The load there is for the first
        // round and the store for the last; the transfers that remain inside have the loop as
        // their head.
        if (i->block_head() != row->block_head()) continue;
        loads += i->Opcode() == OPCODE_ldsheet ? 1 : 0;
        stores += i->Opcode() == OPCODE_stsheet ? 1 : 0;
      }
      EXPECT_EQ(loads, 1);
      EXPECT_EQ(stores, 1);
    };
    CheckPass(pass_case);
  }
}

// A round that reads what the last one has stored cannot be ahead of it.
TEST(SoftwarePipeliningTest, StoresThatTheNextRoundReadsStayInTheirs) {
  // The added load reads __out at sx - 16, which is where the round before has stored its sheet. A
  // store sunk into the next round could come too late for it.
  std::string code = MakeProgram("48");
  const std::string load = "add t0 <- sheet2, 1;";
  // The text occurs once, since the long computation adds to t0 and not to sheet2.
  code.replace(code.find(load), load.size(), R"(sub st0 <- sx, 16;
ldsheet interlock7, sheet4 <- __out, st0, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0;
stall sheet5 <- interlock7, sheet4;
add t0 <- sheet2, sheet5;)");
  PassCase pass_case;
  pass_case.program = code;
  // The first round reads __out at sx = -16, where no round has stored anything, so that buffer
  // needs a picture of its own as well.
  pass_case.pictures["__in"] = pass_case.pictures["__out"] =
      [](int64_t x, int64_t y, int64_t) { return 10 * y + x + 200; };
  pass_case.prepare = [](Program* program) {
    BlockGateInsertion(program).Translate();
  };
  pass_case.pass = [](Program* program) {
    SoftwarePipelining(program, {}).Translate();
    const Instruction* const row = FindTraversalLoop(*program, 0);
    for (const Instruction* i : program->instructions()) {
      if (i->Opcode() != OPCODE_stsheet) continue;
      // A sunk store would leave one behind the loop, with another head.
      EXPECT_EQ(i->block_head(), row);
    }
  };
  CheckPass(pass_case);
}

}  // namespace
}  // namespace korvane::translation
