/*
 * Runs short programs through an Emitter and the functions around it, then compares the resulting
 * code as text or counts outputs. Where new registers get numbers of their own, the tests match
 * patterns instead of the whole text.
 */
#include "korvane/compiler/translation/util/emitter.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

TEST(EmitterTest, ComputesInFrontOfAnInstruction) {
  const auto program = ReadCode("mul t1 <- t0, 6; mov t2 <- t1;");
  Instruction* const mul = program->FirstInstruction();
  const Emitter emit(mul, InstructionModifiers::Signed16());
  // Multiplies by 6 without a mul: t0 shifted by 1 is 2 * t0, and the mad makes 2 * t0 * 2 + 2 *
  // t0 of it. For t0 = 5 that is 10, then 30. The fixed register t7 lets the test know the whole
  // text.
  Operand* const twice =
      emit.EmitInto(CreateTempOperand(7), OPCODE_shl, {mul->Input(0), 1})
          ->Output(0);
  ReplaceByResult(mul, emit(OPCODE_mad, {twice, 2, twice}));
  EXPECT_EQ(CodeOf(*program),
            "shl.s t7 <- t0, 1;\nmad.s t1 <- t7, 2, t7;\nmov t2 <- t1;\n");
}

TEST(EmitterTest, ResultsOfOneInstructionAreForLanesOrForAll) {
  const auto program = ReadCode("divw t1, t2 <- t0, 9, st0, 0; mov t3 <- t2;");
  Instruction* const division = program->FirstInstruction();
  const Emitter emit(division, {});
  // Reads nothing but constants, so both of its results are scalar registers, while the old output
  // t2 is one for lanes.
  const Instruction* const high = emit.Emit(OPCODE_divit, {0, 9, 0, 9});
  const Instruction* const low =
      emit.Emit(OPCODE_divit, {division->Input(0), 9, high->Output(1), 9});
  // The first result becomes t1, as the second divit reads t0 and writes for lanes anyway. The
  // other one reaches t2 through a mov behind its producer.
  ReplaceByResults(division, {low->Output(0), high->Output(0)});
  EXPECT_THAT(CodeOf(*program),
              testing::ContainsRegex("divit (st[0-9]+), st[0-9]+ <- 0, 9, 0, "
                                     "9;\nmov t2 <- st[0-9]+;\ndivit t1,"));
}

TEST(EmitterTest, TakesThePlaceOfAnInstruction) {
  const auto program = ReadCode("add.s t1 <- t0, 3, dep0; mov t2 <- t1, dep0;");
  Instruction* const add = program->FirstInstruction();
  const std::vector<Operand*> inputs = {add->Input(0), add->Input(0)};
  // Besides t1 and the dependency, the max inherits the signed modifier of the add.
  const Instruction* const max = ReplaceBy(add, OPCODE_max, inputs);
  EXPECT_EQ(max, program->FirstInstruction());
  EXPECT_EQ(CodeOf(*program),
            "max.s t1 <- t0, t0, dep0;\nmov t2 <- t1, dep0;\n");
}

TEST(EmitterTest, GivesEveryHalfOfAComparisonAResult) {
  const auto program = ReadCode("terminate;");
  const Emitter emit(program->FirstInstruction(), {});
  // The second output is the null predicate. A plain slt has one result, and the null among its
  // inputs is left out.
  EXPECT_EQ(emit.Emit(OPCODE_sltw, {1, 2, 3, 4})->Outputs().size(), 2u);
  EXPECT_EQ(emit.Emit(OPCODE_slt, {1, 2, nullptr})->Outputs().size(), 1u);
}

TEST(EmitterTest, CopiesInputsToRegistersOfTheirKind) {
  const auto program = ReadCode(
      "add t0 <- t1, -5; sel.fp.b32 t2 <- p0, 2.5f, t1; add st0 <- st1, 5;");
  Instruction* const first = program->FirstInstruction();
  CopyInputToRegister(program->NextInstruction(first), 1);
  CopyInputToRegister(first, 1);
  CopyInputToRegister(program->LastInstruction(), 1);
  // The -5 makes the first copy signed. The copy of 2.5f shows the bits of the float, 0x40200000,
  // as a number. The scalar add gets a scalar register, and a mov without sign, since 5 isn't
  // negative.
  EXPECT_THAT(CodeOf(*program),
              testing::ContainsRegex("mov.s t[0-9]+ <- -5;\n.*\n"
                                     "mov.s.b32 t[0-9]+ <- 1075838976;\n.*\n"
                                     "mov st[0-9]+ <- 5;\n"));
}

}  // namespace
}  // namespace korvane::translation
