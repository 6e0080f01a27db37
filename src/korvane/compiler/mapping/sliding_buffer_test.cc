/*
 * Checks when a buffer may slide and where its rows begin, on a pipeline of two stages for which
 * each test picks the rows that are read. Tests that change a stage or a buffer keep the pipeline
 * in a variable, because X returns a reference into it.
 */
#include "korvane/compiler/mapping/sliding_buffer.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using common::hardware::PaddingMethod;

// a writes __x for b.
TestPipeline MakePipeline(int32_t first_row, int32_t last_row) {
  return MakeImagePipeline(TwoStages(first_row, last_row), 48, 64);
}

PipelineBuffer& X(const TestPipeline& pipeline) {
  return *pipeline->FindBufferByProgramBufferName("__x");
}

TEST(SlidingBufferTest, NeedsAReaderInStepWithTheWriter) {
  EXPECT_TRUE(CanUseSlidingBuffer(X(MakePipeline(0, 0))));
  // Rows of an earlier write, too.
  EXPECT_FALSE(CanUseSlidingBuffer(X(MakePipeline(-1, 1))));

  const TestPipeline slow = MakePipeline(0, 0);
  // Only the reader's traversal changes, so its steps no longer match those of the writer.
  X(slow).GetUniqueReader()->program()->set_traversal_method(
      {TraversalMethod::FIXED_RASTER_SCAN, 16, 8});
  EXPECT_FALSE(AccessPatternsMatch(X(slow)));
}

TEST(SlidingBufferTest, KeepsNothingForPaddingOrASecondReader) {
  const TestPipeline pipeline = MakePipeline(0, 0);
  PipelineBuffer& x = X(pipeline);
  x.set_padding({PaddingMethod::MIRROR_IMAGE, 0, {}});
  EXPECT_FALSE(CanUseSlidingBuffer(x));
  x.set_padding({PaddingMethod::CONSTANT, 0, {}});
  EXPECT_TRUE(CanUseSlidingBuffer(x));

  const TestPipeline two_readers = MakeImagePipeline(
      SumStage("a", {{"__in"}}, "__x") + SumStage("b", {{"__x"}}, "__y") +
          SumStage("c", {{"__x"}, {"__y"}}, "__out"),
      48, 64);
  // Both readers keep in step with the writer, so it is their number alone that rules out sliding.
  EXPECT_TRUE(AccessPatternsMatch(X(two_readers)));
  EXPECT_FALSE(CanUseSlidingBuffer(X(two_readers)));
}

TEST(CalculateFbOffsetTest, IsWhereTheSlidingRowsBegin) {
  // The writer goes on by 16 rows: 12 - 16 = -4, and below 16 - 16 = 0.
  EXPECT_EQ(CalculateFbOffset(X(MakePipeline(0, 0)), 12), -4);
  EXPECT_EQ(CalculateFbOffset(X(MakePipeline(0, 0)), 16), 0);
  // The reader starts above the image, which turns the 0 into -16.
  EXPECT_EQ(CalculateFbOffset(X(MakePipeline(-1, 0)), 16), -16);
  // Also if only the last rows of each step are written.
  const TestPipeline pipeline = MakePipeline(0, 0);
  PipelineBuffer& x = X(pipeline);
  // Columns 0 to 15, rows 12 to 15.
  x.GetUniqueWriter()->program()->FindBuffer("__x")->output_access.region = {
      0, 15, 12, 15};
  EXPECT_EQ(CalculateFbOffset(x, 12), -4);
}

}  // namespace
}  // namespace korvane::mapping
