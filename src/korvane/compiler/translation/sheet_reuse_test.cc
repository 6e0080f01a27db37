/*
 * Runs SheetReuse on programs with two nested loops and counts the loads that stay in the inner
 * one. CheckPass gets each program with its picture, a preparation and the pass.
 */
#include "korvane/compiler/translation/sheet_reuse.h"

#include <cstdint>
#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/block_util.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/pass_check.h"
#include "korvane/compiler/translation/block_gate_insertion.h"

namespace korvane::translation {
namespace {

// Rows go from 0 to 32 and columns from 0 to 48, both in steps of 16. A case's code goes into the
// inner loop, which kEnd closes first.
constexpr char kBuffers[] = R"(
mov st8 <- 0;
loop handle0, sy, null, null <- null, st8, 32, 16;
mov st9 <- 0;
loop handle1, sx, null, null <- null, st9, 48, 16;
)";
constexpr char kEnd[] = R"(
endloop null, sx, null, null <- handle1, sx, 48, 16;
endloop null, sy, null, null <- handle0, sy, 32, 16;
)";

// Loads 16 x 16 elements into a sheet register.
std::string Load(int sheet, const std::string& x,
                 const std::string& component = "0") {
  // The number keeps the registers and interlocks of a case's loads apart.
  const std::string s = "sheet" + std::to_string(sheet);
  const std::string interlock = "interlock" + std::to_string(sheet);
  return "ldsheet " + interlock + ", " + s + " <- __in, " + x + ", sy, " +
         component + ", spt, spf, spf, spf, 0, 0, 16, 16, 0, 0;\nstall " + s +
         " <- " + interlock + ", " + s + ";\n";
}

struct ReuseCase {
  const char* name;
  std::string code;
  int loads;  // That are left in the loop.
};

TEST(SheetReuseTest, TheNextRoundKeepsWhatItWouldLoadAgain) {
  const std::string sum =
      "add t0 <- sheet1, sheet2;\noutput __out[x][y][0] <- t0;\n";
  // The step of 16 decides: sx+16 becomes sx a round later, but sx+8 would become sx-8, which no
  // load reads. A component computed in the loop isn't there yet for a load before it. With three
  // sheets, those at sx and sx+16 are both kept and only sx+32 is loaded.
  const ReuseCase kCases[] = {
      {"next sheet",
       "add.s st1 <- sx, 16;\n" + Load(1, "sx") + Load(2, "st1") + sum, 1},
      {"half a sheet away",
       "add.s st1 <- sx, 8;\n" + Load(1, "sx") + Load(2, "st1") + sum, 2},
      {"component that each round computes",
       "min st2 <- st8, 0;\nadd.s st1 <- sx, 16;\n" + Load(1, "sx", "st2") +
           Load(2, "st1", "st2") + sum,
       2},
      {"three in a row",
       "add.s st1 <- sx, 16;\nadd.s st2 <- sx, 32;\n" + Load(1, "sx") +
           Load(2, "st1") + Load(3, "st2") + "add t1 <- sheet3, sheet2;\n" +
           sum + "output __out[x][y][0] <- t1;\n",
       1}};
  for (const ReuseCase& c : kCases) {
    SCOPED_TRACE(c.name);
    PassCase pass_case;
    pass_case.program = kBuffers + c.code + kEnd;
    // Up to column 99, each element of a row and its neighbours has its own value, such as 205 for
    // column 5 of row 2.
    pass_case.pictures["__in"] = [](int64_t x, int64_t y, int64_t) {
      return 100 * y + x;
    };
    pass_case.prepare = [](Program* program) {
      BlockGateInsertion(program).Translate();
    };
    pass_case.pass = [&c](Program* program) {
      SheetReuse(program, {}, {}).Translate();
      int loads = 0;
      for (const Instruction* instruction : program->instructions()) {
        // The first round's load lands in the outer loop, whose own block_head is null, so it
        // isn't counted.
        const Instruction* const block = instruction->block_head();
        loads += instruction->Opcode() == OPCODE_ldsheet &&
                         block->block_head() != nullptr
                     ? 1
                     : 0;
      }
      EXPECT_EQ(loads, c.loads);
    };
    CheckPass(pass_case);
  }
}

}  // namespace
}  // namespace korvane::translation
