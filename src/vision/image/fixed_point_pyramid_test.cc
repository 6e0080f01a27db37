/*
 * Checks the number of levels, their contents against values worked out by hand, and both filters
 * at their limits: even widths, images too small to blur and the largest pixel value.
 */
#include "vision/image/fixed_point_pyramid.h"

#include <cstdint>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "vision/image/test_util.h"

namespace vision::image {
namespace {

using testing::Each;
using testing::ElementsAre;

TEST(FixedPointPyramidTest, SmallImagesHaveFewLevels) {
  // 48 takes 6 bits, and 2 less makes 4. A request can only lower that.
  EXPECT_EQ(FixedPointPyramid::NumPyramidLevels(64, 48, 0), 4);
  EXPECT_EQ(FixedPointPyramid::NumPyramidLevels(64, 48, 2), 2);
  EXPECT_EQ(FixedPointPyramid::NumPyramidLevels(64, 48, 9), 4);
  EXPECT_EQ(FixedPointPyramid::NumPyramidLevels(3, 3, 5), 1);
  EXPECT_EQ(FixedPointPyramid::NumPyramidLevels(0, 0, 5), 1);
}

TEST(FixedPointPyramidTest, LevelsHoldWhatTheNextOneLacks) {
  WImageBufferC<uint8_t, 1> image(32, 32);
  FillImage([](int x, int) { return x < 16 ? 100 : 200; }, &image);
  FixedPointPyramid pyramid;
  pyramid.Build(image, 2);
  const int16_t* const row = pyramid.GetLevel(0).Row(16);
  // Level 1 has 12800, 13600 and 21600 in columns 6 to 8. Enlarged, column 14 becomes 0.1 * (12800
  // + 21600) + 0.8 * 13600 = 14320, and 12800 less that is -1520. Column 15 becomes the mean of
  // 13600 and 21600, 17600, which leaves -4800.
  EXPECT_THAT(std::vector<int>(row + 14, row + 18),
              ElementsAre(-1520, -4800, 4400, 2000));
  EXPECT_EQ(pyramid.GetLevel(1).Width(), 17);
  EXPECT_DEATH(pyramid.GetLevel(2), "level <");
}

TEST(FixedPointPyramidTest, ConstantImageIsAllInTheLastLevel) {
  WImageBufferC<uint8_t, 1> image(41, 64);
  // White becomes 32640, close to the limit of 16 bits, so this would also show an overflow.
  FillImage([](int, int) { return 255; }, &image);
  FixedPointPyramid pyramid;
  pyramid.Build(image, 3);
  EXPECT_THAT(Rows(pyramid.GetLevel(0)), Each(Each(0)));
  EXPECT_THAT(Rows(pyramid.GetLevel(1)), Each(Each(0)));
  EXPECT_THAT(Rows(pyramid.GetLevel(2)), Each(Each(255 * 128)));
}

TEST(PyramidDownsampleTest, LastPixelOfAnEvenWidthLiesBeyondIt) {
  WImageBufferC<int16_t, 1> source(4, 1), result;
  FillImage([](int x, int) { return 160 * x; }, &source);
  PyramidDownsample(source, &result);
  // The third result is centred at column 4: its first tap reads 320, the other four the last
  // value, 480.
  EXPECT_THAT(Rows(result),
              ElementsAre(ElementsAre(60, 310, (320 + 15 * 480) / 16)));
}

TEST(PyramidDownsampleTest, TinyImagesAreNotBlurred) {
  WImageBufferC<int16_t, 1> source(2, 2), result;
  FillImage([](int x, int y) { return 10 * x + y; }, &source);
  PyramidDownsample(source, &result);
  EXPECT_EQ(Rows(result), Rows(source));
  WImageBufferC<int16_t, 1> pixel(1, 1);
  pixel.SetZero();
  PyramidDownsample(pixel, &result);
  // A single pixel shrinks to a single one, which passes the size checks as 2 * 1 - 1.
  SubtractUpsampled(result, &pixel);
  EXPECT_THAT(Rows(pixel), ElementsAre(ElementsAre(0)));
}

}  // namespace
}  // namespace vision::image
