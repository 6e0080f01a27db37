#ifndef PELLUX_BRIVANE_UTILS_HALIDE_UTILS_H_
#define PELLUX_BRIVANE_UTILS_HALIDE_UTILS_H_

#include <HalideBuffer.h>

#include "opencv2/core.hpp"
#include "pellux/base/image_view.h"

// Passes images of floats between OpenCV, Halide and this library without
// copying them:
//
//   cv::Mat tensor(256, 256, CV_32FC4);
//   engine->Run({{"input", TImageViewToHalideBuffer(MatToTImageView(tensor))}},
//               {"mask"}, &outputs);
//   const cv::Mat mask = TImageViewToMat(HalideBufferToTImage(outputs[0]));
//
// Nobody owns the pixels but who did before. Buffers have x as dimension 0, y
// as dimension 1 and the channels, which are neighbours, as dimension 2.
namespace brivane {

pellux::ReadWriteTImageView<float> MatToTImageView(const cv::Mat& mat);

// For reading.
cv::Mat TImageViewToMat(const pellux::ReadOnlyTImageView<float>& view);

Halide::Runtime::Buffer<float> TImageViewToHalideBuffer(
    const pellux::ReadWriteTImageView<float>& view);

// Empty, with a report, if the buffer lies in memory in another way. It may
// lack the dimension of the channels.
pellux::ReadOnlyTImageView<float> HalideBufferToTImage(
    const Halide::Runtime::Buffer<const float>& buffer);

}  // namespace brivane

#endif  // PELLUX_BRIVANE_UTILS_HALIDE_UTILS_H_
