#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_IPU_IPU_PYRAMIDS_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_IPU_IPU_PYRAMIDS_H_

#include <HalideBuffer.h>

#include <cstddef>
#include <cstdint>
#include <vector>

// Pyramids that the image processor makes in its own memory, the finest level
// first. The functions return 0 or error codes of its pipelines.
namespace wireless_android_camera {
namespace llv {

constexpr size_t kNumGaussianPyramidLevels = 5;

// Makes levels 1 to 4 of level 0. Fatal if the pyramid has fewer.
int32_t IpuBuildGaussianPyramid(
    const std::vector<Halide::Runtime::Buffer<uint8_t>*>& gauss_pyramid);

// Makes as many layers as there are Gaussian levels for, each of its own and
// the next one. Goes on after an error, and returns the sum of all.
int32_t IpuBuildLaplacianPyramid(
    const std::vector<Halide::Runtime::Buffer<uint8_t>*>& gauss_pyramid,
    std::vector<Halide::Runtime::Buffer<int16_t>>* laplace_pyramid);

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_IPU_IPU_PYRAMIDS_H_
