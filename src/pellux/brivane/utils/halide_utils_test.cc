/*
 * Sends a matrix to a buffer and back to see that both show the same memory, and feeds buffers of
 * various layouts to the conversion to see which it refuses and with what report. The first test
 * uses a matrix with gaps between its rows, the second takes its layouts from a table.
 */
#include "pellux/brivane/utils/halide_utils.h"

#include <string>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace brivane {
namespace {

using testing::HasSubstr;

// A part of a larger matrix, so that its rows have gaps.
class HalideUtilsTest : public testing::Test {
 protected:
  cv::Mat whole_ = cv::Mat(10, 8, CV_32FC4, cv::Scalar(0, 0, 0, 0));
  // Columns 2 to 6 and rows 3 to 8. A row has 5 * 4 = 20 floats in use, but the next one starts 8
  // * 4 = 32 floats later.
  cv::Mat mat_ = whole_(cv::Rect(2, 3, 5, 6));
};

TEST_F(HalideUtilsTest, BuffersShowMatrices) {
  Halide::Runtime::Buffer<float> buffer =
      TImageViewToHalideBuffer(MatToTImageView(mat_));
  ASSERT_EQ(buffer.dimensions(), 3);
  EXPECT_EQ(buffer.width(), 5);
  EXPECT_EQ(buffer.height(), 6);
  EXPECT_EQ(buffer.channels(), 4);
  // Buffers take x, y and channel, matrices row and column, so both lines mean the same float.
  buffer(4, 2, 3) = 7;
  EXPECT_EQ(mat_.at<cv::Vec4f>(2, 4)[3], 7);

  const cv::Mat back = TImageViewToMat(HalideBufferToTImage(buffer));
  EXPECT_EQ(back.data, mat_.data);
  EXPECT_EQ(back.step, mat_.step);
  EXPECT_EQ(back.size(), mat_.size());
  EXPECT_EQ(back.type(), CV_32FC4);
}

struct BufferCase {
  const char* name;
  int dimensions;
  // Min, extent and stride, in floats, for x, y and channels; `dimensions` says how many entries
  // count.
  halide_dimension_t shape[4];
  const char* report;  // Null for a buffer that is an image.
};

class HalideBufferToTImageTest : public testing::TestWithParam<BufferCase> {};

TEST_P(HalideBufferToTImageTest, RefusesWhatIsNoImage) {
  const BufferCase& c = GetParam();
  // Left unfilled, as the conversions look at the layout and not at the pixels.
  float pixels[100];
  testing::internal::CaptureStdout();
  const cv::Mat mat = TImageViewToMat(HalideBufferToTImage(
      Halide::Runtime::Buffer<const float>(pixels, c.dimensions, c.shape)));
  const std::string report = testing::internal::GetCapturedStdout();
  EXPECT_EQ(mat.empty(), c.report != nullptr);
  EXPECT_THAT(report, HasSubstr(c.report != nullptr ? c.report : ""));
}

INSTANTIATE_TEST_SUITE_P(
    HalideUtils, HalideBufferToTImageTest,
    testing::Values(
        BufferCase{"Gray", 2, {{0, 4, 1}, {0, 3, 4}}, nullptr},
        BufferCase{"OneChannel", 3, {{0, 4, 1}, {0, 3, 4}, {0, 1, 9}}, nullptr},
        BufferCase{
            "OneDimension", 1, {{0, 4, 1}}, "dimensions of 2 or 3, current=1"},
        BufferCase{"Shifted",
                   2,
                   {{0, 4, 1}, {2, 3, 4}},
                   "min = 0 at each dimension, current=2"},
        BufferCase{"Planar",
                   3,
                   {{0, 4, 2}, {0, 3, 8}, {0, 2, 2}},
                   "c_stride == 1 for kPixelContiguous, current = 2"},
        BufferCase{"WithGaps",
                   3,
                   {{0, 4, 3}, {0, 3, 12}, {0, 2, 1}},
                   "strides x/y/c in [2/8/1], current=[3/12/1]"}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace brivane
