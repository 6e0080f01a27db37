#include "korvane/compiler/translation/util/value_util.h"

#include <memory>
#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane::translation {
namespace {

// The value that the first instruction writes.
Operand* FirstValue(const Program& program) {
  return program.FirstInstruction()->Output(0);
}

struct AddressCase {
  const char* name;
  int64_t largest_base;
  int64_t scale;
  int64_t offset;
  const char* address;
};

TEST(CreateAddressCalculationTest, TakesOneInstructionOfTheRightWidth) {
  const AddressCase kCases[] = {
      {"fits", 100, 2, 0, "mul.s.b16"},
      {"needs 32 bits", 1000, 64, 0, "mul.s.b32"},
      {"scaled and moved", 100, 2, 5, "mad.s.b16"},
      {"moved", 100, 1, 5, "add.s.b16"},
      {"moved too far", 100, 1, 40000, "add.s.b32"},
  };
  for (const AddressCase& c : kCases) {
    const auto program = ReadCode("add.s.sat t0 <- x, 1; terminate;");
    Operand* const base = FirstValue(*program);
    program->inferred_values().SetBounds(
        base, {0, static_cast<double>(c.largest_base)});
    const Operand* const address = CreateAddressCalculation(
        program->LastInstruction(), base, c.scale, c.offset);
    const Instruction& calculation = *address->producer();
    EXPECT_EQ(calculation.Mnemonic() +
                  ModifiersToString(calculation.modifiers().mask()),
              c.address)
        << c.name;
    EXPECT_EQ(program->NextInstruction(&calculation),
              program->LastInstruction());
  }
}

TEST(CreateAddressCalculationTest, AvoidsInstructions) {
  const auto program = ReadCode("add.s t0 <- x, 1; terminate;");
  Instruction* const last = program->LastInstruction();
  Operand* const base = FirstValue(*program);
  EXPECT_EQ(CreateAddressCalculation(last, nullptr, 4, 12)->ToString(), "12");
  EXPECT_EQ(
      CreateAddressCalculation(last, program->GetConstantOperand(5), 3, -2)
          ->ToString(),
      "13");
  EXPECT_EQ(CreateAddressCalculation(last, base, 1, 0), base);
  EXPECT_EQ(program->instructions().size(), 2u);
  AddressOptions options;
  options.forces_copy = true;
  EXPECT_EQ(
      CreateAddressCalculation(last, base, 1, 0, options)->producer()->Opcode(),
      OPCODE_mov);
}

TEST(EmitMoveTest, ChoosesTheMoveForTheRegister) {
  const auto program =
      ReadCode(".set __below=-2\nadd.s t0 <- x, 1; terminate;");
  Instruction* const last = program->LastInstruction();
  Operand* const value = FirstValue(*program);
  EXPECT_EQ(EmitMove(last, value, CreateSpillOperand())->producer()->Opcode(),
            OPCODE_mmov);
  EXPECT_EQ(EmitMove(last, value, CreateShiftOperand())->producer()->Opcode(),
            OPCODE_copy);
  const Instruction* const move = CopyToRegister(last, value)->producer();
  EXPECT_EQ(move->Opcode(), OPCODE_set);
  EXPECT_TRUE(move->is_signed());
  for (Operand* const number : {program->GetConstantOperand(-2),
                                program->GetSymbolOperand("__below")}) {
    EXPECT_TRUE(CopyToRegister(last, number)->producer()->is_signed());
  }
}

TEST(EmitMoveTest, KeepsWhateverABlockLetsThrough) {
  const auto program = ReadCode(
      "add.s t0 <- x, 1; if handle0, null, null <- null, p0, t0; "
      "add.b8 t1 <- x, 2; endif null, null, t2 <- handle0, null, t1; "
      "add t3 <- t2, 1;");
  Instruction* const last = program->LastInstruction();
  const Instruction* const move =
      CopyToRegister(last, last->Input(0))->producer();
  EXPECT_EQ(move->width(), 16);
  EXPECT_TRUE(move->is_signed());
}

TEST(BroadcastScalarPredicateTest, TakesItToAllLanes) {
  const auto program = ReadCode("slt sp0 <- sx, 5; terminate;");
  Instruction* const last = program->LastInstruction();
  const Operand* const result =
      BroadcastScalarPredicate(last, FirstValue(*program));
  EXPECT_EQ(result->RegisterType(), OPERAND_REGISTER_Predicate);
  const Instruction* const compare = program->PreviousInstruction(last);
  EXPECT_EQ(result->producer(), compare);
  EXPECT_EQ(compare->Opcode(), OPCODE_sne);
  const Instruction* const choice = program->PreviousInstruction(compare);
  EXPECT_EQ(compare->Input(0), choice->Output(0));
  EXPECT_EQ(choice->Opcode(), OPCODE_sel);
  EXPECT_EQ(choice->Input(0), FirstValue(*program));
  // The unit that knows the predicate writes no other registers.
  EXPECT_TRUE(choice->Output(0)->IsScalar());
  // No instruction takes this one, so it stays ours.
  const std::unique_ptr<Operand> constant(BroadcastScalarPredicate(
      last, program->GetScalarPredicateConstantOperand(1)));
  EXPECT_EQ(constant->ToString(), "pt");
}

TEST(ValueUtilTest, LooksThroughMovesAndBlocks) {
  const auto program = ReadCode(
      "add.s t0 <- x, 1; mov t1 <- t0; copy t2 <- t1;"
      "if handle0, null, t3 <- null, p0, t2; mul t4 <- t3, 2;"
      "endif null, null, t5 <- handle0, null, t4; mov t6 <- t5; shl t7 <- t6, "
      "1;");
  const auto find = [&](const std::string& name) {
    for (const Instruction* instruction : program->instructions()) {
      for (Operand* output : instruction->Outputs()) {
        if (output->ToString() == name) return output;
      }
    }
    return static_cast<Operand*>(nullptr);
  };
  EXPECT_EQ(SkipMovesBackward(find("t2")), find("t0"));
  EXPECT_EQ(GetDefiningInstruction(find("t3"))->Opcode(), OPCODE_copy);
  EXPECT_EQ(GetDefiningInstruction(find("t5"))->Opcode(), OPCODE_mul);
  EXPECT_TRUE(IsSignedValue(find("t0")));
  EXPECT_FALSE(IsSignedValue(find("t5")));
  EXPECT_EQ(SkipMovesForward(find("t6")->producer())->Opcode(), OPCODE_shl);
  EXPECT_TRUE(HasConsumerWithOpcode(find("t4"), OPCODE_shl, 3));
  EXPECT_FALSE(HasConsumerWithOpcode(find("t4"), OPCODE_shl, 2));
}

TEST(ValueUtilTest, LoopsComputeTheirCounters) {
  const auto program = ReadCode(
      "loop.s handle0, st0 <- null, -1, 2, 1;"
      "endloop.s null, st1 <- handle0, st0, 2, 1;");
  for (const Instruction* boundary : program->instructions()) {
    EXPECT_EQ(GetDefiningInstruction(boundary->Output(1)), boundary);
  }
}

}  // namespace
}  // namespace korvane::translation
