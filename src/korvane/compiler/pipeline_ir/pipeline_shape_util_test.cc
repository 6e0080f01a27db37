/*
 * Pins down the arithmetic of SplitRangeEvenly with worked ranges, and checks that
 * PipelineShapesEqual notices changes to bounds, dimensions and ids.
 */
#include "korvane/compiler/pipeline_ir/pipeline_shape_util.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/pipeline_ir/test_pipelines.h"

namespace pipeline_ir {
namespace {

TEST(SplitRangeEvenlyTest, CutsAtMultiplesOfTheAlignment) {
  EXPECT_THAT(SplitRangeEvenly({0, 99}, 3, 8),
              testing::ElementsAre(base::Range{0, 39}, base::Range{40, 79},
                                   base::Range{80, 99}));
}

TEST(SplitRangeEvenlyTest, RepeatsTheLastBlockInsteadOfEmptyPieces) {
  // The step is 48 / 4 = 12, rounded up to 16, so three pieces already cover the range and the
  // fourth repeats the last.
  EXPECT_THAT(SplitRangeEvenly({0, 47}, 4, 16),
              testing::ElementsAre(base::Range{0, 15}, base::Range{16, 31},
                                   base::Range{32, 47}, base::Range{32, 47}));
  // A range shorter than one block cannot be cut, so both pieces are the whole range.
  EXPECT_THAT(SplitRangeEvenly({16, 19}, 2, 16),
              testing::ElementsAre(base::Range{16, 19}, base::Range{16, 19}));
}

TEST(PipelineShapesEqualTest, NoticesEveryDifference) {
  const PipelineShape shape = HalvingPipeline().pipeline_shape();
  EXPECT_TRUE(PipelineShapesEqual(shape, shape));

  PipelineShape wider = shape;
  (*wider.mutable_buffer_shapes())[0].mutable_dimension(0)->set_end(1280);
  EXPECT_FALSE(PipelineShapesEqual(shape, wider));

  PipelineShape flatter = shape;
  (*flatter.mutable_stage_shapes())[0].mutable_dimension()->RemoveLast();
  EXPECT_FALSE(PipelineShapesEqual(shape, flatter));

  // The number of stages stays the same here, so comparing sizes is not enough; the ids have to be
  // looked up.
  PipelineShape renumbered = shape;
  (*renumbered.mutable_stage_shapes())[9] = shape.stage_shapes().at(0);
  renumbered.mutable_stage_shapes()->erase(0);
  EXPECT_FALSE(PipelineShapesEqual(shape, renumbered));
  EXPECT_FALSE(PipelineShapesEqual(renumbered, shape));
}

}  // namespace
}  // namespace pipeline_ir
