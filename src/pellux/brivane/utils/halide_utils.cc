/*
 * Converts between OpenCV matrices, image views and Halide buffers by handing on the pointer and
 * translating sizes and strides, so the pixels stay where they are. A matrix goes through a view
 * to become a buffer, and through a view on the way back. Strides of views and buffers count
 * floats, those of cv::Mat bytes. Going from a buffer to a view can fail, because a buffer may
 * have layouts that the view is not given a way to express.
 */
#include "pellux/brivane/utils/halide_utils.h"

#include <string>

#include "absl/strings/str_format.h"
#include "base/check.h"
#include "pellux/base/error_report.h"

namespace brivane {

using pellux::ReadOnlyTImageView;
using pellux::ReadWriteTImageView;

namespace {

using ConstBuffer = Halide::Runtime::Buffer<const float>;

// Why a buffer is no image with neighbouring channels; empty if it is one.
std::string FindObstacle(const ConstBuffer& buffer) {
  // Comes first, since the strides of dimensions 0 and 1 are read below.
  if (buffer.dimensions() != 2 && buffer.dimensions() != 3) {
    return absl::StrFormat(
        "Expecting buffer_t has dimensions of 2 or 3, current=%d",
        buffer.dimensions());
  }
  for (int i = 0; i < buffer.dimensions(); ++i) {
    if (buffer.dim(i).min() != 0) {
      return absl::StrFormat(
          "Expecting Halide::Runtime::Buffer has min = 0 at each dimension, "
          "current=%d",
          buffer.dim(i).min());
    }
  }
  const int channels = buffer.channels();
  const int x_stride = buffer.dim(0).stride();
  const int y_stride = buffer.dim(1).stride();
  const int c_stride = buffer.dimensions() == 3 ? buffer.dim(2).stride() : 1;
  // With a single channel nothing steps by this stride, so any value will do.
  if (channels > 1 && c_stride != 1) {
    return absl::StrFormat(
        "Expecting c_stride == 1 for kPixelContiguous, current = %d", c_stride);
  }
  // The expected y stride in the report keeps the gap at the end of a row: with 4 pixels of 2
  // channels and strides 3 and 12 it is 12 + 4 * (2 - 3) = 8.
  if (x_stride != channels) {
    return absl::StrFormat(
        "Expecting strides x/y/c in [%d/%d/%d], current=[%d/%d/%d]", channels,
        y_stride + buffer.width() * (channels - x_stride), 1, x_stride,
        y_stride, c_stride);
  }
  return "";
}

}  // namespace

ReadWriteTImageView<float> MatToTImageView(const cv::Mat& mat) {
  CHECK(mat.depth() == CV_32F);
  return {mat.cols, mat.rows, mat.channels(), mat.step / sizeof(float),
          reinterpret_cast<float*>(mat.data)};
}

cv::Mat TImageViewToMat(const ReadOnlyTImageView<float>& view) {
  if (view.data() == nullptr) return {};
  // cv::Mat takes no pointer to const, hence the cast; writing to the result would change pixels
  // that the view only lends for reading.
  return {view.height(), view.width(), CV_32FC(view.channels()),
          const_cast<float*>(view.data()), view.row_stride() * sizeof(float)};
}

Halide::Runtime::Buffer<float> TImageViewToHalideBuffer(
    const ReadWriteTImageView<float>& view) {
  const halide_dimension_t dimensions[] = {
      {0, view.width(), static_cast<int32_t>(view.sample_stride())},
      {0, view.height(), static_cast<int32_t>(view.row_stride())},
      {0, view.channels(), static_cast<int32_t>(view.channel_stride())}};
  return Halide::Runtime::Buffer<float>(view.data(), 3, dimensions);
}

ReadOnlyTImageView<float> HalideBufferToTImage(const ConstBuffer& buffer) {
  const std::string obstacle = FindObstacle(buffer);
  if (!obstacle.empty()) {
    pellux::PrintBaseLibraryError("halide_utils.h", __LINE__, __func__, "%s",
                                  obstacle.c_str());
    return {};
  }
  return {buffer.width(), buffer.height(), buffer.channels(),
          static_cast<size_t>(buffer.dim(1).stride()), buffer.data()};
}

}  // namespace brivane
