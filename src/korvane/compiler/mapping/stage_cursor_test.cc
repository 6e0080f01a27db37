/*
 * Checks the line arithmetic of stage cursors against hand-computed ranges. The fixture builds a
 * pipeline in which one stage sums rows -1 to 2 around each row of a 48 by 64 image. A test first
 * changes the program buffer or the stage's region where it needs to, and makes its cursor after
 * that, because a cursor expects a pipeline that no longer changes.
 */
#include "korvane/compiler/mapping/stage_cursor.h"

#include <sstream>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using analysis::Dimension;
using base::Range;

class StageCursorTest : public testing::Test {
 protected:
  const PipelineStage& stage() const { return *pipeline_->FindStageById(0); }
  const PipelineBuffer& input() const {
    return *pipeline_->FindBufferByProgramBufferName("__in");
  }
  ProgramBuffer& program_buffer() {
    return *stage().program()->FindBuffer("__in");
  }

  const TestPipeline pipeline_ =
      MakeImagePipeline(SumStage("a", {{"__in", -1, 2}}, "__out"), 48, 64);
};

TEST_F(StageCursorTest, KnowsWhichRowsAnIterationReads) {
  StageCursor cursor = MakeReadCursor(Dimension::kRows, stage(), input());
  // An iteration covers 16 rows. Rows 0:15 with the offsets -1 and 2 give -1:17, and the next ones
  // give 15:33, so neighbouring ranges overlap by three rows.
  EXPECT_EQ(cursor.buffer_range(), (Range{-1, 17}));
  EXPECT_EQ(cursor.NextBufferRange(), (Range{15, 33}));
  cursor.Advance();
  std::ostringstream text;
  text << cursor;
  EXPECT_EQ(text.str(), "s(16:31),b(15:33)[16]");
  EXPECT_EQ(cursor.iteration(), 1);
  EXPECT_EQ(cursor.PreviousBufferRange(), (Range{-1, 17}));
}

TEST_F(StageCursorTest, ScalesToTheBuffer) {
  program_buffer().y.scale = 2;
  const StageCursor cursor = MakeReadCursor(Dimension::kRows, stage(), input());
  // The scale applies before the offsets: 2 * 0 - 1 = -1 and 2 * 15 + 2 = 32.
  EXPECT_EQ(cursor.buffer_range(), (Range{-1, 32}));
  EXPECT_EQ(cursor.step(), 16);
  EXPECT_EQ(cursor.BufferStep(), 32);
}

// What a translated program says counts more than what its buffer does.
TEST_F(StageCursorTest, FollowsTheAccessesOfATranslatedProgram) {
  program_buffer().input_access = {{0, 19, -2, 17}, -2};
  const StageCursor rows = MakeReadCursor(Dimension::kRows, stage(), input());
  EXPECT_EQ(rows.iteration(), 0);
  // These are the access's rows -2:17, moved by the first offset, -1.
  EXPECT_EQ(rows.buffer_range(), (Range{-3, 16}));
  const StageCursor columns =
      MakeReadCursor(Dimension::kColumns, stage(), input());
  EXPECT_EQ(columns.iteration(), -2);
  // Iteration -2 begins at column -2 * 16 = -32, and the access's columns 0:19 then end at -13.
  EXPECT_EQ(columns.stage_range(), (Range{-32, -17}));
  EXPECT_EQ(columns.buffer_range(), (Range{-32, -13}));
}

// The last of 17 rows may begin another element.
TEST_F(StageCursorTest, CountsElementsThatPositionsShare) {
  program_buffer().y.divisor = 3;
  program_buffer().y.min_offset = 0;
  program_buffer().input_access = {{0, 15, 0, 16}, 0};
  StageCursor cursor = MakeReadCursor(Dimension::kRows, stage(), input());
  // Positions 0:16 divided by 3 give 0:5, and 16:32 give 5:10. Positions 32:48 reach 16, as 48
  // begins a new element, so that range has seven elements instead of six.
  EXPECT_EQ(cursor.buffer_range(), (Range{0, 5}));
  EXPECT_EQ(cursor.NextBufferRange(), (Range{5, 10}));
  cursor.Advance();
  EXPECT_EQ(cursor.NextBufferRange(), (Range{10, 16}));
}

TEST_F(StageCursorTest, StartsWhereTheImageDoes) {
  pipeline_->FindStageById(0)->set_image_region({0, 47, -40, 63});
  const StageCursor cursor = MakeReadCursor(Dimension::kRows, stage(), input(),
                                            /*advance_to_buffer_start=*/true);
  // Iteration 1 covers rows -24:-9 and reads up to -7, still outside the image. Iteration 2 covers
  // -8:7 and reads -9:9.
  EXPECT_EQ(cursor.iteration(), 2);
  EXPECT_EQ(cursor.buffer_range(), (Range{-9, 9}));
}

TEST_F(StageCursorTest, FollowsAnotherCursor) {
  const PipelineStage& transfer = *input().GetUniqueWriter();
  StageCursor writer = MakeWriteCursor(Dimension::kRows, transfer, input());
  StageCursor reader = MakeReadCursor(Dimension::kRows, stage(), input());
  for (int i = 0; i < 2; ++i) reader.Advance();
  // The reader is at 31:49. The writer's rows 32:47 end before that, but 48:63 would not.
  writer.AdvanceTo(reader);
  EXPECT_EQ(writer.buffer_range(), (Range{32, 47}));
  for (int i = 0; i < 2; ++i) reader.Retreat();
  // AdvanceTo() also goes back: the reader is at -1:17 again, which 16:31 would pass.
  writer.AdvanceTo(reader);
  EXPECT_EQ(writer.buffer_range(), (Range{0, 15}));
}

}  // namespace
}  // namespace korvane::mapping
