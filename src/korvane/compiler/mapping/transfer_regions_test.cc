/*
 * Checks which regions, sheet sizes, stripe heights and offsets a transfer gets when it is dealt
 * out to DMA channels. The fixture builds a 64 by 48 pipeline with one input and one output
 * transfer, and the tests change regions or stripe heights on these stages before they ask for
 * results.
 */
#include "korvane/compiler/mapping/transfer_regions.h"

#include <utility>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"

namespace korvane::mapping {
namespace {

using base::ImageRegion;
using testing::ElementsAre;

class TransferRegionsTest : public testing::Test {
 protected:
  const TestPipeline pipeline_ =
      MakeImagePipeline(SumStage("sum", {{"__in"}}, "__out"), 64, 48);
  PipelineStage& input_ = *pipeline_->FindInputDmaStage("__in");
  PipelineStage& output_ = *pipeline_->FindOutputDmaStage("__out");
};

TEST_F(TransferRegionsTest, InputsMoveWholeBlocksOfWhatIsNeeded) {
  input_.output_buffers().front()->set_image_region({8, 17, 0, 47});
  input_.set_image_region({8, 63, -4, 47});
  // Columns follow the buffer, whose 10 pixels from 8 to 17 grow to 12; rows follow the stage, so
  // its -4 stays.
  EXPECT_THAT(GetChannelRegions(input_).value(),
              ElementsAre(ImageRegion{8, 19, -4, 47}));
}

TEST_F(TransferRegionsTest, OutputsNeedAllOfTheirImage) {
  EXPECT_THAT(GetChannelRegions(output_).value(),
              ElementsAre(ImageRegion{0, 63, 0, 47}));
  output_.input_buffers().front()->set_image_region({0, 62, 0, 47});
  EXPECT_FALSE(GetChannelRegions(output_).ok());
}

TEST_F(TransferRegionsTest, SheetsAreNotWiderThanTheBuffer) {
  translation::TranslatorOptions options;
  options.dma_transfer_region_width_words = 16;
  // The option cuts 64 to 16, 10 goes down to 8, and 2 still gets a sheet of 4.
  for (const auto& [buffer_width, sheet_width] :
       {std::pair(64, 16), std::pair(10, 8), std::pair(2, 4)}) {
    input_.output_buffers().front()->set_image_region(
        {0, buffer_width - 1, 0, 47});
    EXPECT_EQ(GetTransferSteps(input_, options)->sheet_size.x, sheet_width);
  }
}

TEST_F(TransferRegionsTest, StripesConsistOfSheets) {
  for (const auto& [height, is_good] :
       {std::pair(8, true), std::pair(6, false), std::pair(2, false)}) {
    output_.dma_operation()->stripe_height = height;
    EXPECT_EQ(GetTransferSteps(output_, {}).ok(), is_good) << height;
  }
}

TEST(TransferOffsetsTest, MoveTheImagesPlaceIntoTheLineBuffer) {
  // The image offset is the region's start less the origin: 24 - 16 = 8 and 0 - (-4) = 4.
  const TransferOffsets offsets =
      GetTransferOffsets({}, {24, 63, 0, 47}, {16, -4});
  EXPECT_EQ(offsets.line_buffer.x, 16);
  EXPECT_EQ(offsets.line_buffer.y, -4);
  EXPECT_EQ(offsets.image.x, 8);
  EXPECT_EQ(offsets.image.y, 4);
}

}  // namespace
}  // namespace korvane::mapping
