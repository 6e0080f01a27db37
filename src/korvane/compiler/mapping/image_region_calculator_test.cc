/*
 * Runs the calculator on small pipelines and compares the regions it leaves on buffers and stages,
 * then checks two of its free functions directly. The pipelines come from shared helpers and are
 * changed before Calculate(), for instance with padding, another origin or a cloned output.
 * Regions are written as left, right, top and bottom, with both ends included.
 */
#include "korvane/compiler/mapping/image_region_calculator.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using base::ImageRegion;
using common::hardware::PaddingMethod;

const ImageRegion& RegionOf(const TestPipeline& pipeline,
                            const std::string& buffer) {
  return pipeline->FindBufferByProgramBufferName(buffer)->image_region();
}

// Stage b reads two rows up and down, so __x needs -2 to 51, and its start is rounded to -4. Stage
// a would read __in from -3 to 52, but the transfer brings no more than 0 to 49.
TEST(ImageRegionCalculatorTest, StagesCoverWhatTheNextOnesRead) {
  const TestPipeline pipeline =
      MakeImagePipeline(SumStage("a", {{"__in", -1, 1}}, "__x") +
                            SumStage("b", {{"__x", -2, 2}}, "__out"),
                        100, 50);
  ImageRegionCalculator({}, pipeline.get()).Calculate();
  EXPECT_EQ(RegionOf(pipeline, "__out"), (ImageRegion{0, 99, 0, 49}));
  EXPECT_EQ(RegionOf(pipeline, "__x"), (ImageRegion{0, 99, -4, 51}));
  EXPECT_EQ(RegionOf(pipeline, "__in"), (ImageRegion{0, 99, 0, 49}));
  EXPECT_EQ(pipeline->FindStageById(0)->image_region(),
            (ImageRegion{0, 99, -4, 51}));
}

// The origin of 6 and 3 is rounded down to 4 and 0, while the ends stay at 6 + 100 - 1 = 105 and 3
// + 50 - 1 = 52.
TEST(ImageRegionCalculatorTest, TransfersBeginAtWholeBlocks) {
  const TestPipeline pipeline =
      MakeImagePipeline(SumStage("a", {{"__in"}}, "__out"), 100, 50);
  for (PipelineStage* stage : pipeline->dma_stages()) {
    stage->dma_operation()->origin = {6, 3};
  }
  ImageRegionCalculator({}, pipeline.get()).Calculate();
  EXPECT_EQ(pipeline->dma_stages().front()->image_region(),
            (ImageRegion{4, 105, 0, 52}));
}

// Two outputs that the stage reads back lead to each other.
TEST(ImageRegionCalculatorTest, EndsWhereAStageReadsItsOwnOutputs) {
  const TestPipeline pipeline =
      MakeImagePipeline(SumStage("a", {{"__in"}}, "__x") +
                            SumStage("b", {{"__x"}, {"__in"}}, "__out"),
                        48, 64);
  PipelineStage* const stage = pipeline->FindStageById(1);
  // Copied from __out so that both outputs are accessed in the same way and should get the same
  // region.
  ProgramBuffer extra = *stage->program()->FindBuffer("__out");
  extra.name = "__extra";
  stage->program()->AddBuffer(extra);
  PipelineBuffer* const buffer =
      pipeline->AddBuffer("__extra", PipelineBuffer::ACCUMULATOR);
  // Two such buffers are needed: one that is read back by itself is skipped as its own input, but
  // a pair leads from one to the other and back, which the path must stop.
  buffer->ConnectWriter(stage);
  buffer->ConnectReader(stage);
  pipeline->FindBufferByProgramBufferName("__out")->ConnectReader(stage);
  ImageRegionCalculator({}, pipeline.get()).Calculate();
  EXPECT_EQ(RegionOf(pipeline, "__extra"), (ImageRegion{0, 47, 0, 63}));
  EXPECT_EQ(RegionOf(pipeline, "__x"), (ImageRegion{0, 47, 0, 63}));
}

// The second stage reads two rows beyond the image on either side. Since __x is written by a
// compute stage, its padding must bring a region, and the need is cut to that.
TEST(ImageRegionCalculatorTest, PaddedImagesEndAtTheirEdge) {
  const TestPipeline pipeline = MakeImagePipeline(TwoStages(-2, 2), 48, 64);
  pipeline->FindBufferByProgramBufferName("__x")->set_padding(
      {PaddingMethod::MIRROR_IMAGE, 0, {0, 47, 0, 63}});
  ImageRegionCalculator({}, pipeline.get()).Calculate();
  EXPECT_EQ(RegionOf(pipeline, "__x"), (ImageRegion{0, 47, 0, 63}));
}

