/*
 * Tests CheckPass() itself. In the first tests the pass does nothing, and formulas worked out by
 * hand say what the program must write: this tries the movement of sheets, loops inside the
 * program, and buffers with addresses. The last two tests give it a pass that breaks a sum and one
 * that leaves everything as it was, and expect CheckPass() to report a single failure.
 */
#include "korvane/compiler/testing/pass_check.h"

#include "gmock/gmock.h"
#include "gtest/gtest-spi.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/program_editing.h"

namespace korvane {
namespace {

int64_t Gradient(int64_t x, int64_t y, int64_t) { return 10 * y + x; }

// The pass is an empty function and not left unset, because CheckPass() calls it without asking
// and an unset std::function would throw.
PassCase PassCaseFor(const std::string& code) {
  PassCase pass_case;
  pass_case.program = code;
  pass_case.pictures = {
      {"__in", Gradient},
      {"__lut", [](int64_t, int64_t, int64_t z) { return z * z; }}};
  pass_case.pass = [](Program*) {};
  return pass_case;
}

TEST(PassCheckTest, SheetsMakeOnePicture) {
  PassCase pass_case = PassCaseFor(R"(
input.s t0 <- __in, x, 3, 0, 2, y, 1, 0, 1, 0;
and t1 <- t0, 15;
lut t2 <- __lut, t1;
output __out[x][y][0] <- t2;
)");
  pass_case.results["__out"] = [](int64_t x, int64_t y, int64_t) {
    // Position x reads column x * 3 / 2, so the sheet at 16 begins with column 24. For x = 5 and y
    // = 1 the input is 17, its last four bits are 1, and the table gives 1 * 1.
    const int64_t entry = Gradient(x * 3 / 2, y, 0) % 16;
    return entry * entry;
  };
  CheckPass(pass_case);
}

TEST(PassCheckTest, ProgramsMayMoveByThemselves) {
  PassCase pass_case = PassCaseFor(R"(
loop handle0, sy, null, null <- null, 0, 32, 16;
  loop handle1, sx, null, null <- null, 0, 48, 16;
    add t0 <- x, y;
    output __out[x][y][0] <- t0;
  endloop null, sx, null, null <- handle1, sx, 48, 16;
endloop null, sy, null, null <- handle0, sy, 32, 16;
)");
  // CheckPass() starts this program once, at the origin. Positions from 16 on get their values
  // because x and y follow sx and sy.
  pass_case.results["__out"] = [](int64_t x, int64_t y, int64_t) {
    return x + y;
  };
  CheckPass(pass_case);
}

TEST(PassCheckTest, SheetsMoveWhenTheProgramWaits) {
  PassCase pass_case;
  pass_case.program = R"([test]
!visa
.buffer __in IN[0].b16 2/1:1/1 [-1..1][0..0][0..0][0..-1][0..-1] -1 -1 16
.buffer __out OUT[0].b16 1/1:1/1 [0..0][0..0][0..0][0..0][0..0] -1 -1 16
ldsheet interlock0, sheet0, sheet1 <- __in, sx, sy, 0, spt, spf, spf, spf, 0, 0, 20, 20, 0, 0;
stall sheet0, sheet1 <- interlock0, sheet0, sheet1;
mmov s0 <- sheet1;
shift s1 <- s0, 2, 0;
shift s2 <- s1, 0, 1;
mmov spill0 <- s2;
stsheet interlock1 <- __out, sx, sy, 0, spt, spf, spf, spf, 0, 0, 16, 16, 0, 0, spill0;
stall <- interlock1, spill0;
terminate;
)";
  pass_case.pictures["__in"] = [](int64_t x, int64_t y, int64_t) {
    return 100 + 10 * y + x;
  };
  pass_case.pass = [](Program*) {};
  pass_case.results["__out"] = [](int64_t x, int64_t y, int64_t) {
    // The input has two columns for each lane, so a shift by 2 lanes is one by 4 columns, while a
    // shift by 1 lane down is one row. Position (0, 0) gets 100 + 10 + 4 = 114.
    return 100 + 10 * (y + 1) + 2 * (x + 2);
  };
  CheckPass(pass_case);
}

// Each row of lane groups has the entries with its own remainder by 4.
TEST(PassCheckTest, BuffersLieAtTheirAddresses) {
  PassCase pass_case;
  pass_case.program = R"([test]
!visa
.buffer __constants CONST[0].b16 1/1:1/1 [0..0][0..0][0..3][0..-1][0..-1] 100 4 16
.buffer __in IN[0].b16 1/1:1/1 [-1..1][0..0][0..1][0..-1][0..-1] 20 2 16
.buffer __lut LUT[0].b16 [0..255]/4,1 64 8 16
.buffer __out OUT[0].b16 1/1:1/1 [0..0][0..0][0..0][0..0][0..0] 90 1 16
ldu st0 <- 102;
ldp s0 <- 21;
add t0 <- s0, st0;
lddm t1 <- 0, 255, 517;
add t2 <- t0, t1;
stpm 255, 90 <- t2;
terminate;
)";
  pass_case.pictures = {
      {"__constants", [](int64_t, int64_t, int64_t z) { return 1000 * z; }},
      {"__in",
       [](int64_t x, int64_t y, int64_t z) { return 100 * z + 10 * y + x; }},
      {"__lut", [](int64_t, int64_t, int64_t z) { return z; }}};
  pass_case.pass = [](Program*) {};
  pass_case.results["__out"] = [](int64_t x, int64_t y, int64_t) {
    // Address 102 is entry 2 of __constants, or 2000. Address 21 is component 1 of __in, in column
    // x - 1. Index 517 is lane 5 of the word at 64, and with four partitions it stands for entry 5
    // * 4 plus the remainder of the row of groups. Position (0, 2) gets 2000 + 100 + 20 - 1 + 20 +
    // 1 = 2140.
    return 2000 + 100 + 10 * y + x - 1 + (517 - 8 * 64) * 4 + y / 2 % 4;
  };
  CheckPass(pass_case);
}

// The first reader of the sum gets its first addend.
void BreakSum(Program* program) {
  // The add itself stays in the program, but the output now reads t0. The function returns after
  // the first add, so others are left alone.
  for (Instruction* instruction : program->instructions()) {
    if (instruction->Opcode() != OPCODE_add) continue;
    ReplaceAllUses(instruction->Output(0), instruction->Input(0));
    return;
  }
}

TEST(PassCheckTest, FindsTheFirstWrongElement) {
  static PassCase pass_case;
  pass_case = PassCaseFor(R"(
set t0 <- 5;
add t1 <- t0, x;
output __out[x][y][0] <- t1;
)");
  pass_case.pass = BreakSum;
  // At x = 0 both programs write 5, so the first difference is at x = 1, with 5 + 1 = 6 expected.
  // The macro wants exactly one failure, which holds because one element is reported for a buffer.
  EXPECT_NONFATAL_FAILURE(
      CheckPass(pass_case),
      "__out has 5 at (1, 0, 0) in place of 6 at (1, 0, 0)");
}

TEST(PassCheckTest, APassMustDoSomething) {
  static PassCase pass_case;
  pass_case = PassCaseFor("output __out[x][y][0] <- 5;\n");
  pass_case.code = testing::Not(testing::HasSubstr("output"));
  // Nothing has changed, so the pictures agree and the matcher for the code is the one check that
  // fails.
  EXPECT_NONFATAL_FAILURE(CheckPass(pass_case), "\"output\"");
}

}  // namespace
}  // namespace korvane
