#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_IPU_IPU_DENOISING_FILTER_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_IPU_IPU_DENOISING_FILTER_H_

#include <HalideRuntime.h>

#include <cstdint>

// The image processor has a pipeline for each level of a pyramid. These
// functions choose it and return what it does: 0, or a negative error code.
// Other levels than the given ones are fatal.
namespace wireless_android_camera {
namespace llv {

// Blends a level of a Gaussian pyramid with that of the previous frame. Levels
// 0 to 4.
int32_t IpuGaussWienerFilter(halide_buffer_t* current,
                             halide_buffer_t* previous,
                             halide_buffer_t* alignment_map,
                             halide_buffer_t* noise_profile, float noise_factor,
                             float min_current_weight, int32_t level,
                             halide_buffer_t* output);

// Does the same with a level of the Laplacian pyramid, which it makes from two
// Gaussian ones, and adds the result to the next, coarser level of the denoised
// frame. Levels 0 to 3.
int32_t IpuLaplaceDenoisePyrDown(
    halide_buffer_t* current, halide_buffer_t* next_current,
    halide_buffer_t* next_denoised, halide_buffer_t* previous_laplace,
    halide_buffer_t* alignment_map, halide_buffer_t* noise_profile,
    float noise_factor, float contrast_boost, float min_current_weight,
    int32_t level, halide_buffer_t* denoised_laplace,
    halide_buffer_t* denoised);

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_IPU_IPU_DENOISING_FILTER_H_
