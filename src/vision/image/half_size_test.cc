/*
 * Compares the resampling functions with slow, direct versions of the same weighted sums on noise
 * of several sizes. The expected images read the source through Pixel, which repeats the edges,
 * and divide integers, so the results must agree exactly, rounding included. A last test works out
 * one row by hand.
 */
#include "vision/image/half_size.h"

#include <algorithm>
#include <cstdint>
#include <utility>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "vision/image/test_util.h"

namespace vision::image {
namespace {

using testing::ElementsAre;
using Image = WImageBufferC<uint8_t, 1>;

// Clamps both coordinates, so a pixel outside the image has the value of the nearest edge pixel.
int Pixel(const Image& image, int x, int y) {
  return image.Row(std::clamp(
      y, 0, image.Height() - 1))[std::clamp(x, 0, image.Width() - 1)];
}

class HalfSizeTest : public testing::TestWithParam<std::pair<int, int>> {
 protected:
  // The seed is fixed, so each size sees the same noise in every run.
  HalfSizeTest() : image_(GetParam().first, GetParam().second) {
    FillWithNoise(1, &image_);
  }

  // The weighted sum around the block that (x, y) covers.
  template <int N>
  int Sum(const int (&weights)[N], int x, int y) const {
    int sum = 0;
    for (int j = 0; j < N; ++j) {
      for (int i = 0; i < N; ++i) {
        // The window starts at 2x for N = 2 and at 2x - 1 for N = 4, which centres both on the
        // same two by two block.
        sum += weights[i] * weights[j] *
               Pixel(image_, 2 * x + 1 - N / 2 + i, 2 * y + 1 - N / 2 + j);
      }
    }
    return sum;
  }

  Image image_;
};

TEST_P(HalfSizeTest, TakesTheMeanOfFourPixels) {
  Image result, expected((image_.Width() + 1) / 2, (image_.Height() + 1) / 2);
  FillImage([&](int x, int y) { return Sum({1, 1}, x, y) / 4; }, &expected);
  HalfSize(image_, &result);
  EXPECT_EQ(Rows(result), Rows(expected));
}

TEST_P(HalfSizeTest, GaussianWeighsInTheirNeighbours) {
  Image result, expected((image_.Width() + 1) / 2, (image_.Height() + 1) / 2);
  FillImage(
      [&](int x, int y) {
        // The weights add up to 8 in each direction, so 8 * 8 = 64 divides the sum.
        return Sum({1, 3, 3, 1}, x, y) / 64;
      },
      &expected);
  HalfSizeGaussian(image_, &result);
  EXPECT_EQ(Rows(result), Rows(expected));
}

TEST_P(HalfSizeTest, UpsamplingWeighsTheFourNearestPixels) {
  // An image of 40 and one of 39 pixels both halve to 20, so upsampling must serve either size.
  for (const int odd : {0, 1}) {
    Image result(2 * image_.Width() - odd, 2 * image_.Height() - odd);
    Image expected(result.Width(), result.Height());
    FillImage(
        [&](int x, int y) {
          // Even columns lean to the left neighbour and odd ones to the right: x = 6 takes pixels
          // 3 and 2, x = 7 pixels 3 and 4.
          const int i = x / 2, next_i = x % 2 == 0 ? i - 1 : i + 1;
          const int j = y / 2, next_j = y % 2 == 0 ? j - 1 : j + 1;
          return (9 * Pixel(image_, i, j) + 3 * Pixel(image_, next_i, j) +
                  3 * Pixel(image_, i, next_j) +
                  Pixel(image_, next_i, next_j)) /
                 16;
        },
        &expected);
    UpsampleBilinear(image_, &result);
    EXPECT_EQ(Rows(result), Rows(expected));
  }
}

// Odd sizes make the last block reach over the edge; at 1x1 every neighbour is a repeated pixel.
INSTANTIATE_TEST_SUITE_P(Sizes, HalfSizeTest,
                         testing::Values(std::pair(1, 1), std::pair(2, 3),
                                         std::pair(40, 6), std::pair(41, 7)),
                         [](const auto& info) {
                           // Names may hold only letters, digits and underscores, hence the "x"
                           // between the numbers.
                           return std::to_string(info.param.first) + "x" +
                                  std::to_string(info.param.second);
                         });

TEST(UpsampleBilinearTest, KeepsPixelCentresInPlace) {
  Image source(2, 1), result(4, 1);
  source.Row(0)[0] = 0;
  source.Row(0)[1] = 160;
  UpsampleBilinear(source, &result);
  // With one row only the columns matter: (3 * 0 + 160) / 4 = 40 and (3 * 160 + 0) / 4 = 120,
  // while the ends mix with their own repeats.
  EXPECT_THAT(Rows(result), ElementsAre(ElementsAre(0, 40, 120, 160)));
}

}  // namespace
}  // namespace vision::image
