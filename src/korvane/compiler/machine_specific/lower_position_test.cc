/*
 * Tests LowerPosition in two ways: on a picture whose code uses both image and lane positions, and
 * on a program with a loop, where the emitted rdstat instructions are counted.
 */
#include "korvane/compiler/machine_specific/lower_position.h"

#include <algorithm>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/picture_case.h"

namespace korvane::translation {
namespace {

void Lower(Program* program) { LowerPosition(program).Translate(); }

int Count(const Program& program, Opcode opcode) {
  return static_cast<int>(std::count_if(
      program.instructions().begin(), program.instructions().end(),
      [opcode](const Instruction* i) { return i->Opcode() == opcode; }));
}

TEST(LowerPositionTest, FindsTheLaneInTheImage) {
  PassCase positions = PictureCase(R"(
mad t0 <- x, 100, y;
mad t1 <- lx, 5, ly;
add t9 <- t0, t1)");
  positions.pass = Lower;
  positions.code = testing::ContainsRegex("add.s t[0-9]+ <- sx, t");
  // The grid of an output names positions itself.
  positions.pass = [](Program* program) {
    // The output is taken out while the pass runs, so that its own positions are not replaced, and
    // then goes back to its old place before the last instruction.
    Instruction* const output =
        program->PreviousInstruction(program->LastInstruction());
    Program* const owner = output->program();
    owner->RemoveInstruction(output);
    Lower(program);
    owner->InsertInstruction(owner->LastInstruction(), output);
  };
  CheckPass(positions);
}

TEST(LowerPositionTest, ComputesEachPositionOncePerBlock) {
  const auto program = ReadCode(R"(
add t0 <- x, 1;
add t1 <- x, y;
loop handle0, st0, null, null <- null, 0, 4, 1;
  add t2 <- x, x;
endloop null, st0, null, null <- handle0, st0, 4, 1;
)");
  Lower(program.get());
  // The code before the loop needs x and y, and the loop body needs x again: 2 + 1 = 3, although x
  // is read four times.
  EXPECT_EQ(Count(*program, OPCODE_rdstat), 3);
  EXPECT_DEATH(Lower(ReadCode("mov t0 <- id;").get()), "id in mov");
}

}  // namespace
}  // namespace korvane::translation
