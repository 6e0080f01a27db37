/*
 * Follows images, face centres and masks through the conversion with sizes that can be worked out
 * by hand. The parameterized test compares each pixel with either the image's gray or the padding,
 * for several resize types and rotations. Others pin down where centres land, when pixels are
 * shared, and the values of the compound tensor. The mask test walks the way back with a point
 * from the face test, and the death tests cover refused input.
 */
#include "pellux/brivane/portrait_mode/segmentation/inference_image.h"

#include <cmath>
#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace brivane {
namespace {

using Options = PortraitSegmenterOptions;
using testing::ElementsAre;

// Four equal values fill images of one, three or four channels, and gray survives both resizing
// and the loss of alpha.
const cv::Scalar kGray(100, 100, 100, 100);

// The type is left at its default, which has to be FLOAT for MakeCompoundTensor to accept the
// tensor.
Options::InputTensor Tensor(Options::ResizeType resize_type) {
  Options::InputTensor tensor;
  tensor.set_width(256);
  tensor.set_height(256);
  tensor.set_channels(4);
  tensor.set_min_value(-0.5f);
  tensor.set_max_value(0.5f);
  // Three different values, so that swapped channels would show.
  tensor.mutable_padding_color()->set_r(1);
  tensor.mutable_padding_color()->set_g(2);
  tensor.mutable_padding_color()->set_b(3);
  tensor.set_resize_type(resize_type);
  return tensor;
}

struct FitCase {
  const char* name;
  cv::Size image;
  pellux::RotationType rotation;
  Options::ResizeType resize_type;
  cv::Rect region;          // As the image lies.
  cv::Rect upright_region;  // What shows the image in the end.
};

class FitTest : public testing::TestWithParam<FitCase> {};

TEST_P(FitTest, PadsWhatTheImageLeavesFree) {
  const FitCase& c = GetParam();
  // Four channels, so that the removal of alpha is exercised along with the fitting.
  const InferenceImage result = MakeInferenceImage(
      cv::Mat(c.image, CV_8UC4, kGray), c.rotation, {}, Tensor(c.resize_type));
  EXPECT_EQ(result.region, c.region);
  // at() below relies on this size and type, so the test must stop here if they are wrong.
  ASSERT_EQ(result.rgb.size(), cv::Size(256, 256));
  ASSERT_EQ(result.rgb.type(), CV_8UC3);
  for (int y = 0; y < 256; ++y) {
    for (int x = 0; x < 256; ++x) {
      const cv::Vec3b expected = c.upright_region.contains({x, y})
                                     ? cv::Vec3b(100, 100, 100)
                                     : cv::Vec3b(1, 2, 3);
      // Exact equality also at the border: the image's edge must not blend with the padding.
      ASSERT_EQ(result.rgb.at<cv::Vec3b>(y, x), expected) << x << ", " << y;
    }
  }
}

const cv::Size kLandscape(640, 480);
const cv::Size kPortrait(480, 640);

// Both landscape and portrait shrink by 0.4, to 256x192 or 192x256, which leaves 64 pixels free on
// one axis. Centring puts 32 on either side; the upright type puts all 64 where the turn demands.
// The clockwise portrait thus starts at x = 64 and, once upright, fills 256x192 from the corner.
// The line of 10000x1 would shrink to a height of 0.0256, yet it must keep one row, the last
// before the half turn.
INSTANTIATE_TEST_SUITE_P(
    InferenceImage, FitTest,
    testing::Values(FitCase{"Centered",
                            kLandscape,
                            pellux::kNoRotation,
                            Options::FIT_CENTERED,
                            {0, 32, 256, 192},
                            {0, 32, 256, 192}},
                    FitCase{"Stretched",
                            kLandscape,
                            pellux::kRotate90Clockwise,
                            Options::STRETCH,
                            {0, 0, 256, 256},
                            {0, 0, 256, 256}},
                    FitCase{"TopLeft",
                            kLandscape,
                            pellux::kNoRotation,
                            Options::FIT_UPRIGHT_TOP_LEFT,
                            {0, 0, 256, 192},
                            {0, 0, 256, 192}},
                    FitCase{"TopLeftOfHalfTurn",
                            kLandscape,
                            pellux::kRotate180,
                            Options::FIT_UPRIGHT_TOP_LEFT,
                            {0, 64, 256, 192},
                            {0, 0, 256, 192}},
                    FitCase{"TopLeftOfALineInAHalfTurn",
                            {10000, 1},
                            pellux::kRotate180,
                            Options::FIT_UPRIGHT_TOP_LEFT,
                            {0, 255, 256, 1},
                            {0, 0, 256, 1}},
                    FitCase{"TopLeftOfClockwise",
                            kLandscape,
                            pellux::kRotate90Clockwise,
                            Options::FIT_UPRIGHT_TOP_LEFT,
                            {0, 0, 256, 192},
                            {0, 0, 192, 256}},
                    FitCase{"TopLeftOfClockwisePortrait",
                            kPortrait,
                            pellux::kRotate90Clockwise,
                            Options::FIT_UPRIGHT_TOP_LEFT,
                            {64, 0, 192, 256},
                            {0, 0, 256, 192}},
                    FitCase{"TopLeftOfCounterClockwise",
                            kLandscape,
                            pellux::kRotate90CounterClockwise,
                            Options::FIT_UPRIGHT_TOP_LEFT,
                            {0, 64, 256, 192},
                            {0, 0, 192, 256}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(InferenceImageTest, FindsTheMiddleOfFaces) {
  const cv::Mat image(kLandscape, CV_8UC3, kGray);
  // The second face shrinks to 2x2 at (0, 32); its middle (0.5, 32.5) becomes the even (0, 32).
  const std::vector<cv::Rect> faces = {{100, 100, 50, 50}, {0, 0, 5, 5}};
  const auto centers = [&](pellux::RotationType rotation) {
    return MakeInferenceImage(image, rotation, faces,
                              Tensor(Options::FIT_CENTERED))
        .subject_centers;
  };
  // The first one lies at (49.5, 81.5), which becomes an even position.
  EXPECT_THAT(centers(pellux::kNoRotation),
              ElementsAre(cv::Point(50, 82), cv::Point(0, 32)));
  // Undoing the clockwise turn takes (x, y) to (y, 255 - x), so (50, 82) becomes (82, 205).
  EXPECT_THAT(centers(pellux::kRotate90Clockwise),
              ElementsAre(cv::Point(82, 205), cv::Point(32, 255)));
  // An unknown rotation isn't fatal with this resize type; there is still one centre for each
  // face, but at the origin.
  EXPECT_THAT(centers(pellux::kUnknownRotation),
              ElementsAre(cv::Point(0, 0), cv::Point(0, 0)));
}

// A tensor that is not square, as it lies before the image is upright.
TEST(InferenceImageTest, TakesAnImageOfTheRightSizeAsItIs) {
  Options::InputTensor tensor = Tensor(Options::FIT_CENTERED);
  tensor.set_height(192);
  // cv::Mat takes rows before columns, so this is 256 wide and 192 high, just like the tensor.
  const cv::Mat landscape(192, 256, CV_8UC3, kGray);
  // The same address proves that nothing was copied; that takes a matching size, three channels
  // and no turn.
  EXPECT_EQ(
      MakeInferenceImage(landscape, pellux::kNoRotation, {}, tensor).rgb.data,
      landscape.data);
  const InferenceImage turned =
      MakeInferenceImage(cv::Mat(256, 192, CV_8UC3, kGray),
                         pellux::kRotate90CounterClockwise, {}, tensor);
  // The quarter turn swaps the tensor's sides to 192x256, which the image fills without resizing.
  EXPECT_EQ(turned.region, cv::Rect(0, 0, 192, 256));
  EXPECT_EQ(turned.rgb.size(), landscape.size());
}

TEST(CompoundTensorTest, HoldsColorsAndTheWayToTheNextCenter) {
  const Options::InputTensor tensor = Tensor(Options::STRETCH);
  // The two ends of the 8-bit range and a value between them, to check the mapping to -0.5 to 0.5.
  const cv::Mat rgb(256, 256, CV_8UC3, cv::Scalar(0, 128, 255));
  const cv::Mat compound =
      MakeCompoundTensor(rgb, {{50, 60}, {70, 60}}, /*sigma=*/5, tensor);
  // at() takes the row first, so this is the centre (50, 60).
  const cv::Vec4f center = compound.at<cv::Vec4f>(60, 50);
  EXPECT_FLOAT_EQ(center[0], -0.5f);
  EXPECT_FLOAT_EQ(center[1], -0.5f + 128 / 255.0f);
  EXPECT_FLOAT_EQ(center[2], 0.5f);
  EXPECT_EQ(center[3], 1);
  // 4 to the right and 3 down is a distance of 5, which is sigma.
  EXPECT_FLOAT_EQ(compound.at<cv::Vec4f>(63, 54)[3], std::exp(-0.5f));
  // 5 from the second centre but 25 from the first: the nearer one decides.
  EXPECT_FLOAT_EQ(compound.at<cv::Vec4f>(60, 75)[3], std::exp(-0.5f));
  // 10 from both centres gives exp(-100 / 50); adding up their shares would give twice that.
  EXPECT_FLOAT_EQ(compound.at<cv::Vec4f>(60, 60)[3], std::exp(-2.0f));
}

TEST(MapMaskToImageTest, ShowsTheImageAsItLies) {
  cv::Mat mask(256, 256, CV_8U, cv::Scalar(0));
  // Row 205, column 82 is the point (82, 205), where the clockwise case above puts the face centre
  // (50, 82).
  mask.at<uint8_t>(205, 82) = 1;
  const cv::Mat mapped =
      MapMaskToImage(mask, pellux::kRotate90Clockwise, {0, 32, 256, 192});
  EXPECT_EQ(mapped.size(), cv::Size(256, 192));
  // The turn brings the point back to (50, 82), and cutting out the region takes its top, 32, off
  // the row.
  EXPECT_EQ(mapped.at<uint8_t>(82 - 32, 50), 1);
}

TEST(InferenceImageDeathTest, RefusesImpossibleOptions) {
  // The unknown rotation doesn't get in the way of the first two cases, since only
  // FIT_UPRIGHT_TOP_LEFT insists on a known one.
  const auto make = [](int type, Options::ResizeType resize_type) {
    MakeInferenceImage(cv::Mat(kLandscape, type, kGray),
                       pellux::kUnknownRotation, {}, Tensor(resize_type));
  };
  EXPECT_DEATH(make(CV_8U, Options::STRETCH), "Unsupported image type.");
  // Reached only because 640x480 differs from the tensor's size; an image that fits would return
  // earlier.
  EXPECT_DEATH(make(CV_8UC3, Options::UNKNOWN_RESIZE),
               "This resize type is not handled.");
  EXPECT_DEATH(make(CV_8UC3, Options::FIT_UPRIGHT_TOP_LEFT),
               "This rotation type: 4 is unhandled.");
}

}  // namespace
}  // namespace brivane
