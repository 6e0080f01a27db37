/*
 * Runs a pipeline of two stages over an image of 64 by 48, where "__in" and "__out" are
 * transferred and "__x" lies between the programs. The tests vary which regions the programs name,
 * and expect either the regions that result or the message with which the process ends.
 */
#include "korvane/compiler/mapping/manual_image_regions.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using base::ImageRegion;

class ManualImageRegionsTest : public testing::Test {
 protected:
  ManualImageRegionsTest() {
    // Each death test then runs the test anew in a child process, instead of going on from a fork.
    testing::FLAGS_gtest_death_test_style = "threadsafe";
  }

  // Has to be declared before the two programs, which are looked up in it.
  const TestPipeline pipeline_ = MakeImagePipeline(TwoStages(), 64, 48);
  Program* const a_ = pipeline_->FindStageById(0)->program();
  Program* const b_ = pipeline_->FindStageById(1)->program();
};

TEST_F(ManualImageRegionsTest, ComeFromProgramsAndTransfers) {
  // Wider than the image by 4 on either side, and the same in both programs.
  a_->AddManualBufferImageRegion("__x", {-4, 67, 0, 47});
  b_->AddManualBufferImageRegion("__x", {-4, 67, 0, 47});
  ApplyManualImageRegions(false, pipeline_.get());
  const auto region = [this](const char* buffer) {
    return pipeline_->FindBufferByProgramBufferName(buffer)->image_region();
  };
  EXPECT_EQ(region("__x"), (ImageRegion{-4, 67, 0, 47}));
  EXPECT_EQ(region("__in"), (ImageRegion{0, 63, 0, 47}));
  EXPECT_EQ(pipeline_->FindStageById(0)->image_region(),
            (ImageRegion{0, 0, 0, 0}));
}

TEST_F(ManualImageRegionsTest, MustBeCompleteAndAgree) {
  // The process that dies is a child, so the pipeline here is unchanged by it and the regions add
  // up from step to step.
  const auto apply = [this] {
    ApplyManualImageRegions(false, pipeline_.get());
  };
  EXPECT_DEATH(apply(), "Stage program does not have buffer region override");
  a_->AddManualBufferImageRegion("__in", {0, 63, 0, 47});
  b_->AddManualBufferImageRegion("__out", {0, 63, 0, 47});
  EXPECT_DEATH(apply(), "all buffers must specify .* __x does not have one");
  a_->AddManualBufferImageRegion("__x", {0, 63, 0, 47});
  // Ends at 40 rather than 47, so the second stage contradicts the first.
  b_->AddManualBufferImageRegion("__x", {0, 63, 0, 40});
  EXPECT_DEATH(apply(), "Inconsistent manual image region override");
}

TEST_F(ManualImageRegionsTest, MustFitTheTransfers) {
  a_->AddManualBufferImageRegion("__x", {0, 63, 0, 47});
  b_->AddManualBufferImageRegion("__x", {0, 63, 0, 47});
  // Only one program names it, so the conflict shows up when the transfer brings 0:63.
  b_->AddManualBufferImageRegion("__out", {0, 31, 0, 47});
  EXPECT_DEATH(ApplyManualImageRegions(false, pipeline_.get()),
               "Found inconsistent manual region override for __out: ");
}

}  // namespace
}  // namespace korvane::mapping
