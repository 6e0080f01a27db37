/*
 * Checks rotation, scaling and placement on images whose results can be worked out by hand.
 * Rotated images and points are compared with each other through pixels that carry their own
 * number. Placement is tested on a target filled with 7, so that untouched pixels can be counted,
 * and logs are captured to see which cases warn.
 */
#include "pellux/brivane/utils/image_utils.h"

#include <string>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace brivane {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Numbers are unique for up to 256 pixels, after which a byte starts over at 0.
cv::Mat NumberedPixels(int width, int height) {
  cv::Mat image(height, width, CV_8U);
  for (int i = 0; i < width * height; ++i) image.data[i] = i;
  return image;
}

struct RotationCase {
  const char* name;
  pellux::RotationType rotation;
  cv::Point corner;  // Where the left upper one goes.
};

class RotationTest : public testing::TestWithParam<RotationCase> {};

TEST_P(RotationTest, TakesPointsWherePixelsGo) {
  const auto& [name, rotation, corner] = GetParam();
  const cv::Mat image = NumberedPixels(4, 3);
  const cv::Mat rotated = RotateImage(image, rotation);
  // Fixes the direction of the turn, which the loop below would miss if both functions turned the
  // same wrong way.
  EXPECT_EQ(rotated.at<uint8_t>(corner), 0);
  for (int y = 0; y < 3; ++y) {
    for (int x = 0; x < 4; ++x) {
      EXPECT_EQ(
          rotated.at<uint8_t>(RotatePoint({x, y}, image.size(), rotation)),
          image.at<uint8_t>(y, x));
    }
  }
}

INSTANTIATE_TEST_SUITE_P(
    ImageUtils, RotationTest,
    testing::Values(
        RotationCase{"Clockwise", pellux::kRotate90Clockwise, {2, 0}},
        RotationCase{"Half", pellux::kRotate180, {3, 2}},
        RotationCase{
            "CounterClockwise", pellux::kRotate90CounterClockwise, {0, 3}},
        RotationCase{"None", pellux::kNoRotation, {0, 0}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(ImageUtilsTest, UnknownRotationTurnsNothing) {
  const cv::Mat image = NumberedPixels(4, 3);
  const base::LogCapture log;
  EXPECT_EQ(RotateImage(image, pellux::kUnknownRotation).data, image.data);
  EXPECT_THAT(log.Errors(),
              ElementsAre("Unknown image rotation, assuming no rotation "
                          "necessary."));
  EXPECT_EQ(RotatePoint({1, 2}, image.size(), pellux::kUnknownRotation),
            cv::Point(0, 0));
}

TEST(ImageUtilsTest, ScaledRectanglesAreRounded) {
  EXPECT_EQ(ScaleRect({100, 100, 50, 50}, 0.4f, 0.5f),
            cv::Rect(40, 50, 20, 25));
  // Before rounding these are 2.5, -1.5, 0.5 and 1.5, so halves go up.
  EXPECT_EQ(ScaleRect({5, -3, 1, 3}, 0.5f, 0.5f), cv::Rect(3, -1, 1, 2));
  // 2^30 * 256 would not fit into an int, so the positions stop at the limit.
  const cv::Rect far = ScaleRect({1 << 30, -(1 << 30), 1, 1}, 256, 256);
  EXPECT_GT(far.x, 1 << 20);
  EXPECT_LT(far.y, -(1 << 20));
}

class ResizeIntoTargetTest : public testing::Test {
 protected:
  cv::Rect Place(const cv::Mat& source) {
    return ResizeIntoTarget(source, RectCenter({{}, source.size()}), &target_);
  }

  const base::LogCapture log_;
  cv::Mat target_ = cv::Mat(256, 256, CV_8U, cv::Scalar(7));
};

TEST_F(ResizeIntoTargetTest, KeepsProportionsAndTheRest) {
  const cv::Rect region = Place(cv::Mat(480, 640, CV_8U, cv::Scalar(200)));
  EXPECT_EQ(region, cv::Rect(0, 32, 256, 192));
  EXPECT_EQ(cv::countNonZero(target_ == 200), region.area());
  EXPECT_EQ(cv::countNonZero(target_(region) == 200), region.area());
  EXPECT_EQ(cv::countNonZero(target_ == 7),
            target_.size().area() - region.area());
  EXPECT_EQ(Place(cv::Mat(640, 480, CV_8U)), cv::Rect(32, 0, 192, 256));
  // The scaled height of 0.0256 would round to 0, so it is raised to 1.
  EXPECT_EQ(Place(cv::Mat(1, 10000, CV_8U)), cv::Rect(0, 128, 256, 1));
}

// Rounding moves small images to the right and down.
TEST_F(ResizeIntoTargetTest, CutsWhatHangsOver) {
  cv::Mat source(96, 128, CV_8U, cv::Scalar(0));
  source.colRange(64, 128) = 200;
  // The scale is 2 and the centre (63.5, 47.5), so the corner is at 128 - 127 = 1 and 128 - 95 =
  // 33. One of 256 columns hangs over, which is too little for a warning.
  EXPECT_EQ(Place(source), cv::Rect(1, 33, 255, 192));
  // The halves meet between columns 127 and 128 of the resized image, where the interpolated
  // values lie on either side of 100.
  EXPECT_LT(target_.at<uint8_t>(100, 1 + 127), 100);
  EXPECT_GT(target_.at<uint8_t>(100, 1 + 128), 100);
  EXPECT_THAT(log_.Warnings(), IsEmpty());

  // At scale 4 the corner is at 128 - 4 * 31.5 = 2, and two lost columns are one more than goes
  // unreported.
  EXPECT_EQ(Place(cv::Mat(48, 64, CV_8U)), cv::Rect(2, 34, 254, 192));
  EXPECT_EQ(log_.Warnings().size(), 1);
}

}  // namespace
}  // namespace brivane
