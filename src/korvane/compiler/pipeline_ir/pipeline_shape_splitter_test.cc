/*
 * Checks how SplitPipelineShape cuts images and which input it refuses. TargetShape builds the
 * stage regions for a wanted image size, Split runs them against a pipeline, and Extent turns the
 * protobuf ranges that come back into values that can be compared. HalvingPipeline has a base
 * image of 1280 by 720 and an output of half that size. Refusals must come as an error status, not
 * as a crash.
 */
#include "korvane/compiler/pipeline_ir/pipeline_shape_splitter.h"

#include <cstdint>
#include <limits>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/base/range.h"
#include "korvane/compiler/pipeline_ir/test_pipelines.h"

namespace pipeline_ir {
namespace {

constexpr int32_t kIn = 0, kOut = 1;  // Stages, kIn also a buffer.

// As the graph makes it: nothing but the transfers.
PipelineShape TargetShape(int width, int height) {
  PipelineShape shape;
  const auto set = [&shape](int32_t stage, int width, int height) {
    ImageShape& image = (*shape.mutable_stage_shapes())[stage];
    // Columns are dimension 0 and rows dimension 1, with inclusive ends. A size of 0 gives 0:-1,
    // which the splitter takes for an empty image.
    for (const int size : {width, height}) {
      image.add_dimension()->set_start(0);
      image.mutable_dimension()->rbegin()->set_end(size - 1);
    }
  };
  set(kIn, width, height);
  set(kOut, width / 2, height / 2);
  return shape;
}

util::StatusOr<std::vector<PipelineShape>> Split(const PipelineIr& ir,
                                                 const PipelineShape& target) {
  return SplitPipelineShape(ir.reshape_info(), ir.pipeline_shape(), target);
}

base::Range Extent(const ImageShape& shape, int dimension) {
  return {shape.dimension(dimension).start(), shape.dimension(dimension).end()};
}

TEST(SplitPipelineShapeTest, CutsAWideImageIntoStripes) {
  const PipelineIr ir = HalvingPipeline();
  const auto stripes = Split(ir, TargetShape(3000, 1500));
  ASSERT_TRUE(stripes.ok()) << stripes.status();
  ASSERT_EQ(stripes->size(), 3);
  // The output stripes abut, while the input stripes overlap: output column 512 needs input from 2
  // * 512 - 4 = 1020, and output column 1024 from 2044. The stage's input stays within the image,
  // but its buffer reaches past both edges, from -4 to 3007.
  const struct {
    base::Range in, in_buffer, out;
  } columns[] = {{{0, 1023}, {-4, 1023}, {0, 511}},
                 {{1020, 2047}, {1020, 2047}, {512, 1023}},
                 {{2044, 2999}, {2044, 3007}, {1024, 1499}}};
  for (int i = 0; i < 3; ++i) {
    SCOPED_TRACE(i);
    const PipelineShape& stripe = (*stripes)[i];
    EXPECT_EQ(Extent(stripe.stage_shapes().at(kIn), 0), columns[i].in);
    EXPECT_EQ(Extent(stripe.buffer_shapes().at(kIn), 0), columns[i].in_buffer);
    EXPECT_EQ(Extent(stripe.stage_shapes().at(kOut), 0), columns[i].out);
    EXPECT_EQ(Extent(stripe.buffer_shapes().at(kIn), 1),
              (base::Range{-4, 1503}));
    EXPECT_EQ(Extent(stripe.buffer_shapes().at(kIn), 2), (base::Range{0, 0}));
    // Parameters stay as they are.
    EXPECT_EQ(Extent(stripe.buffer_shapes().at(2), 0), (base::Range{0, 6}));
  }
}

TEST(SplitPipelineShapeTest, ReturnsTheBaseShapeForItsOwnSize) {
  const PipelineIr ir = HalvingPipeline();
  const auto stripes = Split(ir, TargetShape(1280, 720));
  ASSERT_TRUE(stripes.ok()) << stripes.status();
  ASSERT_EQ(stripes->size(), 1);
  // The target has no buffer regions, so those in the result come from the base shape and the
  // calculation, and both must agree with what was compiled. The text also shows which fields are
  // set, so it compares more than the numbers.
  EXPECT_EQ(stripes->front().DebugString(), ir.pipeline_shape().DebugString());
}

// Two results of one group, 100 and 200 columns wide in blocks of 16 and 32:
// both are cut after the same number of blocks.
TEST(SplitPipelineShapeTest, CutsSeedsOfOneGroupAlike) {
  PipelineIr ir;
  auto& info = *ir.mutable_reshape_info();
  PipelineShape target;
  for (const int32_t stage : {0, 1}) {
    (*info.mutable_stage_node_map())[stage].add_entry(stage);
    // No group is set, so both seeds have the same default one.
    auto& seed = *info.add_seed_stage();
    seed.set_stage_id(stage);
    seed.set_split_alignment(16 << stage);
    ImageShape base, image;
    // One pass for the columns and one for the rows: the base images are 64 by 8 and 128 by 16,
    // the target images 100 by 100 and 200 by 200.
    for (const int size : {64, 8}) {
      base.add_dimension()->set_end((size << stage) - 1);
      image.add_dimension()->set_end((100 << stage) - 1);
    }
    (*ir.mutable_pipeline_shape()->mutable_stage_shapes())[stage] = base;
    (*target.mutable_stage_shapes())[stage] = image;
  }
  // Both seeds end in block 6 and are widened to 112 and 224 columns. Over bases of 64 and 128
  // that makes two stripes, with steps of 56 rounded up to 64 and 112 rounded up to 128. The
  // expected end of 199 shows that the widening does not stay in the result.
  const auto stripes = Split(ir, target);
  ASSERT_TRUE(stripes.ok()) << stripes.status();
  ASSERT_EQ(stripes->size(), 2);
  EXPECT_EQ(Extent((*stripes)[0].stage_shapes().at(0), 0),
            (base::Range{0, 63}));
  EXPECT_EQ(Extent((*stripes)[0].stage_shapes().at(1), 0),
            (base::Range{0, 127}));
  EXPECT_EQ(Extent((*stripes)[1].stage_shapes().at(1), 0),
            (base::Range{128, 199}));
}

// As many as the compiler would have made.
TEST(SplitPipelineShapeTest, MakesThousandsOfNarrowStripes) {
  // 2,000,000 columns over a base of 1280 need at least 1563 stripes, which is still below
  // kMaxStripes.
  const auto stripes = Split(HalvingPipeline(), TargetShape(2'000'000, 16));
  ASSERT_TRUE(stripes.ok()) << stripes.status();
  EXPECT_GT(stripes->size(), 1500u);
}

TEST(SplitPipelineShapeTest, RefusesImagesThatNoHostCanMean) {
  const PipelineIr ir = HalvingPipeline();
  EXPECT_FALSE(Split(ir, PipelineShape()).ok());
  EXPECT_FALSE(Split(ir, TargetShape(0, 720)).ok());
  EXPECT_FALSE(Split(ir, TargetShape(1280, -720)).ok());
  constexpr int kMax = std::numeric_limits<int32_t>::max();
  // This width would take more than a million stripes, far above kMaxStripes.
  EXPECT_FALSE(Split(ir, TargetShape(kMax, 720)).ok());
  // Rows are not cut, and this range is not empty, so the refusal has to come from the calculator.
  EXPECT_FALSE(Split(ir, TargetShape(1280, kMax)).ok());

  // Results far beside the image.
  PipelineShape target = TargetShape(1280, 720);
  auto& columns = *(*target.mutable_stage_shapes())[kOut].mutable_dimension(0);
  // Eleven columns are neither empty nor too many; their position is what must be refused.
  columns.set_start(kMax - 10);
  columns.set_end(kMax);
  EXPECT_FALSE(Split(ir, target).ok());
}

TEST(SplitPipelineShapeTest, RefusesScalesBelowOne) {
  // The smallest int32_t is among them because its negation does not fit the type.
  for (const int32_t scale : {0, -2, std::numeric_limits<int32_t>::min()}) {
    PipelineIr ir = HalvingPipeline();
    ir.mutable_reshape_info()
        ->mutable_edge(2)
        ->mutable_coordinate_parameters()
        ->mutable_dimension(0)
        ->set_scale(scale);
    EXPECT_FALSE(Split(ir, TargetShape(1280, 720)).ok()) << scale;
  }
}

TEST(SplitPipelineShapeTest, RefusesPipelinesWithoutSeeds) {
  PipelineIr ir = HalvingPipeline();
  ir.mutable_reshape_info()->clear_seed_stage();
  EXPECT_FALSE(Split(ir, TargetShape(1280, 720)).ok());
}

}  // namespace
}  // namespace pipeline_ir
