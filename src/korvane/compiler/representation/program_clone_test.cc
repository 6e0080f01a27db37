/*
 * Checks copies against their sources in two ways: by comparing the whole text, and by asking for
 * single attributes, bounds and block heads. The programs are parsed first and then changed by
 * hand, so that they hold things that a plain trip through text could lose. Both routes of
 * CopyProgram() get their turn, the one for instruction words and the one for other programs.
 */
#include "korvane/compiler/representation/program_clone.h"

#include "gtest/gtest.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "korvane/compiler/representation/test_programs.h"

namespace korvane {
namespace {

TEST(ProgramCloneTest, CloneSaysAndKnowsTheSame) {
  const auto program = *ParseProgramFromString(kDeclarationsProgram);
  program->comments().push_back("Made by hand");
  program->set_has_block_gates(true);
  program->set_traversal_method({TraversalMethod::FIXED_RASTER_SCAN, 8, 4});
  program->AddManualBufferImageRegion("__in", {0, 9, 0, 9});
  program->FindBuffer("__in")->input_access.min_iteration = 3;
  // The clone drops the operand of this scale but must still know that the scale is bound late.
  program->FindBuffer("__in")->x.run_time_scale.BindBuffer("__parameters");

  const std::unique_ptr<Program> clone = CloneProgram(*program, 2);
  EXPECT_EQ(clone->ToString(), program->ToString());
  EXPECT_TRUE(clone->is_cloned());
  EXPECT_FALSE(program->is_cloned());
  EXPECT_TRUE(clone->has_block_gates());
  EXPECT_EQ(clone->traversal_method().block_width, 8);
  EXPECT_EQ(clone->manual_buffer_image_regions().at("__in").right, 9);
  EXPECT_EQ(clone->FindBuffer("__in")->input_access.min_iteration, 3);
  EXPECT_TRUE(clone->FindBuffer("__in")->x.run_time_scale.is_late_bound());
}

TEST(ProgramCloneTest, KeepsNumbersThatTextsCutOff) {
  const auto program =
      *ParseProgramFromString("[p]\n!visa\nadd st0 <- 1, 1, 1;\n");
  // The numbers are put in after parsing. The first is 4294967280, which a signed 32-bit number
  // would turn into -16, and the second needs 41 bits.
  Instruction* const add = program->FirstInstruction();
  add->ReplaceInputAt(0, program->GetConstantOperand(0xFFFFFFF0));
  add->ReplaceInputAt(2, program->GetConstantOperand(int64_t{1} << 40));
  const auto clone = CloneProgram(*program, 1);
  EXPECT_EQ(clone->FirstInstruction()->ToString(),
            "add.b16 st0 <- 4294967280, 1, 1099511627776");
}

// Hosts name their parameters as they like.
TEST(ProgramCloneTest, KeepsWordsAndNamesThatNoTextKnows) {
  const auto program = *ParseProgramFromString(
      "[p]\n!pisa\nadd.b16 st0 <- st1, 1 | nop.b16 | nop.b16 | nop.b16;\n");
  // Without leading underscores, the line of this symbol is cut out before parsing and the symbol
  // has to come back with the table.
  program->DefineSymbol("gain", 7);
  EXPECT_EQ(CopyProgram(*program)->ToString(), program->ToString());
}

TEST(ProgramCloneTest, KeepsBlocksAndNamesAndWhatIsKnownOfValues) {
  const auto program = ReadCode(
      "mov t0 <- x; loop.s st0 <- -1, 2, 1; add t0 <- t0, st0; endloop;"
      "output __out[x][y][0] <- t0;");
  program->DefineSymbol("gain", 7);
  // The bounds belong to an operand of the source, so the copy must list them under its own
  // operand for t0.
  program->inferred_values().SetBounds(program->FirstInstruction()->Output(0),
                                       {3, 5});
  const auto copy = CopyProgram(*program);
  EXPECT_EQ(copy->ToString(), program->ToString());
  EXPECT_EQ(
      copy->inferred_values().GetBounds(copy->FirstInstruction()->Output(0)),
      (Bounds{3, 5}));
  // The loop is taken from the copy, so a block head that still pointed into the source would fail
  // here. The last instruction is behind the endloop and has no head.
  const Instruction* const loop =
      copy->NextInstruction(copy->FirstInstruction());
  EXPECT_EQ(copy->NextInstruction(loop)->block_head(), loop);
  EXPECT_EQ(copy->LastInstruction()->block_head(), nullptr);
}

}  // namespace
}  // namespace korvane
