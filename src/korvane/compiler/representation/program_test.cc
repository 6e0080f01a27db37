#include "korvane/compiler/representation/program.h"

#include <list>
#include <memory>
#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/creation.h"

namespace korvane {
namespace {

using ::testing::ElementsAre;

class ProgramTest : public testing::Test {
 protected:
  Instruction* Append(Opcode opcode) {
    Instruction* const instruction = CreateInstruction(nullptr, opcode);
    program_.AppendInstruction(instruction);
    return instruction;
  }

  // A block that holds nothing yet.
  std::pair<Instruction*, Instruction*> AppendBlock() {
    Instruction* const start = Append(OPCODE_block_start);
    Instruction* const end = Append(OPCODE_block_end);
    start->AddOutput(CreateHandleOperand());
    end->AddInput(start->Output(0));
    end->set_block_head(start);
    return {start, end};
  }

  Program program_;
};

TEST_F(ProgramTest, EmptyProgramHasNoEnds) {
  EXPECT_EQ(program_.FirstInstruction(), nullptr);
  EXPECT_EQ(program_.LastInstruction(), nullptr);
}

TEST_F(ProgramTest, ListsAreLinkedInTheirOrder) {
  Instruction* const nop = Append(OPCODE_nop);
  Instruction* const add = CreateInstruction(nullptr, OPCODE_add);
  Instruction* const sub = CreateInstruction(nullptr, OPCODE_sub);
  Instruction* const shl = CreateInstruction(nullptr, OPCODE_shl);
  Instruction* const shr = CreateInstruction(nullptr, OPCODE_shr);
  program_.InsertInstructionList(nop, {add, sub});
  program_.InsertInstructionListBefore(nop, {shl, shr});
  EXPECT_THAT(program_.instructions(), ElementsAre(shl, shr, nop, add, sub));

  program_.MoveInstructionListBefore(shr, {sub, add});
  EXPECT_THAT(program_.instructions(), ElementsAre(shl, sub, add, shr, nop));
  program_.MoveInstructionAfter(nop, shl);
  EXPECT_THAT(program_.instructions(), ElementsAre(sub, add, shr, nop, shl));
  EXPECT_EQ(program_.PreviousInstruction(sub), nullptr);
  EXPECT_EQ(program_.NextInstruction(shl), nullptr);
}

TEST_F(ProgramTest, NewInstructionsJoinTheBlockAtTheirPlace) {
  const auto [start, end] = AppendBlock();
  Instruction* const inside = new nopInstruction;
  Instruction* const before = new nopInstruction;
  Instruction* const after = new nopInstruction;
  program_.AttachInstruction(start, inside);
  program_.InsertInstruction(start, before);
  program_.AttachInstruction(end, after);
  EXPECT_EQ(inside->block_head(), start);
  EXPECT_EQ(before->block_head(), nullptr);
  EXPECT_EQ(after->block_head(), nullptr);
  EXPECT_EQ(program_.NextInstructionAtSameLevel(before), start);
  EXPECT_EQ(program_.NextInstructionAtSameLevel(start), after);
  EXPECT_EQ(program_.NextInstructionAtSameLevel(end), nullptr);

  Instruction* const copy = new nopInstruction(inside);
  program_.AttachInstruction(after, copy);
  EXPECT_EQ(copy->block_head(), start) << "It had a block already";
}

TEST_F(ProgramTest, WhatLeavesTheListBelongsToTheCaller) {
  Instruction* const first = Append(OPCODE_add);
  Instruction* const second = Append(OPCODE_sub);
  second->set_sequence_number(7);
  Instruction* const third = Append(OPCODE_shl);
  EXPECT_EQ(third->sequence_number(), 8);

  EXPECT_EQ(program_.RemoveInstruction(first), second);
  const std::unique_ptr<Instruction> removed(first);
  EXPECT_FALSE(removed->IsLinked());

  program_.ReplaceInstruction(second, new nopInstruction);
  const std::unique_ptr<Instruction> replaced(second);
  EXPECT_EQ(program_.FirstInstruction()->sequence_number(), 7);
  EXPECT_EQ(program_.instructions().size(), 2u);

  std::list<Instruction*> other = {new movInstruction};
  program_.SetInstructions(&other);
  EXPECT_EQ(program_.FirstInstruction()->Opcode(), OPCODE_mov);
  for (Instruction* old : other) delete old;
}

TEST_F(ProgramTest, OperandsAreSharedUntilPoolsClose) {
  Operand* const t3 = program_.GetOperand(SIMPLE_OPERAND_Temp, 3);
  Operand* const sx = program_.GetOperand(SIMPLE_OPERAND_ScalarPosition, 0);
  EXPECT_EQ(program_.GetOperand(SIMPLE_OPERAND_Temp, 3), t3);
  EXPECT_NE(program_.GetOperand(SIMPLE_OPERAND_ScalarTemp, 3), t3);
  EXPECT_NE(program_.GetConstantOperand(-1),
            program_.GetConstantOperand(4294967295));
  EXPECT_EQ(program_.GetDependency(OPERAND_DEPENDENCY_Generic, 3),
            program_.GetDependency(OPERAND_DEPENDENCY_Generic, 3));
  EXPECT_NE(program_.GetScalarPositionOperand(0), sx);
  program_.CloseOperandPools();
  EXPECT_NE(program_.GetOperand(SIMPLE_OPERAND_Temp, 3), t3);
  EXPECT_EQ(program_.GetScalarPositionOperand(0), sx);
}

TEST_F(ProgramTest, DeletedOperandsLeaveThePoolWithTheirOwnEntryOnly) {
  Operand* const old = program_.GetOperand(SIMPLE_OPERAND_Temp, 3);
  Operand* const clone = old->Clone(&program_);
  EXPECT_NE(clone, old);
  old->DeleteIfUnused();
  EXPECT_EQ(program_.GetOperand(SIMPLE_OPERAND_Temp, 3), clone);

  program_.GetDependency(OPERAND_DEPENDENCY_Generic, 0)->DeleteIfUnused();
  EXPECT_EQ(program_.GetDependency(OPERAND_DEPENDENCY_Generic, 0)->ToString(),
            "dep0");
}

TEST_F(ProgramTest, OperandsOfADeletedInstructionCanBeUsedAgain) {
  Instruction* const set = Append(OPCODE_set);
  Operand* const temp = CreateTempOperand(1);
  set->AddInput(temp);
  program_.RemoveInstruction(set);
  delete set;
  Append(OPCODE_add)->AddInput(temp);
  EXPECT_EQ(program_.LastInstruction()->ToString(), "add <- t1");
}

TEST_F(ProgramTest, LabelsCountFromTheLastCodeOverlay) {
  program_.DefineLabel("first");
  for (int i = 0; i < 3; ++i) Append(OPCODE_nop);
  program_.SetPositionalProperty("__start_code_overlay", 4096);
  for (int i = 0; i < 2; ++i) Append(OPCODE_nop);
  program_.DefineLabel("second");
  EXPECT_EQ(program_.SymbolValue("first"), 0);
  EXPECT_EQ(program_.SymbolValue("second"), 4098);
}

TEST_F(ProgramTest, ImageSymbolsAreNamedAfterProgramAndBuffer) {
  program_.set_name("blur");
  EXPECT_EQ(program_.GetIoSymbolOperand("image", "left", /*is_input=*/false)
                ->ToString(),
            "__blur.image.output.left");
  EXPECT_EQ(program_.GetPaddingSymbolOperand("image", "value")->ToString(),
            "__blur.image.padding.value");
}

TEST_F(ProgramTest, SymbolsCanGetAnotherValue) {
  program_.DefineSymbol("__a", 1);
  program_.DefineSymbol("__a", 2);
  EXPECT_EQ(program_.SymbolValue("__a"), 2);
  program_.SetOption(kPhaseParameterBufferAllocation);
  EXPECT_DEATH(program_.DefineSymbol("__b", 1, /*late_bound=*/true),
               "Cannot add a symbol in buffer after parameter buffer");
}

// Which buffers of each type a program reads and writes, in the order of
// ProgramBufferType.
std::string AccessText(const Program& program) {
  std::string text;
  for (const ProgramBuffer& buffer : program.buffers()) {
    text += program.ReadsBuffer(buffer.name) ? "r" : "-";
    text += program.WritesBuffer(buffer.name) ? "w " : "- ";
  }
  return text;
}

TEST_F(ProgramTest, TypesAndAccessesTellWhatIsReadAndWritten) {
  for (int i = 0; i < kProgramBufferTypes; ++i) {
    ProgramBuffer buffer;
    buffer.name = "__" + std::to_string(i);
    buffer.type = static_cast<ProgramBufferType>(i);
    program_.AddBuffer(buffer);
  }
  EXPECT_EQ(AccessText(program_), "r- -w r- r- rw rw r- rw ");
  EXPECT_FALSE(program_.ReadsBuffer("__unknown"));
  program_.set_buffer_accesses(
      BufferAccessLists{{}, {{"__4", BUFFER_WRITE_START}}});
  EXPECT_EQ(AccessText(program_), "-- -- r- r- -w rw r- rw ");
}

TEST_F(ProgramTest, ProgramsMayLearnWhereALineBufferIs) {
  program_.set_name("blur");
  ProgramBuffer buffer;
  buffer.name = "image";
  ProgramBuffer* const image = program_.AddBuffer(buffer);
  common::hardware::LineBufferAddress address;
  address.pool_id = 3;
  address.lb_id = 5;
  program_.SetLineBufferAddress(image, address);
  EXPECT_EQ(image->line_buffer.address.pool_id, 3);
  EXPECT_EQ(program_.symbol_table().symbols().size(), 1u);
  program_.SetOption(kOptionUseShgIo);
  program_.SetLineBufferAddress(image, address);
  EXPECT_EQ(program_.SymbolValue("__blur.image.lb_addr"), 5 << 5 | 3);
  EXPECT_EQ(program_.symbol_table().symbols().size(), 7u);
  address.pool_id = 4;
  EXPECT_DEATH(program_.SetLineBufferAddress(image, address),
               "Conflicting symbol value for __blur.image.lb_addr");
}

TEST_F(ProgramTest, StartAddressesAreAlignedToOneUnlessSaid) {
  EXPECT_FALSE(program_.HasStartAddressAlignment());
  EXPECT_EQ(program_.GetStartAddressAlignment().x, 1);
  program_.SetStartAddressAlignment({16, 4, 2, 0});
  EXPECT_TRUE(program_.HasStartAddressAlignment());
  EXPECT_EQ(program_.GetStartAddressAlignment().x_offset, 2);
}

}  // namespace
}  // namespace korvane
