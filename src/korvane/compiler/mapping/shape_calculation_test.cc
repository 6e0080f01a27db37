/*
 * Calculates the shape of two stages in a row, for a whole image of 80 x 64 pixels and for a part
 * of it. The fixture sets the part through the output transfer, and the tests read the regions by
 * stage id.
 */
#include "korvane/compiler/mapping/shape_calculation.h"

#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using base::ImageRegion;

class ShapeCalculationTest : public testing::Test {
 protected:
  // Members are initialized before this body runs, so the pipeline already exists here.
  ShapeCalculationTest() { SetOutput({0, 79, 0, 63}); }

  void SetOutput(const ImageRegion& region) {
    for (const PipelineStage* stage : pipeline_->dma_stages()) {
      DmaOperation& transfer = *stage->dma_operation();
      // The input is the whole image whatever part of the output is asked for.
      if (stage->IsInputDmaStage()) {
        transfer.buffer.emplace(80, 64, 1, 16);
        continue;
      }
      transfer.origin = {static_cast<int32_t>(region.left),
                         static_cast<int32_t>(region.top)};
      transfer.buffer.emplace(region.GetWidth(), region.GetHeight(), 1, 16);
    }
  }
  const ImageRegion& RegionOf(int32_t stage_id) const {
    return pipeline_->FindStageById(stage_id)->image_region();
  }

  const TestPipeline pipeline_ =
      MakeImagePipeline(SumStage("a", {{"__in", -1, 1}}, "__x") +
                            SumStage("b", {{"__x", -1, 1}}, "__out"),
                        80, 64);
};

TEST_F(ShapeCalculationTest, LetsReadersBeginEarlierIfAskedTo) {
  translation::TranslatorOptions options;
  CalculateShape(options, pipeline_.get());
  EXPECT_LT(RegionOf(1).top, RegionOf(0).top);
  // The same pipeline is calculated anew, and the last stage returns to exactly the output's
  // region.
  options.match_boundaries = false;
  CalculateShape(options, pipeline_.get());
  EXPECT_EQ(RegionOf(1), (ImageRegion{0, 79, 0, 63}));
}

TEST_F(ShapeCalculationTest, KeepsPartsOfAnImageOnItsGrid) {
  CalculateShape({}, pipeline_.get());
  // Has to be taken before the next calculation, which overwrites the regions in the pipeline.
  const PipelineShape whole(*pipeline_);
  SetOutput({36, 67, 0, 63});
  CalculateShapeLike(whole, {}, pipeline_.get());
  for (const int32_t id : {0, 1}) {
    const ImageRegion& original = whole.stages().at(id);
    // The part begins at 36, and both stages go back to column 32. Their right ends must still
    // reach 67.
    EXPECT_EQ(RegionOf(id).left, 32);
    EXPECT_EQ((RegionOf(id).top - original.top) % 16, 0);
    EXPECT_GE(RegionOf(id).right, 67);
  }
}

}  // namespace
}  // namespace korvane::mapping
