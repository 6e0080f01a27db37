#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_IPU_IPU_LAYERS_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_IPU_IPU_LAYERS_H_

#include <HalideBuffer.h>

#include <cstdint>

namespace wireless_android_camera {
namespace llv {

// Make a pyramid's level for a frame of this size, in memory that the host
// shares with the image processor. False if there is not enough.
[[nodiscard]] bool AllocateIpuGaussianLayer(
    int32_t width, int32_t height, int32_t level,
    Halide::Runtime::Buffer<uint8_t>* layer);

// Its pixels have 10 bits and lie without gaps, so rows are shorter than the
// layer says. Only the image processor may read or write them.
[[nodiscard]] bool AllocateIpuLaplacianLayer(
    int32_t width, int32_t height, int32_t level,
    Halide::Runtime::Buffer<int16_t>* layer);

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_IPU_IPU_LAYERS_H_
