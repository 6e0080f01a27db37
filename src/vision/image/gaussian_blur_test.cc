/*
 * Checks which filter a sigma selects, how wide a step becomes, and what happens to constant, tiny
 * and refused input. The parameterized tests put each sigma through both GaussianBlur and
 * GaussianBlurWithPyramid and hold them to the same expected values.
 */
#include "vision/image/gaussian_blur.h"

#include <cmath>
#include <cstdint>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "vision/image/test_util.h"

namespace vision::image {
namespace {

using testing::Each;
using testing::ElementsAre;
using Image = WImageBufferC<uint8_t, 1>;

// What is left of a white pixel on black.
int BlurredPoint(float sigma) {
  Image image(9, 9), result;
  FillImage([](int x, int y) { return x == 4 && y == 4 ? 255 : 0; }, &image);
  GaussianBlur(image, sigma, &result);
  return result.Row(4)[4];
}

TEST(GaussianBlurTest, SigmaChoosesTheFilter) {
  EXPECT_EQ(BlurredPoint(0), 255);
  EXPECT_EQ(BlurredPoint(0.09f), 255);
  EXPECT_EQ(BlurredPoint(0.3f), 255);  // One tap.
  // The centre weight of the 3 x 3 filter is 4 / 16, and 63.75 is truncated.
  EXPECT_EQ(BlurredPoint(0.65f), 63);
  EXPECT_EQ(BlurredPoint(0.75f), 63);
  EXPECT_EQ(BlurredPoint(0.85f), 56);  // Of five taps, the middle one is 0.470.
  // 255 * 6 / 16 leaves 95 after the rows, and 95 * 6 / 16 leaves 35 after the columns.
  EXPECT_EQ(BlurredPoint(0.95f), 35);  // Truncated twice.
  EXPECT_EQ(BlurredPoint(1.05f), 35);
}

class BlurStrengthTest : public testing::TestWithParam<float> {};

TEST_P(BlurStrengthTest, StepBecomesAsWideAsSigmaSays) {
  const float sigma = GetParam();
  Image image(101, 33), direct, with_pyramid;
  FillImage([](int x, int) { return x < 50 ? 20 : 220; }, &image);
  GaussianBlur(image, sigma, &direct);
  ASSERT_TRUE(GaussianBlurWithPyramid(image, sigma, &with_pyramid));
  for (int x = 0; x < image.Width(); ++x) {
    // The step lies halfway between columns 49 and 50, and its ends are 100 below and above the
    // mean of 120.
    const double expected =
        120 + 100 * std::erf((x - 49.5) / (std::sqrt(2) * sigma));
    EXPECT_NEAR(direct.Row(16)[x], expected, 4) << x;
    // The way through smaller images is allowed twice the error.
    EXPECT_NEAR(with_pyramid.Row(16)[x], expected, 8) << x;
  }
}

// 201 would change if weights did not add up to 1 or if truncation took a part away.
TEST_P(BlurStrengthTest, ConstantImageStaysAsItIs) {
  Image image(37, 22), direct, with_pyramid;
  FillImage([](int, int) { return 201; }, &image);
  GaussianBlur(image, GetParam(), &direct);
  EXPECT_THAT(Rows(direct), Each(Each(201)));
  ASSERT_TRUE(GaussianBlurWithPyramid(image, GetParam(), &with_pyramid));
  EXPECT_THAT(Rows(with_pyramid), Each(Each(201)));
}

// With the pyramid, sigmas up to 1.0 need no halving, 1.2 to 2.0 need one, 3.0 two and 6.0 three.
INSTANTIATE_TEST_SUITE_P(Sigma, BlurStrengthTest,
                         testing::Values(0.7f, 0.85f, 1.0f, 1.2f, 1.5f, 2.0f,
                                         3.0f, 6.0f));

TEST(GaussianBlurTest, SmallImagesAreNotHalvedToNothing) {
  Image image(1, 1), result;
  image.Row(0)[0] = 77;
  // One pixel allows no halving, so GaussianBlur gets the whole sigma and reads 150 repeated
  // pixels to each side.
  ASSERT_TRUE(GaussianBlurWithPyramid(image, 50, &result));
  EXPECT_THAT(Rows(result), ElementsAre(ElementsAre(77)));
}

TEST(GaussianBlurTest, NegativeSigmaIsRefused) {
  base::LogCapture log;
  Image image(4, 4), result;
  image.SetZero();
  EXPECT_FALSE(GaussianBlurWithPyramid(image, -1, &result));
  // The refusal comes before the result is allocated.
  EXPECT_TRUE(result.IsNull());
  EXPECT_THAT(log.Errors(),
              ElementsAre("Negative sigma passed to GaussianBlurWithPyramid"));
  // Here a CHECK ends the process, where the other function returns false.
  EXPECT_DEATH(GaussianBlur(image, -1, &result), "sigma >= 0.0f");
}

}  // namespace
}  // namespace vision::image
