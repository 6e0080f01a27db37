/*
 * Checks the cutting of output images into stripes, with good widths and bad ones, and the sharing
 * of one size among copies of a buffer. The tests of SplitOutputs need only transfer descriptions,
 * made by Output, and some compare regions by name through RegionsOf. The test of JoinShapes needs
 * a real pipeline, whose stage is first cloned on a ring target.
 */
#include "korvane/compiler/mapping/striping.h"

#include <cstdint>
#include <set>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/compiler/mapping/image_region_calculator.h"
#include "korvane/compiler/mapping/spatial_load_balancer.h"
#include "korvane/compiler/mapping/test_stages.h"
#include "korvane/compiler/representation/pipeline_buffer.h"

namespace korvane::mapping {
namespace {

using base::ImageRegion;
using testing::ElementsAre;
using testing::HasSubstr;
using translation::TranslatorOptions;

// The stripe width takes the place of the id, where SplitOutputs looks for it. The rows are 0 to
// 47, and the last column is width - 1.
DmaTransferDescription Output(const char* name, int64_t width,
                              int32_t stripe_width) {
  return {name, /*is_input=*/false, {0, width - 1, 0, 47}, stripe_width};
}

std::vector<ImageRegion> RegionsOf(const std::string& name,
                                   const std::vector<StripeOutputs>& stripes) {
  std::vector<ImageRegion> regions;
  for (const StripeOutputs& stripe : stripes)
    regions.push_back(stripe.at(name));
  return regions;
}

// Which one is the widest depends on the width of the image.
TEST(JoinShapesTest, CopiesOfABufferGetTheSameRoom) {
  const TestPipeline pipeline =
      MakeImagePipeline(SumStage("a", {{"__in"}}, "__out"), 20, 48);
  ASSERT_TRUE(BalanceSpatialLoad(*MakeRingTarget(8, 16),
                                 /*clone_factor=*/2, /*clone_dma_inputs=*/false,
                                 pipeline.get())
                  .ok());
  // Regions are worked out after the cloning, when each copy has its own part of the image.
  ImageRegionCalculator({}, pipeline.get()).Calculate();
  for (PipelineBuffer* buffer : pipeline->buffers()) {
    buffer->set_preferred_size({common::hardware::MAPPING_FULLWIDTH, 16, 0});
  }
  const PipelineShape shape =
      JoinShapes({{{}, PipelineShape(*pipeline)}}, *pipeline);
  std::set<int64_t> widths, sizes;
  for (const PipelineBuffer* buffer : pipeline->buffers()) {
    if (!buffer->is_cloned()) continue;
    widths.insert(buffer->image_region().GetWidth());
    sizes.insert(shape.buffers().at(buffer->buffer_id()).SizeInBytes());
  }
  // The copies must differ in width to begin with, or the single size below would prove nothing.
  EXPECT_THAT(widths, ElementsAre(8, 12));
  EXPECT_EQ(sizes.size(), 1u);
}

TEST(SplitOutputsTest, MakesWholeBlocksOfColumns) {
  const auto stripes = SplitOutputs({Output("out", 100, 30)}, {});
  ASSERT_TRUE(stripes.ok()) << stripes.status();
  EXPECT_THAT(
      RegionsOf("out", *stripes),
      ElementsAre(ImageRegion{0, 31, 0, 47}, ImageRegion{32, 63, 0, 47},
                  ImageRegion{64, 95, 0, 47}, ImageRegion{96, 99, 0, 47}));
}

TEST(SplitOutputsTest, WidensTheLastStripeToTheLeft) {
  // Stripes start at 0, 64 and 128. The last has four columns, too few beside stripes of 64.
  const auto stripes = SplitOutputs({Output("out", 132, 64)}, {});
  ASSERT_TRUE(stripes.ok()) << stripes.status();
  EXPECT_EQ(RegionsOf("out", *stripes).back(), (ImageRegion{100, 131, 0, 47}));
}

TEST(SplitOutputsTest, RepeatsTheEndOfANarrowerImage) {
  const auto stripes =
      SplitOutputs({Output("wide", 128, 32), Output("narrow", 96, 32)}, {});
  ASSERT_TRUE(stripes.ok()) << stripes.status();
  EXPECT_EQ(stripes->size(), 4u);
  EXPECT_EQ(RegionsOf("narrow", *stripes).back(), (ImageRegion{92, 95, 0, 47}));
}

TEST(SplitOutputsTest, LeavesImagesWholeWithoutWidths) {
  // The answer is one empty map rather than a map with the whole image.
  const auto stripes = SplitOutputs({Output("out", 5000, 0)}, {});
  ASSERT_TRUE(stripes.ok()) << stripes.status();
  EXPECT_THAT(*stripes, ElementsAre(StripeOutputs()));
}

TEST(SplitOutputsTest, NeedsNoWidthsForOneStripe) {
  TranslatorOptions options;
  options.enable_dma_gather = true;
  // One stripe of 96 columns covers the first image, so the missing width of the second does no
  // harm while gathering.
  const auto stripes =
      SplitOutputs({Output("a", 96, 96), Output("b", 96, 0)}, options);
  ASSERT_TRUE(stripes.ok()) << stripes.status();
  EXPECT_EQ(stripes->size(), 1u);
}

TEST(SplitOutputsTest, NamesImagesThatAreNotCutTogether) {
  // One stripe and three are two apart, and only a difference of one is evened out.
  const auto stripes =
      SplitOutputs({Output("sums", 8, 32), Output("out", 96, 32)}, {});
  EXPECT_THAT(stripes.status().message(), HasSubstr("sums has 1, and out 3"));
}

struct BadCase {
  const char* name;
  std::vector<DmaTransferDescription> transfers;
  bool gathers = false;
};

class BadStripesTest : public testing::TestWithParam<BadCase> {};

TEST_P(BadStripesTest, GiveAnError) {
  TranslatorOptions options;
  options.enable_dma_gather = GetParam().gathers;
  EXPECT_FALSE(SplitOutputs(GetParam().transfers, options).ok());
}

// In order: five stripes against three, a missing width, a width that is clamped to 0, more
// stripes than kMaxStripes, and three stripes where gathering allows one.
INSTANTIATE_TEST_SUITE_P(
    Striping, BadStripesTest,
    testing::Values(
        BadCase{"TooDifferent", {Output("a", 160, 32), Output("b", 96, 32)}},
        BadCase{"NotForAll", {Output("a", 96, 32), Output("b", 96, 0)}},
        BadCase{"Negative", {Output("a", 96, -32)}},
        BadCase{"TooMany", {Output("a", int64_t{1} << 31, 1)}},
        BadCase{"OutOfOrder", {Output("a", 96, 32)}, true}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace korvane::mapping
