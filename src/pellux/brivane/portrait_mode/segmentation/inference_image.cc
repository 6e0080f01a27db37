/*
 * Brings a camera image into the shape a segmentation model takes, and a mask back.
 * MakeInferenceImage first fits the image into the tensor as it lies, then drops alpha, and turns
 * the result upright last; face centres take the same path. MakeCompoundTensor turns that image
 * and the centres into floats. MapMaskToImage goes the other way with the same rotation and the
 * region recorded while fitting, which is in coordinates from before the turn.
 */
#include "pellux/brivane/portrait_mode/segmentation/inference_image.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/check.h"
#include "opencv2/imgproc.hpp"
#include "pellux/brivane/utils/image_utils.h"

namespace brivane {

using pellux::RotationType;

namespace {

using InputTensor = PortraitSegmenterOptions::InputTensor;

// The point of the image that lies in the middle of the tensor if the image,
// once upright, begins in the tensor's left upper corner.
cv::Point2f UprightTopLeftCenter(const cv::Size& image, RotationType rotation,
                                 const cv::Size& tensor) {
  CHECK(rotation <= pellux::kNoRotation)
      << "This rotation type: " << rotation << " is unhandled.";
  // The smaller ratio lets the whole image fit: 640x480 into 256x256 gives min(0.4, 0.53) = 0.4.
  const float scale =
      std::min(static_cast<float>(tensor.width) / image.width,
               static_cast<float>(tensor.height) / image.height);
  // A clockwise turn moves the scene's left upper corner to the right, a half turn to the right
  // and bottom. The image must touch those edges for the padding to end up right and below once
  // upright.
  const bool at_right =
      rotation == pellux::kRotate90Clockwise || rotation == pellux::kRotate180;
  const bool at_bottom = rotation == pellux::kRotate90CounterClockwise ||
                         rotation == pellux::kRotate180;
  // For 640x480 in a half turn, left is 256 - 256 = 0 and top is 256 - 192 = 64, so the result is
  // (128 / 0.4, 64 / 0.4) = (320, 160).
  const float left = at_right ? tensor.width - scale * image.width : 0;
  const float top = at_bottom ? tensor.height - scale * image.height : 0;
  return {(0.5f * tensor.width - left) / scale,
          (0.5f * tensor.height - top) / scale};
}

// The library's function takes its time to find that nothing is left.
float Exp(float exponent) { return exponent < -87 ? 0 : std::exp(exponent); }

cv::Mat FitIntoTensor(const cv::Mat& image, RotationType rotation,
                      const cv::Size& size, const InputTensor& tensor,
                      cv::Rect* region) {
  *region = {{}, size};
  // Shares the pixels instead of copying them, and comes before the resize type is looked at.
  if (image.size() == size) return image;
  const auto& padding = tensor.padding_color();
  // The fourth value is 0, which matters little because alpha is dropped later.
  cv::Mat fitted(size, image.type(),
                 cv::Scalar(padding.r(), padding.g(), padding.b()));
  switch (tensor.resize_type()) {
    case PortraitSegmenterOptions::STRETCH:
      // Covers all of the padding, so the region stays the whole tensor.
      cv::resize(image, fitted, size);
      break;
    case PortraitSegmenterOptions::FIT_CENTERED:
      *region =
          ResizeIntoTarget(image, RectCenter({{}, image.size()}), &fitted);
      break;
    case PortraitSegmenterOptions::FIT_UPRIGHT_TOP_LEFT:
      *region = ResizeIntoTarget(
          image, UprightTopLeftCenter(image.size(), rotation, size), &fitted);
      break;
    default:
      LOG(FATAL) << "This resize type is not handled.";
  }
  return fitted;
}

}  // namespace

InferenceImage MakeInferenceImage(const cv::Mat& image, RotationType rotation,
                                  const std::vector<cv::Rect>& faces,
                                  const InputTensor& tensor) {
  CHECK(image.type() == CV_8UC3 || image.type() == CV_8UC4)
      << "Unsupported image type.";
  const bool quarter_turn = rotation == pellux::kRotate90Clockwise ||
                            rotation == pellux::kRotate90CounterClockwise;
  // The tensor's size before the turn: one of 256x192 takes a quarter-turned image as 192x256.
  const cv::Size size = quarter_turn
                            ? cv::Size(tensor.height(), tensor.width())
                            : cv::Size(tensor.width(), tensor.height());
  const RotationType to_upright = pellux::ReverseRotation(rotation);

  InferenceImage result;
  const cv::Mat fitted =
      FitIntoTensor(image, rotation, size, tensor, &result.region);
  // Shares pixels with `fitted`, perhaps even with the camera's image. cvtColor changes the type
  // and so allocates anew, leaving those untouched.
  cv::Mat rgb = fitted;
  if (fitted.channels() == 4) cv::cvtColor(fitted, rgb, cv::COLOR_RGBA2RGB);
  result.rgb = RotateImage(rgb, to_upright);

  const cv::Rect& region = result.region;
  // Taken from the region, since stretching scales the axes differently.
  const float scale_x = static_cast<float>(region.width) / image.cols;
  const float scale_y = static_cast<float>(region.height) / image.rows;
  for (const cv::Rect& face : faces) {
    const cv::Point center =
        RectCenter(ScaleRect(face, scale_x, scale_y) + region.tl());
    // The centre is still in coordinates from before the turn, so this takes `size` and not the
    // tensor's own.
    result.subject_centers.push_back(RotatePoint(center, size, to_upright));
  }
  return result;
}

cv::Mat MakeCompoundTensor(const cv::Mat& rgb,
                           const std::vector<cv::Point>& centers, float sigma,
                           const InputTensor& tensor) {
  CHECK(rgb.type() == CV_8UC3);
  CHECK(!centers.empty());
  CHECK(tensor.channels() == 4);
  CHECK(tensor.type() == PortraitSegmenterOptions::FLOAT);
  CHECK(tensor.width() == rgb.cols);
  CHECK(tensor.height() == rgb.rows);
  const float min_value = tensor.min_value();
  const float range = tensor.max_value() - min_value;
  CHECK(range > 0);

  // Maps 0 to min_value and 255 to max_value.
  const float step = range / 255;
  // With a sigma of 5 this is 0.02, so a distance of 5 gives exp(-0.02 * 25) = exp(-0.5).
  const float decay = 1 / (2 * sigma * sigma);
  cv::Mat compound(rgb.size(), CV_32FC4);
  for (int y = 0; y < rgb.rows; ++y) {
    const cv::Vec3b* const colors = rgb.ptr<cv::Vec3b>(y);
    cv::Vec4f* const row = compound.ptr<cv::Vec4f>(y);
    for (int x = 0; x < rgb.cols; ++x) {
      // Replaced by the first centre, of which there is at least one.
      float square = std::numeric_limits<float>::infinity();
      for (const cv::Point& center : centers) {
        const float dx = x - center.x;
        const float dy = y - center.y;
        square = std::min(square, dy * dy + dx * dx);
      }
      for (int c = 0; c < 3; ++c) {
        row[x][c] = min_value + step * colors[x][c];
      }
      // Stays between 0 and 1 whatever the tensor's value range is.
      row[x][3] = Exp(-decay * square);
    }
  }
  return compound;
}

cv::Mat MapMaskToImage(const cv::Mat& mask, RotationType rotation,
                       const cv::Rect& region) {
  // Turning comes first because the region describes the image as it lies. The result is as large
  // as the region, not as the camera's image.
  return RotateImage(mask, rotation)(region);
}

}  // namespace brivane
