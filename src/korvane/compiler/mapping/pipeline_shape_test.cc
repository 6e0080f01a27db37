/*
 * Tests that shapes go over from one pipeline to another, that merged shapes grow, that sliding
 * sizes get their offset, and that mappings print their places. The tests share a fixture with one
 * compute stage on a 48 by 64 image, whose buffers start as full-width ones with 16 rows.
 */
#include "korvane/compiler/mapping/pipeline_shape.h"

#include <sstream>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/mapper_selection.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using base::ImageRegion;
using common::hardware::LineBufferSize;
using common::hardware::MAPPING_FULLWIDTH;
using common::hardware::MAPPING_SLIDING;
using testing::HasSubstr;

class PipelineShapeTest : public testing::Test {
 protected:
  // Members are initialised before this body runs, so the pipeline exists although it is declared
  // below.
  PipelineShapeTest() {
    for (PipelineBuffer* buffer : pipeline_->buffers()) {
      buffer->set_preferred_size({MAPPING_FULLWIDTH, /*fb_rows=*/16});
    }
  }

  const TestPipeline pipeline_ =
      MakeImagePipeline(SumStage("a", {{"__in"}}, "__out"), 48, 64);
};

TEST_F(PipelineShapeTest, GoesOverToAnotherPipeline) {
  const PipelineShape shape(*pipeline_);
  const TestPipeline other =
      MakeImagePipeline(SumStage("a", {{"__in"}}, "__out"), 640, 480);
  // Both pipelines have the same stages and thus the same ids. The region of the 640 by 480 image
  // gives way to the recorded one.
  shape.ApplyTo(/*with_sizes=*/true, other.get());
  EXPECT_EQ(other->stages()[0]->image_region(), (ImageRegion{0, 47, 0, 63}));
  EXPECT_EQ(other->buffers()[0]->preferred_size().fb_rows, 16);
  std::ostringstream text;
  text << shape;
  EXPECT_THAT(text.str(), HasSubstr("PipelineShape: \n  0 : (0,47:0,63)\n"));
}

TEST_F(PipelineShapeTest, GrowsToServeBoth) {
  PipelineShape shape(*pipeline_);
  PipelineShape other = shape;
  // Stage 0 is now invalid on this side and has to take the other region unchanged.
  shape.stages()[0] = {};
  other.stages()[1] = {-4, 10, 8, 100};
  other.buffers()[0].size.fb_rows = 32;
  other.buffers()[0].region = {0, 15, 0, 15};  // Smaller all the same.
  other.buffers()[1].size.fb_rows = 32;
  shape.Merge(other);
  EXPECT_EQ(shape.stages()[0], (ImageRegion{0, 47, 0, 63}));
  EXPECT_EQ(shape.stages()[1], (ImageRegion{-4, 47, 0, 100}));
  // In buffer 0, 32 rows of 16 columns take fewer bytes than 16 rows of 48, so its own shape
  // stays. Buffer 1 differs in its rows alone and grows.
  EXPECT_EQ(shape.buffers()[0].size.fb_rows, 16);
  EXPECT_EQ(shape.buffers()[1].size.fb_rows, 32);
}

TEST_F(PipelineShapeTest, SlidingSizesFindTheirOffset) {
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  LineBufferSize sliding = {MAPPING_SLIDING, /*fb_rows=*/0};
  sliding.sb_rows = 12;
  sliding.sb_cols = 32;
  ApplyBufferSizes({{0, sliding}, {1, {MAPPING_FULLWIDTH, 4}}},
                   pipeline_.get());
  EXPECT_EQ(pipeline_->buffers()[0]->preferred_size().fb_offset, -4);
  // Without columns the size is invalid. Buffer 0 comes first, so the message names it.
  sliding.sb_cols = 0;
  EXPECT_DEATH(ApplyBufferSizes({{0, sliding}, {1, sliding}}, pipeline_.get()),
               "buffer0");
}

TEST_F(PipelineShapeTest, MappingsTellPlacesAndChannels) {
  common::hardware::IpuDescription ipu;
  ipu.num_stencil_processors = 4;
  ipu.num_line_buffer_pools = 5;
  ipu.noc_desc = std::make_unique<common::hardware::BidirRingNocDescription>(5);
  const auto target =
      IpuTarget::Create(ipu, {{1, 2, 3, 4}, {0, 1, 2, 3, 4}, {0, 1, 2}, {}});
  // Stages are mapped first, then channels allocated, and only then can PipelineMapping read both.
  ASSERT_TRUE(
      CreatePipelineMapper(pipeline_.get(), target.get(), {})->Map().ok());
  ASSERT_TRUE(target->dma_node()->AllocateChannels().ok());
  std::ostringstream text;
  text << PipelineMapping(*pipeline_);
  EXPECT_THAT(text.str(), HasSubstr("  stage0 -> stp1\n"
                                    "  stage1 -> dma channels 0\n"
                                    "  stage2 -> dma channels 1\n"
                                    "  buffer0.0 -> ["));
  // The target is destroyed before the fixture's pipeline, so the mapping is undone while both
  // exist.
  target->ClearMapping();
}

}  // namespace
}  // namespace korvane::mapping
