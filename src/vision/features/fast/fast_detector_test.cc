/*
 * Checks FastDetector against OpenCV's FAST and against small images whose corners can be worked
 * out by hand. DrawArc makes a single candidate with an arc of chosen place and length, and
 * DrawDots makes dark dots that are corners themselves. Positions reduces features to whole
 * coordinates, so that one comparison covers both places and order. Strengths are compared in
 * FastArcTest alone.
 */
#include "vision/features/fast/fast_detector.h"

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "opencv2/features2d.hpp"
#include "vision/image/test_util.h"

namespace vision::features::fast {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;
using Image = WImageBufferC<uint8_t, 1>;
using Points = std::vector<std::pair<int, int>>;

Points Positions(const std::vector<Feature>& features) {
  Points points;
  for (const Feature& feature : features) {
    points.emplace_back(feature.x, feature.y);
  }
  return points;
}

TEST(FastDetectorTest, FindsTheCornersThatOpenCVFinds) {
  Image image(160, 120);
  for (const int threshold : {10, 40, 90}) {
    image::FillWithNoise(threshold, &image);
    // Flat areas between the noise, so that there are edges and corners, too.
    image::FillImage(
        [&](int x, int y) {
          // Keeps the noise in patches up to 18 wide and 7 high, by reading the very pixel that is
          // to be replaced.
          return x / 9 % 3 == 0 || y / 7 % 2 == 0 ? 128 : image.Row(y)[x];
        },
        &image);
    std::vector<Feature> features;
    FastDetector({threshold, 0, 0}).Detect(image, &features);

    std::vector<cv::KeyPoint> keypoints;
    // Without a step, OpenCV takes the rows to be 160 bytes apart, so the width must be one that
    // the buffer does not pad.
    cv::FAST(cv::Mat(120, 160, CV_8UC1, image.ImageData()), keypoints,
             threshold, false);
    Points expected;
    for (const cv::KeyPoint& point : keypoints) {
      expected.emplace_back(point.pt.x, point.pt.y);
    }
    // Two empty lists would be equal, too.
    ASSERT_GT(expected.size(), 100u);
    EXPECT_EQ(Positions(features), expected);
  }
}

TEST(FastDetectorTest, FindsCornersEverywhereBelowZero) {
  Image flat(40, 7);
  flat.SetZero();
  std::vector<Feature> features;
  FastDetector({-5, 0, 0}).Detect(flat, &features);
  // A difference of 0 exceeds -5, so each pixel with a whole circle is a corner: those of row 3 in
  // columns 3 to 36.
  EXPECT_EQ(features.size(), 34u);
}

// Places an arc of 100 on the circle around the centre of a 7 x 7 image of 0.
Image* DrawArc(int first, int length, Image* image) {
  constexpr std::pair<int, int> kCircle[16] = {
      {3, 0}, {4, 0}, {5, 1}, {6, 2}, {6, 3}, {6, 4}, {5, 5}, {4, 6},
      {3, 6}, {2, 6}, {1, 5}, {0, 4}, {0, 3}, {0, 2}, {1, 1}, {2, 0}};
  image->Allocate(7, 7);
  image->SetZero();
  // k may run past 15 and wraps: first 12 and length 9 give places 12 to 15 and 0 to 4.
  for (int k = first; k < first + length; ++k) {
    image->Row(kCircle[k % 16].second)[kCircle[k % 16].first] = 100;
  }
  return image;
}

struct ArcCase {
  const char* name;
  int detector_type, threshold, first, length;
  // 0 when no corner is expected. Otherwise each counted pixel adds 100 - threshold: nine of them
  // at 50 make 450.
  int strength;
};

class FastArcTest : public testing::TestWithParam<ArcCase> {};

// Only (3, 3) has its whole circle inside the 7 x 7 image, so suppression has no neighbour to
// compare it with.
TEST_P(FastArcTest, CornerNeedsACompleteArc) {
  const ArcCase& c = GetParam();
  Image image;
  std::vector<Feature> features;
  // The options take the threshold first, ArcCase the type.
  FastDetector({c.threshold, c.detector_type, 1})
      .Detect(*DrawArc(c.first, c.length, &image), &features);
  ASSERT_EQ(features.size(), c.strength > 0 ? 1 : 0);
  if (c.strength > 0) {
    EXPECT_EQ(features[0].x, 3);
    EXPECT_EQ(features[0].y, 3);
    EXPECT_EQ(features[0].strength, c.strength);
  }
}

// Type 0 adds up nine pixels even where the arc has 12; type 1 adds up 12, hence 600. A difference
// equal to the threshold is not enough, even all around the circle.
INSTANTIATE_TEST_SUITE_P(
    Fast, FastArcTest,
    testing::Values(ArcCase{"Nine", 0, 50, 0, 9, 450},
                    ArcCase{"NineBeginAnywhere", 0, 50, 12, 9, 450},
                    ArcCase{"EightAreTooShort", 0, 50, 0, 8, 0},
                    ArcCase{"OnlyTheFirstNineCount", 0, 50, 2, 12, 450},
                    ArcCase{"EqualToTheThreshold", 0, 100, 0, 16, 0},
                    ArcCase{"Twelve", 1, 50, 12, 12, 600},
                    ArcCase{"ElevenAreTooShort", 1, 50, 12, 11, 0}),
    [](const auto& info) { return std::string(info.param.name); });

// The circle reaches three pixels to each side, so an image needs at least 7 columns and 7 rows to
// have a candidate.
TEST(FastDetectorTest, ImageMustHoldTheCircle) {
  for (const auto& [width, height] :
       Points{{6, 7}, {7, 6}, {5, 40}, {2, 40}, {0, 0}}) {
    Image image(width, height);
    image::FillWithNoise(1, &image);
    // Starts with three features to show that Detect also empties the list when it finds nothing.
    std::vector<Feature> features(3);
    FastDetector({0, 0, 0}).Detect(image, &features);
    EXPECT_THAT(features, IsEmpty()) << width << " x " << height;
  }
}

// Dark dots on grey; a darker one is a stronger corner.
void DrawDots(const std::vector<std::pair<std::pair<int, int>, int>>& dots,
              Image* image) {
  image->Allocate(40, 40);
  image::FillImage([](int, int) { return 200; }, image);
  for (const auto& [position, value] : dots) {
    image->Row(position.second)[position.first] = value;
  }
}

// Against 200 and with threshold 50, nine pixels give the dots of 10, 20 and 40 strengths of 1260,
// 1170 and 990.
TEST(FastDetectorTest, OnlyTheStrongestOfNeighborsStays) {
  Image image;
  DrawDots({{{10, 10}, 20},
            {{12, 10}, 10},
            {{14, 14}, 40},
            {{30, 10}, 20},
            {{31, 12}, 20}},
           &image);
  const auto detect = [&](int radius) {
    std::vector<Feature> features;
    FastDetector({50, 0, radius}).Detect(image, &features);
    return Positions(features);
  };
  EXPECT_THAT(detect(0), ElementsAre(Pair(10, 10), Pair(12, 10), Pair(30, 10),
                                     Pair(31, 12), Pair(14, 14)));
  EXPECT_THAT(detect(1), detect(0));
  // (12, 10) beats (10, 10), two columns away. (30, 10) and (31, 12) are equally strong, so both
  // go. (14, 14) is four rows from (12, 10) and stays until the radius is 4.
  EXPECT_THAT(detect(2), ElementsAre(Pair(12, 10), Pair(14, 14)));
  EXPECT_THAT(detect(4), ElementsAre(Pair(12, 10)));
}

// Known features keep corners away however weak they are: theirs is a strength of 1, that of a dot
// (200 - 50) * 9 = 1350.
TEST(FastDetectorTest, FindsNothingCloseToKnownFeatures) {
  Image image;
  DrawDots({{{3, 3}, 0}, {{10, 10}, 0}, {{20, 10}, 0}, {{30, 30}, 0}}, &image);
  const auto detect = [&](int radius, const std::vector<Feature>& known) {
    std::vector<Feature> features;
    FastDetector({50, 0, radius}).DetectExcluding(image, known, &features);
    return Positions(features);
  };
  // At least three pixels around each, of which one may lie outside the image.
  EXPECT_THAT(detect(1, {{-0.7f, 0.4f, 1}, {13.4f, 7, 1}}),
              ElementsAre(Pair(20, 10), Pair(30, 30)));
  // 13.6 is too far from the dot in column 10, which 13.4 above still took. (500, 500) lies
  // outside the image and takes nothing.
  EXPECT_THAT(
      detect(1, {{13.6f, 10, 1}, {500, 500, 1}}),
      ElementsAre(Pair(3, 3), Pair(10, 10), Pair(20, 10), Pair(30, 30)));
  // A radius above three widens the area: both dots of row 10 are exactly five columns and five
  // rows away.
  EXPECT_THAT(detect(5, {{15, 5, 1}}), ElementsAre(Pair(3, 3), Pair(30, 30)));
}

}  // namespace
}  // namespace vision::features::fast
