/*
 * Tests a stage's view of its neighbours, its buffers, its steps and its kind, on a small pipeline
 * in which halve_ feeds add_ through mid_, with transfers at both ends.
 */
#include "korvane/compiler/representation/pipeline_stage.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/test_pipelines.h"

namespace korvane {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

class PipelineStageTest : public testing::Test {
 protected:
  const TestPipeline pipeline_ = MakeTestPipeline();
  PipelineStage* const halve_ = pipeline_->stages()[0];
  PipelineStage* const add_ = pipeline_->stages()[1];
  PipelineStage* const input_ = pipeline_->stages()[2];
  PipelineStage* const output_ = pipeline_->stages()[3];
  PipelineBuffer* const mid_ = pipeline_->buffers()[0];
};

TEST_F(PipelineStageTest, KnowsItsNeighbours) {
  // The order is that of the inputs of add_, not that of the stage ids alone.
  EXPECT_THAT(add_->ProducerStages(),
              ElementsAre(halve_, pipeline_->stages()[4]));
  EXPECT_THAT(add_->ConsumerStages(), ElementsAre(output_));
  EXPECT_TRUE(output_->DependsOn(input_));
  EXPECT_FALSE(input_->DependsOn(output_));
  EXPECT_TRUE(input_->FeedsInto(output_));
  EXPECT_THAT(halve_->OutputBuffersReadBy(add_), ElementsAre(mid_));
  // Makes halve_ a reader of its own output.
  mid_->ConnectReader(halve_);
  EXPECT_THAT(halve_->ConsumerStages(), ElementsAre(add_)) << "Without itself";
}

TEST_F(PipelineStageTest, DisconnectingTakesOutEveryOccurrence) {
  // A second entry on the stage's side only; one removal has to take out both.
  halve_->AddOutputBuffer(mid_);
  halve_->RemoveOutputBuffer(mid_);
  EXPECT_THAT(halve_->output_buffers(), IsEmpty());
  EXPECT_DEATH(halve_->RemoveOutputBuffer(mid_), "stage0 writes no buffer0");
}

TEST_F(PipelineStageTest, GoesOverItsImageInSteps) {
  halve_->program()->set_traversal_method(
      {TraversalMethod::FIXED_RASTER_SCAN, 16, 4});
  EXPECT_EQ(halve_->IterationCount().x, 0) << "No image";
  // Bounds are inclusive: 40 columns in steps of 16 and 10 rows in steps of 4 both round up from
  // 2.5 to 3.
  halve_->set_image_region({-8, 31, 0, 9});
  EXPECT_EQ(halve_->IterationCount().x, 3);
  EXPECT_EQ(halve_->IterationCount().y, 3);
  EXPECT_EQ(halve_->FirstIterationRegion(), (base::ImageRegion{-8, 7, 0, 3}));
  const BufferSize size =
      halve_->IterationSizeInBuffer(*halve_->input_buffers()[0]);
  // The program reads its input at twice the scale, so a step of 16 by 4 takes 32 by 8.
  EXPECT_EQ(size.width, 32);
  EXPECT_EQ(size.height, 8);
}

TEST_F(PipelineStageTest, KindsHaveDifferentParts) {
  EXPECT_TRUE(input_->IsInputDmaStage());
  EXPECT_TRUE(output_->IsOutputDmaStage());
  // CHECK prints its condition, so the same text matches both `!IsDmaStage()` here and
  // `IsDmaStage()` in the next line.
  EXPECT_DEATH(input_->program(), "IsDmaStage");
  EXPECT_DEATH(halve_->dma_operation(), "IsDmaStage");
  EXPECT_DEATH(input_->mipi_interface(), "IsMipiDmaStage");
  input_->set_mipi_interface(1);
  EXPECT_EQ(input_->mipi_interface(), 1);
}

TEST_F(PipelineStageTest, ProgramsMayUpdateTheirInputsThemselves) {
  // A transfer needs no property for this, while a program has to list the buffer's name.
  EXPECT_TRUE(output_->IsInputBufferImplicitlyUpdated(pipeline_->buffers()[2]));
  EXPECT_FALSE(add_->IsInputBufferImplicitlyUpdated(mid_));
  add_->program()->properties().SetStringProperty(
      kImplicitUpdateInputBufferList, {"__mid"});
  EXPECT_TRUE(add_->IsInputBufferImplicitlyUpdated(mid_));
}

}  // namespace
}  // namespace korvane
