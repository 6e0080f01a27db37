/*
 * Tests the block helpers on one small program: an if block, a loop in it, and a single
 * instruction in the loop. Each test gets a fresh program, most change it through the helpers, and
 * the checks look at the printed code or ask how its instructions lie and what they import. Slots
 * 0 and 1 of the if and the endif are fixed, so what is let through that block begins at slot 2.
 */
#include "korvane/compiler/representation/block_util.h"

#include <iterator>

#include "gtest/gtest.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane {
namespace {

// Two blocks, one in the other, and a value from outside.
class BlockUtilTest : public testing::Test {
 protected:
  // Counts from 0 in the program as it is now, so a place means another instruction once one has
  // been moved. The place must exist.
  Instruction* At(int place) const {
    return *std::next(program_->instructions().begin(), place);
  }

  // Has to stay above the pointers below: members are initialized in the order of their
  // declaration, and At() reads the program.
  const std::unique_ptr<Program> program_ = ReadCode(R"(set t0 <- 1;
if handle0, null <- null, pt;
  loop handle1, st0, null, null <- null, 0, 4, 1;
    abs t1 <- 2;
  endloop null, st1, null, null <- handle1, st0, 4, 1;
endif null, null <- handle0, null;
nop;
)");
  Operand* const t0_ = At(0)->Output(0);
  Instruction* const if_ = At(1);
  Instruction* const loop_ = At(2);
  Instruction* const abs_ = At(3);
  Instruction* const endloop_ = At(4);
  Instruction* const endif_ = At(5);
};

TEST_F(BlockUtilTest, EndsFindEachOther) {
  EXPECT_EQ(GetBlockHandleTarget(if_), endif_);
  EXPECT_EQ(GetBlockHandleSource(endloop_), loop_);
  EXPECT_EQ(GetBlockHandle(loop_), GetBlockHandle(endloop_));
  EXPECT_EQ(GetBlockHandleTarget(nullptr), nullptr);
  EXPECT_DEATH(GetBlockImportIndex(abs_), "No block starts or ends at abs");
}

TEST_F(BlockUtilTest, ValuesComeBeforeDependencies) {
  Operand* const dependency = CreateDependency(OPERAND_DEPENDENCY_Generic);
  program_->FirstInstruction()->AddOutput(dependency);
  ImportIntoBlock(if_, dependency);
  // The dependency went in first, but t0 still has to get slot 2 and push it to slot 3. The data
  // outputs are then slots 0 to 2.
  ImportIntoBlock(if_, t0_);
  for (const Instruction* end : {if_, endif_}) {
    EXPECT_EQ(end->Input(2), t0_);
    EXPECT_EQ(end->Input(3), dependency);
    EXPECT_EQ(end->GetNumDataOutputs(), 3);
  }
}

TEST_F(BlockUtilTest, ValuesAreLetThroughEveryBlockToTheirReader) {
  abs_->AddInput(t0_);
  ImportForConsumer(t0_, abs_);
  constexpr char kImported[] = R"(set t0 <- 1;
if handle0, null, null <- null, pt, t0;
  loop handle1, st0, null, null, null <- null, 0, 4, 1, t0;
    abs t1 <- 2, t0;
  endloop null, st1, null, null, null <- handle1, st0, 4, 1, t0;
endif null, null, null <- handle0, null, t0;
nop;
)";
  EXPECT_EQ(CodeOf(*program_), kImported);
  EXPECT_EQ(if_->Output(2)->display_name(), "t0");
  ImportForConsumer(t0_, abs_);
  EXPECT_EQ(CodeOf(*program_), kImported) << "Once is enough";
  // The new outputs are null placeholders, so the value is still called t0 in both blocks and no
  // start import counts as live.
  EXPECT_TRUE(ImportsOnlyAsPlaceholder(loop_, t0_));
  EXPECT_FALSE(HasLiveStartImport(t0_));
  EXPECT_TRUE(HasBlockEndConsumer(t0_));
}

TEST_F(BlockUtilTest, ImportsOfBothEndsStayInStep) {
  AddBlockImportExport(endif_, t0_, CreateTempOperand(7));
  AddBlockImportExport(if_, program_->GetConstantOperand(3),
                       CreateTempOperand(8));
  // Slot 2 now holds 3 at the if and t0 at the endif. This call adds t0 as slot 3 at both ends.
  // The removal goes by the slot of the start, 3, so the endif must keep its t0 in slot 2, which
  // t7 needs.
  ImportIntoBlock(if_, t0_);
  EXPECT_EQ(if_->Inputs().size(), endif_->Inputs().size());
  RemoveBlockImport(if_, t0_);
  EXPECT_EQ(endif_->ToString(),
            "endif.b16 null, null, t7 <- handle0, null, t0");
}

TEST_F(BlockUtilTest, PrunesWhatNobodyReadsInsideNorBehind) {
  for (int i = 0; i < 3; ++i) {
    AddBlockImportExport(if_, t0_, CreateTempOperand(10 + i));
    AddBlockImportExport(endif_, if_->Output(2 + i), CreateTempOperand(20 + i));
  }
  // Now the endif no longer reads t10 to t12. The first pair stays because abs reads t10, the
  // second because the nop reads t21, and the third, t12 with t22, has no reader left.
  for (int i = 0; i < 3; ++i) endif_->ReplaceInputAt(2 + i, t0_);
  abs_->AddInput(if_->Output(2));
  At(6)->AddInput(endif_->Output(3));
  PruneUnusedBlockImports(if_);
  EXPECT_EQ(if_->ToString(),
            "if.b16 handle0, null, t10, t11 <- null, pt, t0, t0");
}

TEST_F(BlockUtilTest, KnowsWhatLiesInWhat) {
  EXPECT_TRUE(IsSurroundingBlock(if_, loop_));
  EXPECT_FALSE(IsSurroundingBlock(if_, if_));
  EXPECT_TRUE(IsSurroundingOrSameBlock(if_, if_));
  EXPECT_TRUE(IsSurroundingBlock(nullptr, if_));
  EXPECT_FALSE(IsSurroundingOrSameBlock(loop_, if_));
  // The way up from abs ends one level below the given block: at the loop for the if, at the if
  // for the whole program.
  EXPECT_EQ(GetAncestorInBlock(abs_, if_), loop_);
  EXPECT_EQ(GetAncestorInBlock(abs_, nullptr), if_);
  EXPECT_EQ(GetProducerBlock(loop_->Output(1)), loop_);
  EXPECT_EQ(GetProducerBlock(endloop_->Output(1)), if_);
  EXPECT_EQ(GetProducerBlock(abs_->Output(0)), loop_);
  EXPECT_TRUE(ContainsNestedBlock(if_));
  EXPECT_FALSE(ContainsNestedBlock(loop_));
}

TEST_F(BlockUtilTest, HoistedInstructionsStayVisible) {
  Operand* const dependency =
      program_->GetDependency(OPERAND_DEPENDENCY_Generic, 0);
  At(0)->AddOutput(dependency);
  ImportIntoBlock(loop_, dependency);
  // The loop imports dep0, so abs has to name it itself once it is outside. Its t1 then comes from
  // outside the loop, which must import it.
  HoistOutOfBlock(abs_);
  EXPECT_EQ(abs_->ToString(), "abs.b16 t1 <- 2, dep0");
  EXPECT_EQ(program_->NextInstruction(abs_), loop_);
  EXPECT_EQ(abs_->block_head(), if_);
  EXPECT_TRUE(loop_->HasInput(abs_->Output(0)));
}

}  // namespace
}  // namespace korvane
