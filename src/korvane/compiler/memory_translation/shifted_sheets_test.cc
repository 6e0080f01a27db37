/*
 * Requests offsets from one ShiftedSheets in turn and reads back from the program which shifts
 * were added; each request depends on the registers that earlier ones left.
 */
#include "korvane/compiler/memory_translation/shifted_sheets.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

using testing::ElementsAre;

// The distances of all shifts that a program has, as "x,y".
std::vector<std::string> ShiftsIn(const Program& program) {
  std::vector<std::string> shifts;
  for (const Instruction* i : program.instructions()) {
    if (i->Opcode() != OPCODE_shift) continue;
    shifts.push_back(i->Input(1)->ToString() + "," + i->Input(2)->ToString());
  }
  return shifts;
}

TEST(ShiftedSheetsTest, EachShiftBeginsWithTheNearestRegister) {
  const auto program = ReadCode("copy.s s0 <- x;\nterminate;\n");
  Instruction* const end = program->LastInstruction();
  ShiftedSheets sheets({2, 2}, 0, 0, program->FirstInstruction()->Output(0));

  // With limits of 2, the 2 rows take one step and the 3 columns two, leaving (0, 2), (2, 2) and
  // (3, 2).
  Operand* const far = sheets.ShiftTo(3, 2, end);
  EXPECT_THAT(ShiftsIn(*program), ElementsAre("0,2", "2,0", "1,0"))
      << "Rows first";
  EXPECT_EQ(sheets.ShiftTo(3, 2, end), far);
  EXPECT_EQ(ShiftsIn(*program).size(), 3u);

  // 1 from (3, 2) and from (2, 2): the later register is taken.
  const Operand* const near = sheets.ShiftTo(2, 2, end);
  // (2, 2) is there already from the way to (3, 2), made by a shift of 2 columns.
  EXPECT_EQ(near->producer()->Input(1)->ToString(), "2");
  EXPECT_EQ(ShiftsIn(*program).size(), 3u);
  // From (0, 0) this costs 2, from (2, 2) it would cost 2 * 4 = 8.
  sheets.ShiftTo(2, 0, end);
  EXPECT_EQ(ShiftsIn(*program).back(), "2,0")
      << "A step between rows costs four between columns";
  EXPECT_TRUE(far->producer()->is_signed());
}

}  // namespace
}  // namespace korvane::translation