// A stripe may read nothing but what lies beside the image.
TEST(ImageRegionCalculatorTest, PaddedImagesEndAtTheirEdgeForEachStripe) {
  const TestPipeline pipeline = MakeImagePipeline(TwoStages(-2, 2), 48, 64);
  PipelineBuffer* const padded = pipeline->FindBufferByProgramBufferName("__x");
  // The stripe covers columns 32 to 79, all to the right of the padded image. Its 48 columns are
  // more than the 32 there are, so the region moved in is the whole width.
  padded->set_padding({PaddingMethod::PERIODIC, 1, {0, 31, 0, 63}});
  for (PipelineStage* stage : pipeline->dma_stages()) {
    stage->dma_operation()->origin = {32, 0};
  }
  ImageRegionCalculator({}, pipeline.get()).Calculate();
  EXPECT_EQ(padded->image_region(), (ImageRegion{0, 31, 0, 63}));
}

// Above its first row is its last one, which nobody else may need.
TEST(ImageRegionCalculatorTest, RepeatedImagesAreWhole) {
  // Output rows 0 to 63 read rows -2 to 61. Cutting these to the image would leave out rows 62 and
  // 63, which are what -2 and -1 show.
  const TestPipeline pipeline =
      MakeImagePipeline(SumStage("a", {{"__in", -2, -2}}, "__out"), 48, 64);
  pipeline->FindBufferByProgramBufferName("__in")->set_padding(
      {PaddingMethod::PERIODIC, 0, {}});
  ImageRegionCalculator({}, pipeline.get()).Calculate();
  EXPECT_EQ(RegionOf(pipeline, "__in"), (ImageRegion{0, 47, 0, 63}));
}

// Half of 640 is 320, yet the parts meet at 336: the place of the seam depends on the chosen
// boundary as well as on the width. Together they cover each column once.
TEST(ImageRegionCalculatorTest, CopiesShareTheTransfer) {
  const TestPipeline pipeline =
      MakeImagePipeline(SumStage("a", {{"__in"}}, "__out"), 640, 64);
  PipelineStage* const stage = pipeline->FindStageById(0);
  PipelineBuffer* const output =
      pipeline->FindBufferByProgramBufferName("__out");
  PipelineBuffer* const copy = pipeline->CloneBuffer(output);
  copy->ConnectWriter(stage);
  copy->ConnectReader(output->GetUniqueReader());
  // The original has to be marked too, because the calculator checks all buffers that share a
  // transfer.
  output->set_is_cloned(true);
  copy->set_is_cloned(true);
  ImageRegionCalculator({}, pipeline.get()).Calculate();
  EXPECT_EQ(output->GetUniqueReader()->dma_operation()->split_width, 320);
  EXPECT_EQ(output->image_region(), (ImageRegion{0, 335, 0, 63}));
  EXPECT_EQ(copy->image_region(), (ImageRegion{336, 639, 0, 63}));
}

TEST(StageRegionForOutputTest, LeavesOutSkippedPixels) {
  // The death test below then runs in a fresh process that starts the test anew, instead of in a
  // bare fork.
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  const TestPipeline pipeline =
      MakeImagePipeline(SumStage("a", {{"__in"}}, "__out"), 48, 64);
  const PipelineStage& stage = *pipeline->FindStageById(0);
  stage.program()->properties().SetStringProperty(
      "__translator_option_skip_output_pixels", {"__out:8:2"});
  PipelineBuffer* const output =
      pipeline->FindBufferByProgramBufferName("__out");
  // Skipping 8 columns and 2 rows turns -8 into 0 and -6 into -4; the right and bottom ends stay.
  output->set_image_region({-8, 47, -6, 63});
  EXPECT_EQ(StageRegionForOutput(stage, *output), (ImageRegion{0, 47, -4, 63}));
  // Here -3 + 8 would be 5, so pixels inside the image would be skipped, which the check refuses.
  output->set_image_region({-3, 47, -6, 63});
  EXPECT_DEATH(StageRegionForOutput(stage, *output), "__out");
}

// In turn: a region left of the target, one right of it, one that overlaps it, and one that shares
// columns but no rows. The second ends at -10 and keeps its 10 columns, so it begins at -19. The
// last gets the whole target.
TEST(MoveIntoTest, KeepsTheSizeAsFarAsItCan) {
  const ImageRegion region = {0, 9, 0, 9};
  EXPECT_EQ(MoveInto({20, 99, 0, 9}, region), (ImageRegion{20, 29, 0, 9}));
  EXPECT_EQ(MoveInto({-50, -10, 0, 9}, region), (ImageRegion{-19, -10, 0, 9}));
  EXPECT_EQ(MoveInto({5, 99, 5, 9}, region), (ImageRegion{5, 9, 5, 9}));
  EXPECT_EQ(MoveInto({5, 99, 20, 29}, region), (ImageRegion{5, 99, 20, 29}));
}

}  // namespace
}  // namespace korvane::mapping
