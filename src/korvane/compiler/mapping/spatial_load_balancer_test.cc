/*
 * Compares the number of copies with what each shared resource allows, then looks at the pipeline
 * that comes out of the copying. Expected factors follow from integer divisions for three stages
 * with one input and one output. The later tests count stages and readers to see which buffers
 * were shared and which were copied.
 */
#include "korvane/compiler/mapping/spatial_load_balancer.h"

#include <memory>
#include <string>
#include <utility>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/image_region_calculator.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using base::ImageRegion;
using testing::HasSubstr;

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
  // With three stages, 8 processors give 8 / 3 = 2 and 16 give 5. Twelve would give 4, but 4
  // channels leave (4 - 1) / 1 = 3 with a shared input and 4 / 2 = 2 with a copied one. Ten
  // columns can't be cut into 4 stripes, only into 3.
  const FactorCase kCases[] = {
      {8, 16, 48, false, 2},  // Processors.
      {16, 16, 640, false, 5},
      {12, 4, 640, false, 3},  // Channels.
      {12, 4, 640, true, 2},
      {12, 16, 10, false, 3},  // Stripes of whole blocks.
  };
  for (const FactorCase& c : kCases) {
    const util::StatusOr<int64_t> factor = FindMaxCloneFactor(
        *MakePipeline(c.width),
        *MakeRingTarget(c.num_processors, c.num_channels), c.clone_dma_inputs);
    ASSERT_TRUE(factor.ok()) << factor.status();
    EXPECT_EQ(*factor, c.factor)
        << c.num_processors << " processors, width " << c.width;
  }
}

// Twelve processors have room for four copies of the stages, but not for the
// twelve readers of their input.
TEST(FindMaxCloneFactorTest, DependsOnHowManyCanReadAnInput) {
  const TestPipeline pipeline =
      MakeImagePipeline(SumStage("a", {{"__in"}}, "__a") +
                            SumStage("b", {{"__in"}, {"__a"}}, "__b") +
                            SumStage("c", {{"__in"}, {"__b"}}, "__out"),
                        640, 64);
  // Processors alone would give 12 / 3 = 4. Readers hold the first chip to 2, while the second can
  // spread them over two line buffers.
  for (const auto& [chip, factor] :
       {std::pair(kLargePelmar, 2), std::pair(kMirlox, 4)}) {
    const std::unique_ptr<IpuTarget> target =
        MakeWholeTarget(DescribeIpu(chip));
    EXPECT_EQ(*FindMaxCloneFactor(*pipeline, *target, false), factor)
        << NameOfChip(chip);
  }
}

TEST(FindMaxCloneFactorTest, EveryStageNeedsAPlace) {
  const TestPipeline pipeline = MakePipeline(640);
  // The message is copied into a string, since the status it belongs to is gone when the lambda
  // returns.
  const auto find_error = [&pipeline](int num_processors, int num_channels) {
    return std::string(
        FindMaxCloneFactor(*pipeline,
                           *MakeRingTarget(num_processors, num_channels), false)
            .status()
            .message());
  };
  // 2 / 3 rounds down to no processor for a stage.
  EXPECT_THAT(find_error(2, 16), HasSubstr("More stages than"));
  // The input takes the only channel and leaves (1 - 1) / 1 = 0 for the result.
  EXPECT_THAT(find_error(8, 1), HasSubstr("More dma channels are required"));
}

TEST(BalanceSpatialLoadTest, EveryCopyGetsItsColumns) {
  const TestPipeline pipeline = MakePipeline(48);
  // The 0 asks for as many as possible, here 8 / 3 = 2, so one copy of each stage is added.
  ASSERT_TRUE(
      BalanceSpatialLoad(*MakeRingTarget(8, 16), 0, false, pipeline.get())
          .ok());
  ASSERT_EQ(pipeline->compute_stages().size(), 6u);
  // Regions are worked out after the copying, so that each copy gets its share of the 48 columns.
  ImageRegionCalculator({}, pipeline.get()).Calculate();
  const PipelineStage& first = *pipeline->FindStageById(2);
  const PipelineStage& copy = *pipeline->compute_stages().back();
  EXPECT_EQ(first.image_region(), (ImageRegion{0, 23, 0, 63}));
  EXPECT_EQ(copy.image_region(), (ImageRegion{24, 47, 0, 63}));
  // Images from memory are shared, those between stages are not.
  const PipelineBuffer& input =
      *pipeline->FindBufferByProgramBufferName("__in");
  // The readers are one stage and its copy.
  EXPECT_EQ(input.readers().size(), 2u);
  EXPECT_NE(first.input_buffers().front(), copy.input_buffers().front());
}

TEST(BalanceSpatialLoadTest, CopiesInputsIfAskedTo) {
  const TestPipeline pipeline = MakePipeline(48);
  ASSERT_TRUE(
      BalanceSpatialLoad(*MakeRingTarget(16, 16), 2, true, pipeline.get())
          .ok());
  EXPECT_EQ(pipeline->compute_stages().size(), 6u);
  PipelineBuffer& input = *pipeline->FindBufferByProgramBufferName("__in");
  EXPECT_EQ(input.readers().size(), 1u);
  // One transfer fills both the buffer and its copy.
  EXPECT_EQ(input.GetUniqueWriter()->output_buffers().size(), 2u);
}

TEST(BalanceSpatialLoadTest, SumsOfTheWholeImageAllowNoCopies) {
  const TestPipeline pipeline = MakePipeline(48);
  pipeline->FindBufferByProgramBufferName("__out")->set_kind(
      PipelineBuffer::ACCUMULATOR);
  // Asks for two and gets one, without an error.
  const util::Status status =
      BalanceSpatialLoad(*MakeRingTarget(8, 16), 2, false, pipeline.get());
  ASSERT_TRUE(status.ok()) << status;
  EXPECT_EQ(pipeline->compute_stages().size(), 3u);
}

}  // namespace
}  // namespace korvane::mapping
