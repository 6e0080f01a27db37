/*
 * Asks the stage queries about a small pipeline of two compute stages with transfers at its ends.
 * The tests change kinds, padding, divisors or DMA operations in place and ask again, so that one
 * change at a time turns an answer around. Later steps in a test build on the earlier changes.
 */
#include "korvane/compiler/mapping/stage_queries.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using base::Range;
using common::hardware::PaddingMethod;
using common::software::BufferDescription;

class StageQueriesTest : public testing::Test {
 protected:
  PipelineBuffer& Buffer(const std::string& name) {
    return *pipeline_->FindBufferByProgramBufferName(name);
  }
  PipelineStage& Writer(const std::string& buffer) {
    return *Buffer(buffer).GetUniqueWriter();
  }

  // a reads __in and writes __x, which b reads.
  const TestPipeline pipeline_ = MakeImagePipeline(TwoStages(), 48, 64);
};

TEST_F(StageQueriesTest, ComponentsAreThoseOfTheWriter) {
  DmaOperation& operation = *Writer("__in").dma_operation();
  operation.buffer = BufferDescription(common::software::BUFFER_LAYOUT_LINEAR,
                                       64, 48, 1, 32, 3);
  // Three components of 32 bits are 0:2 as they are, and 0:5 when each takes two.
  EXPECT_EQ(ComponentRange(Buffer("__in"), false), (Range{0, 2}));
  EXPECT_EQ(ComponentRange(Buffer("__in"), true), (Range{0, 5}));
  Writer("__x").program()->FindBuffer("__x")->max_z = 3;
  // A program writes this buffer, so emulation doesn't double its four components.
  EXPECT_EQ(ComponentRange(Buffer("__x"), true), (Range{0, 3}));

  // Nobody outside has such an image: its readers know.
  operation.buffer.reset();
  // Only takes effect because the outside buffer is gone; before that the transfer's own count
  // would win.
  Writer("__x").program()->FindBuffer("__in")->max_z = 1;
  UpdateComponentRanges(false, pipeline_.get());
  EXPECT_EQ(Buffer("__in").component_range(), (Range{0, 1}));
  EXPECT_EQ(Buffer("__x").component_range(), (Range{0, 3}));
}

TEST_F(StageQueriesTest, GatherTransfersComeInTwoKinds) {
  PipelineStage& into = Writer("__in");
  PipelineStage& out = *Buffer("__out").GetUniqueReader();
  EXPECT_FALSE(IsGatherStage(into));
  into.dma_operation()->gather_mode = true;
  out.dma_operation()->gather_mode = true;
  // The output transfer's type is not set, so it must already be that of coordinates for the check
  // below to hold.
  into.dma_operation()->gather_channel_info.type =
      GatherChannelInfo::kGatherData;
  EXPECT_TRUE(IsGatherDataStage(into));
  EXPECT_FALSE(IsGatherCoordinateStage(into));
  EXPECT_TRUE(IsGatherCoordinateStage(out));
  // A compute stage is no transfer, so its DMA operation is never looked at.
  EXPECT_FALSE(IsGatherStage(Writer("__x")));
}

TEST_F(StageQueriesTest, AccumulatorsMayReduceAWholeImage) {
  PipelineStage& stage = Writer("__x");
  Buffer("__x").set_kind(PipelineBuffer::ACCUMULATOR);
  ProgramBuffer& buffer = *stage.program()->FindBuffer("__x");
  buffer.x.divisor = 256;
  // One axis alone doesn't make it a reducing one.
  EXPECT_FALSE(HasReducingAccumulatorOutput(stage));
  buffer.y.divisor = 256;
  EXPECT_TRUE(HasReducingAccumulatorOutput(stage));
}

TEST_F(StageQueriesTest, StagesMayReadBackWhatTheyPad) {
  PipelineStage& stage = Writer("__x");
  Buffer("__x").set_padding({PaddingMethod::MIRROR_IMAGE, 0, {}});
  EXPECT_FALSE(HasPaddedSelfReadOutput(stage));
  // Makes the stage a reader of its own output, the second of the two conditions.
  Buffer("__x").ConnectReader(&stage);
  EXPECT_TRUE(HasPaddedSelfReadOutput(stage));
  Buffer("__x").set_padding({PaddingMethod::CONSTANT, 0, {}});
  EXPECT_FALSE(HasPaddedSelfReadOutput(stage));
}

TEST_F(StageQueriesTest, TransfersNeedAPlaceIfTheirBuffersDo) {
  EXPECT_TRUE(DoesRequireMapping(Writer("__in")));
  // Holds for a compute stage whatever its buffers are.
  EXPECT_TRUE(DoesRequireMapping(Writer("__x")));
  // Constants go into the memory of processors before the pipeline runs.
  Buffer("__in").set_kind(PipelineBuffer::CONSTANTS);
  // The program's type has to match the buffer's new kind.
  Writer("__x").program()->FindBuffer("__in")->type = IO_CONSTANTS;
  EXPECT_FALSE(DoesRequireMapping(Writer("__in")));
}

TEST(MakeInternalNodeNameTest, TellsInputsFromOutputs) {
  // The name follows directly, without a separator.
  EXPECT_EQ(MakeInternalNodeName("x", true), "__imx_internal_node_inx");
  EXPECT_EQ(MakeInternalNodeName("x", false), "__imx_internal_node_outx");
}

}  // namespace
}  // namespace korvane::mapping
