/*
 * Tests how stages that gather pixels are split, on small pipelines built from program text. One
 * test follows the places from the new stage through its buffer to the output transfer; the other
 * two expect the error messages for images that can't be gathered.
 */
#include "korvane/compiler/mapping/gather_stage_extractor.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Reads pixels of the second image at places that depend on the first one.
std::string GatherStage(const std::string& image) {
  // The offset st1 comes from a pixel of __in, so it isn't known before the program runs. The
  // "and" keeps it between 0 and 255: a pixel of 300 gives 44.
  return "[gather]\n!visa\ninput t0 <- __in[x/16][y/16][0];\n"
         "broadcast st0 <- t0, 0, 0, 16, 16; and st1 <- st0, 255;\n"
         "input t1 <- " +
         image +
         "[x+st1][y][0]; output __out[x][y][0] <- t1;\n"
         "terminate;\n";
}

TEST(ExtractGatherStagesTest, PlacesLeaveThePipelineAndPixelsComeBack) {
  const TestPipeline pipeline = MakeImagePipeline(GatherStage("__in2"), 48, 64);
  ASSERT_TRUE(ExtractGatherStages({}, pipeline.get()).ok());

  const DmaOperation& pixels =
      *pipeline->FindInputDmaStage("__in2")->dma_operation();
  EXPECT_TRUE(pixels.gather_mode);
  EXPECT_EQ(pixels.gather_channel_info.type, GatherChannelInfo::kGatherData);
  // The number is taken from the result instead of being fixed here, since the name of the places
  // ends with it.
  const int32_t fifo_id = pixels.gather_channel_info.fifo_id;
  const std::string places = "__in2.coordinates" + std::to_string(fifo_id);
  const PipelineStage* const transfer = pipeline->FindOutputDmaStage(places);
  ASSERT_NE(transfer, nullptr);
  // Both transfers must name the same queue, or places and pixels would not belong together.
  EXPECT_EQ(transfer->dma_operation()->gather_channel_info.fifo_id, fifo_id);

  const PipelineBuffer* const buffer =
      pipeline->FindBufferByProgramBufferName(places);
  ASSERT_NE(buffer, nullptr);
  // The places go to the transfer and to no other stage.
  EXPECT_EQ(buffer->GetUniqueReader(), transfer);
  const PipelineStage& kernel = *buffer->GetUniqueWriter();
  EXPECT_EQ(kernel.program()->name(), "gather.coordinates");
  PipelineBuffer* const in = pipeline->FindBufferByProgramBufferName("__in");
  // The new stage has taken over reading __in, which served just to compute the places, so the
  // gathering stage must no longer be among its readers.
  EXPECT_THAT(kernel.input_buffers(), ElementsAre(in));
  EXPECT_FALSE(in->HasReader(pipeline->compute_stages().front()));
}

TEST(ExtractGatherStagesTest, OnlyTransfersCanFetchPixels) {
  // __mid is written by the stage "sum", so no input transfer exists that could be told to fetch
  // single pixels.
  const TestPipeline pipeline = MakeImagePipeline(
      SumStage("sum", {{"__in"}}, "__mid") + GatherStage("__mid"), 48, 64);
  EXPECT_THAT(
      std::string(ExtractGatherStages({}, pipeline.get()).message()),
      HasSubstr("(Gathered) Data Buffer MUST be connected to a DMA stage!"));
}

// They would get the fetched pixels.
TEST(ExtractGatherStagesTest, OthersCannotReadTheImage) {
  // Here __in2 does come from a transfer, but "sum" reads it as well; the message names that
  // second reader.
  const TestPipeline pipeline = MakeImagePipeline(
      GatherStage("__in2") + SumStage("sum", {{"__in2"}}, "__out2"), 48, 64);
  EXPECT_THAT(std::string(ExtractGatherStages({}, pipeline.get()).message()),
              HasSubstr("sum: Can't read __in2"));
}

}  // namespace
}  // namespace korvane::mapping
