#ifndef PELLUX_BRIVANE_PORTRAIT_MODE_SEGMENTATION_INFERENCE_IMAGE_H_
#define PELLUX_BRIVANE_PORTRAIT_MODE_SEGMENTATION_INFERENCE_IMAGE_H_

#include <vector>

#include "opencv2/core.hpp"
#include "pellux/base/image_rotation.h"
#include "pellux/brivane/portrait_mode/segmentation/portrait_segmenter_options.pb.h"

// The way from a camera's image to the tensor that a segmentation model wants,
// and back from its mask. A rotation says how the upright scene was turned to
// give the camera's image.
namespace brivane {

// An image as the model sees it: upright, and as large as the tensor. It may
// share the pixels of the camera's image.
struct InferenceImage {
  cv::Mat rgb;
  // What shows the camera's image while that is not upright yet.
  cv::Rect region;
  std::vector<cv::Point> subject_centers;  // One for each face.
};

// The image has 8-bit channels: red, green, blue and perhaps alpha. Another one
// is fatal, as are options that ask for the impossible.
InferenceImage MakeInferenceImage(
    const cv::Mat& image, pellux::RotationType rotation,
    const std::vector<cv::Rect>& faces,
    const PortraitSegmenterOptions::InputTensor& tensor);

// Four floats for each pixel: its colour, and how near the next centre is. That
// is 1 at the centre and exp(-0.5) at a distance of sigma. Wants a centre.
cv::Mat MakeCompoundTensor(const cv::Mat& rgb,
                           const std::vector<cv::Point>& centers, float sigma,
                           const PortraitSegmenterOptions::InputTensor& tensor);

// The mask of the camera's image, given that of the inference image. They may
// share their pixels.
cv::Mat MapMaskToImage(const cv::Mat& mask, pellux::RotationType rotation,
                       const cv::Rect& region);

}  // namespace brivane

#endif  // PELLUX_BRIVANE_PORTRAIT_MODE_SEGMENTATION_INFERENCE_IMAGE_H_
