/*
 * Checks both kinds of pyramid through the interface they share: the sizes of their levels, how
 * points map between levels, and which options they refuse. A bright spot is drawn at a known
 * place, measured again on each level and compared with where the pyramid moves the point. Sizes
 * and flat images are then tested where the two kinds have rules of their own.
 */
#include "vision/tracking/klt_pyramid.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "vision/image/test_util.h"
#include "vision/tracking/gaussian_pyramid.h"
#include "vision/tracking/laplacian_pyramid.h"

namespace vision::tracking {
namespace {

using image::FillImage;
using image::Rows;
using testing::Each;
using testing::ElementsAre;
using testing::Pair;
using Image = WImageBufferC<uint8_t, 1>;

std::vector<std::pair<int, int>> LevelSizes(const KLTPyramid& pyramid) {
  std::vector<std::pair<int, int>> sizes;
  for (int i = 0; i < pyramid.NumLevels(); ++i) {
    const PyramidLevel& level = pyramid.Level(i);
    EXPECT_EQ(level.gradient.Width(), level.image.Width());
    sizes.emplace_back(level.image.Width(), level.image.Height());
  }
  return sizes;
}

// The centre of what is brighter than the top left corner.
std::pair<double, double> BrightCenter(const Image& image) {
  // An average of positions weighted by brightness. Subtracting the corner makes it work where the
  // background is not black, as on Laplacian levels, whose flat areas are 128. Were nothing
  // brighter than the corner, 0 / 0 would give NaN and fail the caller's checks.
  double sum = 0, sum_x = 0, sum_y = 0;
  for (int y = 0; y < image.Height(); ++y) {
    for (int x = 0; x < image.Width(); ++x) {
      const int excess = std::max(0, image.Row(y)[x] - image.Row(0)[0]);
      sum += excess;
      sum_x += excess * x;
      sum_y += excess * y;
    }
  }
  return {sum_x / sum, sum_y / sum};
}

// Whether a spot appears on every level where the pyramid moves its centre to.
void ExpectPointsMeetTheirPixels(KLTPyramid* pyramid) {
  // The spot is at least 46 pixels from the borders and fades by a factor of e every 4 pixels, so
  // the corner is black and no part of the spot is cut off.
  constexpr float kX = 77, kY = 46;
  Image image(160, 96);
  FillImage(
      [](int x, int y) {
        return 250 * std::exp(-std::hypot(x - kX, y - kY) / 4);
      },
      &image);
  pyramid->Compute(image);
  float x = kX, y = kY;
  for (int i = 0; i < pyramid->NumLevels(); ++i) {
    // The point starts out in the coordinates of level 0, so the first move belongs to level 1.
    if (i > 0) pyramid->ToCoarserLevel(&x, &y);
    const auto [spot_x, spot_y] = BrightCenter(pyramid->Level(i).image);
    EXPECT_NEAR(spot_x, x, 0.05) << "on level " << i;
    EXPECT_NEAR(spot_y, y, 0.05) << "on level " << i;
  }
  // As many moves back as there were down. The comparison below is exact, so for this point the
  // two mappings must undo each other without rounding errors.
  for (int i = 1; i < pyramid->NumLevels(); ++i) pyramid->ToFinerLevel(&x, &y);
  EXPECT_EQ(x, kX);
  EXPECT_EQ(y, kY);
}

TEST(GaussianPyramidTest, PointsMeetTheirPixels) {
  ExpectPointsMeetTheirPixels(GaussianPyramidFactory({0, 3}).Create().get());
}

TEST(LaplacianPyramidTest, PointsMeetTheirPixels) {
  ExpectPointsMeetTheirPixels(LaplacianPyramidFactory({0, 3}).Create().get());
}

TEST(GaussianPyramidTest, SizesAreRoundedUp) {
  const auto pyramid = GaussianPyramidFactory({1, 3}).Create();
  // Levels come into being with the first Compute.
  EXPECT_EQ(pyramid->NumLevels(), 0);
  Image image(641, 481);
  image.SetZero();
  pyramid->Compute(image);
  // Halves are rounded up: 641 gives 321, and 321 gives 161.
  EXPECT_THAT(LevelSizes(*pyramid),
              ElementsAre(Pair(641, 481), Pair(321, 241), Pair(161, 121)));
}

TEST(LaplacianPyramidTest, EvenSizesGetOnePixelMore) {
  const auto pyramid = LaplacianPyramidFactory({1, 3}).Create();
  Image image(640, 480);
  image.SetZero();
  pyramid->Compute(image);
  // Half the size, rounded down, plus one: 640 / 2 + 1 = 321, then 321 / 2 + 1 = 161. Odd sizes
  // therefore end up as in the Gaussian pyramid.
  EXPECT_THAT(LevelSizes(*pyramid),
              ElementsAre(Pair(640, 480), Pair(321, 241), Pair(161, 121)));
}

TEST(LaplacianPyramidTest, BrightnessDoesNotShow) {
  const auto pyramid = LaplacianPyramidFactory({1, 3}).Create();
  Image image(64, 48);
  FillImage([](int, int) { return 201; }, &image);
  pyramid->Compute(image);
  for (int i = 0; i < 3; ++i) {
    // Flat areas are stored as 128, whatever their brightness. The nested matcher looks at all
    // pixels, so the borders must come out flat as well.
    EXPECT_THAT(Rows(pyramid->Level(i).image), Each(Each(128)));
    EXPECT_THAT(Rows(pyramid->Level(i).gradient), Each(Each(0)));
  }
}

TEST(PyramidDeathTest, ImpossibleOptionsEndTheProcess) {
  // Each case breaks one option and leaves the other valid, so the message shows which check ended
  // the process.
  EXPECT_DEATH(GaussianPyramidFactory({-1, 3}).Create(),
               "Blur sigma must be positive");
  EXPECT_DEATH(LaplacianPyramidFactory({1, 0}).Create(),
               "Zero pyramid requested");
}

}  // namespace
}  // namespace vision::tracking
