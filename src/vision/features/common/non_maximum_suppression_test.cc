/*
 * Checks the suppression in two ways. On random scores its result must equal that of a plain
 * search that compares each pixel with all others in reach. On an empty image with two equal
 * peaks, the cases show how ties are settled by direction and distance.
 */
#include "vision/features/common/non_maximum_suppression.h"

#include <cstdlib>
#include <random>
#include <string>
#include <utility>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "vision/image/test_util.h"

namespace vision::features {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;
using Points = std::vector<std::pair<int, int>>;

// Also checks that each strength is the score at the feature's pixel.
Points Maxima(const WImageC<float, 1>& score, int radius) {
  std::vector<Feature> features;
  NonMaximumSuppression(score, radius, &features);
  Points points;
  for (const Feature& feature : features) {
    points.emplace_back(feature.x, feature.y);
    EXPECT_EQ(feature.strength, score.Row(feature.y)[points.back().first]);
  }
  return points;
}

bool IsMaximum(const WImageC<float, 1>& score, int radius, int x, int y) {
  const float value = score.Row(y)[x];
  for (int v = 0; v < score.Height(); ++v) {
    for (int u = 0; u < score.Width(); ++u) {
      if (std::abs(u - x) > radius || std::abs(v - y) > radius) continue;
      const float other = score.Row(v)[u];
      // An equal pixel is tolerated only to the left in the same row, so the rightmost of a
      // plateau within a row wins.
      if (other > value || (other == value && (v != y || u > x))) return false;
    }
  }
  return true;
}

TEST(NonMaximumSuppressionTest, FindsWhatComparingAllPixelsFinds) {
  std::mt19937 random(1);
  for (const int radius : {1, 2, 5}) {
    for (const int levels : {3, 20, 100000}) {  // Few levels: many plateaus.
      WImageBufferC<float, 1> score(57, 23);
      image::FillImage([&](int, int) { return random() % levels; }, &score);
      Points expected;
      for (int y = 0; y < score.Height(); ++y) {
        for (int x = 0; x < score.Width(); ++x) {
          if (IsMaximum(score, radius, x, y)) expected.emplace_back(x, y);
        }
      }
      // Compares the order as well: row by row, and from left to right.
      EXPECT_EQ(Maxima(score, radius), expected)
          << "radius " << radius << ", " << levels << " levels";
    }
  }
}

// The distance is in columns, then rows, from the first peak to the second.
struct PeaksCase {
  const char* name;
  std::pair<int, int> distance;
  int found;
};

class EqualPeaksTest : public testing::TestWithParam<PeaksCase> {};

TEST_P(EqualPeaksTest, RuleEachOtherOut) {
  WImageBufferC<float, 1> score(20, 20);
  // The zeros are not found themselves, as each has an equal one within reach in another row.
  score.SetZero();
  const auto [dx, dy] = GetParam().distance;
  score.Row(10)[10] = score.Row(10 + dy)[10 + dx] = 7;
  // With a radius of 2, peaks 3 rows apart do not see each other, and both stay.
  const Points found = Maxima(score, 2);
  EXPECT_EQ(found.size(), GetParam().found);
  if (GetParam().found == 1) {
    EXPECT_THAT(found, ElementsAre(Pair(12, 10)));
  }
}

INSTANTIATE_TEST_SUITE_P(
    NonMaximumSuppression, EqualPeaksTest,
    testing::Values(PeaksCase{"SideBySideTheRightOneStays", {2, 0}, 1},
                    PeaksCase{"OneAboveTheOther", {0, 2}, 0},
                    PeaksCase{"OutOfReach", {0, 3}, 2}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace vision::features
