/*
 * Runs the matcher on a small pipeline of two stages and compares the image regions before and
 * after, with one test for each pass and one for the alignment check. Regions are written as left,
 * right, top, bottom, with inclusive ends. The options in braces are match_boundaries,
 * allow_shifted_dma_stages and cover_input_regions, so tests switch off the passes they do not
 * examine; fitting to outputs has no switch.
 */
#include "korvane/compiler/mapping/access_boundary_matcher.h"

#include <cstdint>
#include <memory>
#include <utility>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/pipeline_runner.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using base::ImageRegion;

// b reads __x one row up and down. Its last row comes with the writer's next
// step, unless b begins earlier.
class AccessBoundaryMatcherTest : public testing::Test {
 protected:
  const ImageRegion& RegionOf(int32_t stage_id) {
    return pipeline_->FindStageById(stage_id)->image_region();
  }
  // Simulates the pipeline anew on each call, so the result reflects the regions as they are at
  // that moment.
  int32_t RowsOfX() {
    PipelineRunner runner(analysis::Dimension::kRows, *pipeline_, {});
    runner.Run();
    return runner
        .GetBufferStats(*pipeline_->FindBufferByProgramBufferName("__x"))
        .min_required_lines;
  }

  // Const applies to the holder only; the tests change the pipeline behind it.
  const TestPipeline pipeline_ = MakeImagePipeline(TwoStages(-1, 1), 48, 128);
};

TEST_F(AccessBoundaryMatcherTest, LetsReadersEndWithTheirWriters) {
  EXPECT_EQ(RowsOfX(), 33);
  AccessBoundaryMatcher({}, pipeline_.get()).Transform();
  EXPECT_EQ(RegionOf(0), (ImageRegion{0, 47, 0, 127}));
  // One row too many is rounded up to 4, and only the top edge moves. Fitting keeps the -4, as it
  // is congruent to itself in steps of 16.
  EXPECT_EQ(RegionOf(1), (ImageRegion{0, 47, -4, 127}));
  EXPECT_LT(RowsOfX(), 33);
}

TEST_F(AccessBoundaryMatcherTest, OnlyFitsStagesToTheirOutputsIfAskedTo) {
  pipeline_->FindStageById(1)->set_image_region({5, 200, 3, 127});
  AccessBoundaryMatcher({false, false, false}, pipeline_.get()).Transform();
  // In steps of 16, the last start at or before 0 is -11 for 5 and -13 for 3, while right drops
  // from 200 to 47.
  EXPECT_EQ(RegionOf(1), (ImageRegion{-11, 47, -13, 127}));
}

TEST_F(AccessBoundaryMatcherTest, CoversWholeInputs) {
  pipeline_->FindBufferByProgramBufferName("__x")->set_image_region(
      {-4, 47, 0, 140});
  // A transfer without an image, which Transform must pass over when it covers inputs.
  auto parameters = std::make_unique<DmaOperation>();
  parameters->name = parameters->output_name = "parameters";
  pipeline_->AddDmaStage(std::move(parameters));
  AccessBoundaryMatcher({false, false, true}, pipeline_.get()).Transform();
  // Left goes one stride of 16 out to reach -4, and bottom goes from 127 to 143 to reach 140.
  EXPECT_EQ(RegionOf(1), (ImageRegion{-16, 47, 0, 143}));
}

TEST_F(AccessBoundaryMatcherTest, RefusesRegionsThatProgramsCannotBeginAt) {
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  pipeline_->FindStageById(1)->program()->SetStartAddressAlignment(
      {4, 4, 2, 0});
  // The matcher has to be made after the alignment is set, because its constructor collects the
  // alignments.
  EXPECT_DEATH(AccessBoundaryMatcher({}, pipeline_.get()).Transform(),
               "Kernel b start address not aligned");
}

}  // namespace
}  // namespace korvane::mapping
