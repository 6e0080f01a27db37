/*
 * Runs the transfer passes on small pipelines and checks the strides, splits and combined stages
 * that they leave behind. In the pipeline of MakeTestPipeline, stages 0 and 1 are programs, stage
 * 2 is the input transfer and stage 3 the output transfer. The fixture builds a second pipeline,
 * in which a camera's image goes straight to memory.
 */
#include "korvane/compiler/representation/pipeline_transfers.h"

#include <utility>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/test_pipelines.h"

namespace korvane {
namespace {

using ::testing::ElementsAre;

// The transfer height stays 0, so transfers start with the 5 rows of the default stride. As 5 is
// no multiple of the sheet height 4, rounding becomes visible.
StepOptions MakeOptions() {
  StepOptions options;
  options.default_stride = {16, 5};
  options.transfer_width = 64;
  options.sheet_height = 4;
  options.mipi_height_limits = options.other_height_limits = {16, 16};
  return options;
}

TEST(PipelineTransfersTest, ProgramsMayChooseTheirStride) {
  const TestPipeline pipeline = MakeTestPipeline();
  pipeline->stages()[0]->program()->SetOption(kCustomStrideX, 8);
  SetTraversalStrides(MakeOptions(), pipeline.get());
  EXPECT_EQ(pipeline->stages()[0]->Stride().x, 8);
  EXPECT_EQ(pipeline->stages()[1]->Stride().x, 16);
  EXPECT_EQ(pipeline->stages()[2]->Stride().x, 64);
  EXPECT_EQ(pipeline->stages()[2]->Stride().y, 5);
}

TEST(PipelineTransfersTest, TransfersMoveWhatTheirNeighboursNeed) {
  const TestPipeline pipeline = MakeTestPipeline();
  StepOptions options = MakeOptions();
  // The output needs 5 rows, which round up to 8. That would fit into 16 but not into 7, so its
  // old height remains.
  options.other_height_limits.output = 7;
  SetTraversalStrides(options, pipeline.get());
  UpdateDmaStripeHeights(options, pipeline.get());
  EXPECT_EQ(pipeline->stages()[2]->Stride().y, 12) << "Of 10 rows";
  EXPECT_EQ(pipeline->stages()[3]->Stride().y, 5) << "8 are too many";
}

TEST(PipelineTransfersTest, OnlyOutputsForgetTheirSplits) {
  const TestPipeline pipeline = MakeTestPipeline();
  pipeline->stages()[3]->dma_operation()->split_width = 3;
  ResetDmaSplits(pipeline.get());
  EXPECT_EQ(pipeline->stages()[3]->dma_operation()->split_width, 0);
  // The input transfer gets its split after the first reset has passed, as the same value there is
  // an error.
  pipeline->stages()[2]->dma_operation()->split_width = 3;
  EXPECT_DEATH(ResetDmaSplits(pipeline.get()), "split_width");
}

// A camera's image on its way to memory.
class DirectTransferTest : public testing::Test {
 protected:
  // A row of 64 pixels with 10 bits takes 80 bytes, as does one of 40 pixels with 16 bits. Thus
  // both transfers describe the same bytes, though their widths differ.
  DirectTransferTest() {
    auto from = MakeInputOperation("__raw");
    from->transfer_description.emplace(64, 48, 1, 10);
    from->transfer_description->encoding =
        common::software::BUFFER_ENCODING_RAW10;
    from->transfer_description->ComputeStrides();
    camera_ = pipeline_.AddDmaStage(std::move(from));
    camera_->set_mipi_interface(0);
    auto to = MakeOutputOperation("__raw");
    to->transfer_description.emplace(40, 48, 1, 16);
    memory_ = pipeline_.AddDmaStage(std::move(to));
    FinalizeTestPipeline(&pipeline_);
  }

  // Owns the stages that the two pointers refer to.
  Pipeline pipeline_;
  PipelineStage* camera_;
  PipelineStage* memory_;
};

TEST_F(DirectTransferTest, NeedsNoLineBuffer) {
  CombineDirectTransfers(&pipeline_);
  EXPECT_THAT(camera_->combined_stages(), ElementsAre(memory_));
  EXPECT_THAT(memory_->combined_stages(), ElementsAre(camera_));
  EXPECT_FALSE(pipeline_.buffers()[0]->RequiresLineBuffer());
}

TEST_F(DirectTransferTest, MustLeaveTheBytesAsTheyAre) {
  // As many bytes as before, but in rows of 96 instead of 80.
  memory_->dma_operation()->transfer_description.emplace(48, 40, 1, 16);
  CombineDirectTransfers(&pipeline_);
  EXPECT_THAT(camera_->combined_stages(), ElementsAre());
}

TEST_F(DirectTransferTest, CamerasSendFewRowsAtOnce) {
  StepOptions options = MakeOptions();
  SetTraversalStrides(options, &pipeline_);
  // Comes from the camera's format; the memory transfer takes the 64 of the options.
  EXPECT_EQ(camera_->Stride().x, 192);
  EXPECT_EQ(memory_->Stride().x, 64);
  options.transfer_height = 33;
  // One row more than a MIPI transfer may have. The message names the camera's stage, which was
  // added first.
  EXPECT_DEATH(SetTraversalStrides(options, &pipeline_), "stage0");
}

}  // namespace
}  // namespace korvane
