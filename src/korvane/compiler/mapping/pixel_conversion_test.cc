/*
 * Runs both conversions on small pipelines and compares the image regions that result. The
 * parameterized test applies them in turn to one stage, while the others cover a stage that is
 * skipped and inputs that are refused.
 */
#include "korvane/compiler/mapping/pixel_conversion.h"

#include <string>

#include "gtest/gtest.h"
#include "korvane/compiler/mapping/test_stages.h"

namespace korvane::mapping {
namespace {

using base::ImageRegion;

// The second region is what remains after both conversions, so it starts from the first one and
// not from the image.
struct ConversionCase {
  const char* name;
  const char* stage;
  int32_t rate;
  ImageRegion sub_pixels;
  ImageRegion super_pixels;
};

class PixelConversionTest : public testing::TestWithParam<ConversionCase> {};

TEST_P(PixelConversionTest, ImageRegionsCountPositions) {
  const ConversionCase& c = GetParam();
  const TestPipeline pipeline =
      MakeImagePipeline(SumStage(c.stage, {{"__in"}}, "__out"), 10, 6);
  PipelineStage* const stage = pipeline->compute_stages().front();
  Program* const program = stage->program();
  // An x alignment of 6 is no multiple of 4, so only the case with rate 4 has to raise it, to 12.
  program->SetStartAddressAlignment({6, 4, 0, 0});
  program->properties().SetIntegerProperty("__translator_option_subsample_rate",
                                           c.rate);
  ASSERT_TRUE(ConvertToSubPixels({}, {}, pipeline.get()).ok());
  EXPECT_EQ(stage->image_region(), c.sub_pixels);
  // Rates 0 and 1 both mean that nothing changes, which leaves a divisor of 1.
  const int64_t rate = c.rate > 1 ? c.rate : 1;
  EXPECT_EQ(program->FindBuffer("__in")->x.divisor, rate);
  EXPECT_EQ(program->GetStartAddressAlignment().x, rate == 4 ? 12 : 6);
  // The name "sum" is not on the list, so its region stays at 0-39 after the sub-pixels, while
  // "denoised" is halved.
  ASSERT_TRUE(ConvertToSuperPixels({}, {}, pipeline.get()).ok());
  EXPECT_EQ(stage->image_region(), c.super_pixels);
}

INSTANTIATE_TEST_SUITE_P(
    Stages, PixelConversionTest,
    testing::Values(
        ConversionCase{"Ordinary", "sum", 0, {0, 9, 0, 5}, {0, 9, 0, 5}},
        ConversionCase{"SubPixels", "sum", 4, {0, 39, 0, 23}, {0, 39, 0, 23}},
        ConversionCase{
            "SuperPixels", "denoised", 1, {0, 9, 0, 5}, {0, 4, 0, 2}}),
    [](const auto& info) { return std::string(info.param.name); });

// Its blocks would be written in part only.
TEST(PixelConversionTest, LeavesStagesThatCannotWorkOnBlocks) {
  // The name is on the list and 10 x 6 pixels are even, so it is the program that keeps this stage
  // from being converted. That is no error: the call succeeds and the region stays.
  const TestPipeline pipeline = MakeImagePipeline(
      R"([denoised]
!visa
input t0 <- __in[x/2][y][0];
output __out[x][y][0] <- t0;
terminate;
)",
      10, 6);
  ASSERT_TRUE(ConvertToSuperPixels({}, {}, pipeline.get()).ok());
  EXPECT_EQ(pipeline->compute_stages().front()->image_region(),
            (ImageRegion{0, 9, 0, 5}));
}

TEST(PixelConversionTest, RefusesWhatDoesNotFit) {
  // A width of 9 gives columns 0-8, whose exclusive end is odd. The call fails before it
  // translates anything, so the same pipeline can serve for the negative rate below.
  const TestPipeline pipeline =
      MakeImagePipeline(SumStage("corrected", {{"__in"}}, "__out"), 9, 6);
  EXPECT_FALSE(ConvertToSuperPixels({}, {}, pipeline.get()).ok());
  pipeline->compute_stages()
      .front()
      ->program()
      ->properties()
      .SetIntegerProperty("__translator_option_subsample_rate", -1);
  EXPECT_FALSE(ConvertToSubPixels({}, {}, pipeline.get()).ok());

  // The rate of 2 is valid here. What fails is the check of the program, which writes two output
  // pixels at each position.
  const TestPipeline wide = MakeImagePipeline(
      R"([a]
!visa
.property __translator_option_subsample_rate=2
input t0 <- __in[x][y][0];
output __out[x*2][y][0] <- t0;
output __out[x*2+1][y][0] <- x;
terminate;
)",
      10, 6);
  EXPECT_FALSE(ConvertToSubPixels({}, {}, wide.get()).ok());
}

}  // namespace
}  // namespace korvane::mapping
