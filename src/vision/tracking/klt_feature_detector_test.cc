/*
 * Holds the detector to a slow but plain reference and to counts that follow from the image and
 * window sizes. Images of seeded noise supply many strong points, and the Detect helper builds a
 * new detector for each call, so no state passes between cases. Strength sums a window from
 * scratch, against which the detector's own numbers are compared. The other tests check spacing,
 * threshold, exclusion, blur and sizes at which nothing can be found.
 */
#include "vision/tracking/klt_feature_detector.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <tuple>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "vision/image/gradient.h"
#include "vision/image/test_util.h"

namespace vision::tracking {
namespace {

using features::Feature;
using image::FillWithNoise;
using testing::IsEmpty;
using Image = WImageBufferC<uint8_t, 1>;

std::vector<Feature> Detect(const KLTFeatureDetectorOptions& options,
                            const Image& image) {
  std::vector<Feature> features;
  KLTFeatureDetector(options).Detect(image, &features);
  return features;
}

bool Near(const Feature& a, const Feature& b, int distance) {
  return std::abs(a.x - b.x) <= distance && std::abs(a.y - b.y) <= distance;
}

// The smaller eigenvalue around a pixel, summed afresh.
double Strength(const Image& image, int half_window, int x, int y) {
  // The gradient has two interleaved channels, x before y, hence the index 2 * u. Nothing is
  // clipped here, so the caller must keep the whole window inside the image.
  WImageBufferC<float, 2> gradient;
  image::ComputeGradient(image, &gradient);
  double xx = 0, xy = 0, yy = 0;
  for (int v = y - half_window; v <= y + half_window; ++v) {
    for (int u = x - half_window; u <= x + half_window; ++u) {
      const double gx = gradient.Row(v)[2 * u], gy = gradient.Row(v)[2 * u + 1];
      xx += gx * gx;
      xy += gx * gy;
      yy += gy * gy;
    }
  }
  // Half of the trace less the gap between the eigenvalues. With xx = 5, yy = 2 and xy = 2 the gap
  // is hypot(3, 4) = 5, which gives (7 - 5) / 2 = 1; the larger one is 6.
  return (xx + yy - std::hypot(xx - yy, 2 * xy)) / 2;
}

TEST(KLTFeatureDetectorTest, StrengthIsTheWindowsSmallerEigenvalue) {
  Image image(29, 21);
  FillWithNoise(1, &image);
  const auto features = Detect({50000, 5, 0, 0}, image);
  // One iterator suffices because features must come row by row, and from left to right within a
  // row. The loops cover the centres whose 5 by 5 window fits: columns 2 to 26 and rows 2 to 18.
  auto feature = features.begin();
  for (int y = 2; y < 19; ++y) {
    for (int x = 2; x < 27; ++x) {
      const double strength = Strength(image, 2, x, y);
      if (strength < 50000) continue;
      ASSERT_NE(feature, features.end());
      EXPECT_EQ(feature->x, x);
      EXPECT_EQ(feature->y, y);
      EXPECT_NEAR(feature->strength, strength, 1e-4 * strength);
      ++feature;
    }
  }
  // Features left over here would be ones that the reference does not have.
  EXPECT_EQ(feature, features.end());
  EXPECT_GT(features.size(), 50u);
}

TEST(KLTFeatureDetectorTest, SecondPassFindsWhatTheFirstOneHid) {
  Image image(80, 60);
  FillWithNoise(2, &image);
  constexpr int kRadius = 4;
  const KLTFeatureDetectorOptions options = {100, 3, kRadius, 0};
  std::vector<Feature> first;
  KLTFeatureDetector(options).DetectExcluding(image, {}, &first);
  const std::vector<Feature> both = Detect(options, image);
  EXPECT_GT(both.size(), first.size());
  EXPECT_TRUE(std::is_sorted(both.begin(), both.end(),
                             [](const Feature& a, const Feature& b) {
                               return std::tie(a.y, a.x) < std::tie(b.y, b.x);
                             }));
  for (const Feature& a : both) {
    for (const Feature& b : both) {
      // Comparing addresses skips a feature's comparison with itself, while two entries at the
      // same place would still fail.
      EXPECT_TRUE(&a == &b || !Near(a, b, kRadius))
          << a.x << "," << a.y << " and " << b.x << "," << b.y;
    }
  }
}

TEST(KLTFeatureDetectorTest, FindsNothingBelowTheThreshold) {
  int found = 0;
  for (int seed = 0; seed < 50; ++seed) {
    Image image(60, 60);
    FillWithNoise(seed, &image);
    for (const Feature& feature : Detect({25000, 3, 1, 0}, image)) {
      EXPECT_GE(feature.strength, 25000);
      ++found;
    }
  }
  EXPECT_GT(found, 1000);
  // Black pixels have strength 0, no less than the threshold of 0, and yet a flat image must give
  // no features when suppression is on.
  Image row(50, 1);
  row.SetZero();
  EXPECT_THAT(Detect({0, 1, 2, 0}, row), IsEmpty());
}

TEST(KLTFeatureDetectorTest, FindsNothingCloseToKnownFeatures) {
  Image image(60, 40);
  FillWithNoise(3, &image);
  // The fractions tell rounding from truncation: cut down to row 20, the excluded square would end
  // at row 23 and leave row 24, which is within 3 of row 21.
  const Feature known = {30.4f, 20.6f, 1};
  std::vector<Feature> features;
  KLTFeatureDetector({0, 7, 0, 0}).DetectExcluding(image, {known}, &features);
  // All but the borders and a square of the window's size around (30, 21).
  EXPECT_EQ(features.size(), 54 * 34 - 49u);
  for (const Feature& feature : features) {
    EXPECT_FALSE(Near(feature, {30, 21, 1}, 3));
  }
}

TEST(KLTFeatureDetectorTest, BlurHidesNoise) {
  Image image(40, 40);
  FillWithNoise(4, &image);
  EXPECT_GT(Detect({20000, 5, 0, 0}, image).size(), 100u);
  // Blur is the one option that differs from the line above, so it alone accounts for the loss.
  EXPECT_THAT(Detect({20000, 5, 0, 2}, image), IsEmpty());
}

TEST(KLTFeatureDetectorTest, ImageSmallerThanTheWindowHasNoFeatures) {
  // A window of 5 needs two columns on either side of its centre, and 4 - 2 * 2 leaves none.
  Image image(4, 30);
  FillWithNoise(5, &image);
  EXPECT_THAT(Detect({0, 5, 0, 0}, image), IsEmpty());
}

TEST(KLTFeatureDetectorDeathTest, WindowHasAMiddle) {
  EXPECT_DEATH(Detect({0, 4, 0, 0}, Image(9, 9)), "Window size must be odd");
}

}  // namespace
}  // namespace vision::tracking
