#include "korvane/compiler/mapping/spatial_load_balancer.h"

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/image_region_calculator.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using base::ImageRegion;

// Three stages, whose result is that wide.
TestPipeline MakePipeline(int32_t width) {
  return MakeImagePipeline(SumStage("a", {{"__in"}}, "__a") +
                               SumStage("b", {{"__a"}}, "__b") +
                               SumStage("c", {{"__a"}, {"__b"}}, "__out"),
                           width, 64);
}

struct FactorCase {
  int num_processors, num_channels;
  int32_t width;
  bool clone_dma_inputs;
  int64_t factor;
};

TEST(FindMaxCloneFactorTest, DependsOnWhatCopiesShare) {
  const FactorCase kCases[] = {
      {8, 16, 48, false, 2},  // Processors.
      {16, 16, 640, false, 5},
      {12, 4, 640, false, 3},  // Channels.
      {12, 4, 640, true, 2},
      {12, 16, 10, false, 3},  // Stripes of whole blocks.
  };
  for (const FactorCase& c : kCases) {
    EXPECT_EQ(
        FindMaxCloneFactor(*MakePipeline(c.width),
                           *MakeRingTarget(c.num_processors, c.num_channels),
                           c.clone_dma_inputs),
        c.factor)
        << c.num_processors << " processors, width " << c.width;
  }
}

TEST(BalanceSpatialLoadTest, EveryCopyGetsItsColumns) {
  const TestPipeline pipeline = MakePipeline(48);
  BalanceSpatialLoad(*MakeRingTarget(8, 16), 0, false, pipeline.get());
  ASSERT_EQ(pipeline->compute_stages().size(), 6u);
  ImageRegionCalculator({}, pipeline.get()).Calculate();
  const PipelineStage& first = *pipeline->FindStageById(2);
  const PipelineStage& copy = *pipeline->compute_stages().back();
  EXPECT_EQ(first.image_region(), (ImageRegion{0, 23, 0, 63}));
  EXPECT_EQ(copy.image_region(), (ImageRegion{24, 47, 0, 63}));
  // Images from memory are shared, those between stages are not.
  const PipelineBuffer& input =
      *pipeline->FindBufferByProgramBufferName("__in");
  EXPECT_EQ(input.readers().size(), 2u);
  EXPECT_NE(first.input_buffers().front(), copy.input_buffers().front());
}

TEST(BalanceSpatialLoadTest, CopiesInputsIfAskedTo) {
  const TestPipeline pipeline = MakePipeline(48);
  BalanceSpatialLoad(*MakeRingTarget(16, 16), 2, true, pipeline.get());
  EXPECT_EQ(pipeline->compute_stages().size(), 6u);
  PipelineBuffer& input = *pipeline->FindBufferByProgramBufferName("__in");
  EXPECT_EQ(input.readers().size(), 1u);
  EXPECT_EQ(input.GetUniqueWriter()->output_buffers().size(), 2u);
}

}  // namespace
}  // namespace korvane::mapping
