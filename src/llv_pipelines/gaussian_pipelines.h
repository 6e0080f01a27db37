#ifndef LLV_PIPELINES_GAUSSIAN_PIPELINES_H_
#define LLV_PIPELINES_GAUSSIAN_PIPELINES_H_

#include <HalideRuntime.h>

#include <array>

// The pipelines on Gaussian pyramids, by the number of levels that they span;
// kGaussianUpsamplers[1] makes an image four times as wide and high:
//
//   kGaussianUpsamplers[1](nullptr, input.raw_buffer(), output.raw_buffer());
//
// Images are 8-bit and have three dimensions: x, y, channel. Any strides will
// do, but on 64-bit machines the product of a dimension's min and stride must
// fit 32 bits: nothing checks that. The output's region, in its own
// coordinates, says what is computed; the input may cover less and then repeats
// its edges. Both must be up to date in host memory. Each returns 0 or one of
// Halide's error codes, after which the output's pixels are as before. No
// engine calls them yet.
namespace llv_pipelines {

using GaussianScaler = int (*)(const void* user_context,
                               halide_buffer_t* input_image,
                               halide_buffer_t* f1);
using GaussianFilter = int (*)(const void* user_context,
                               halide_buffer_t* input_image,
                               bool apply_box_filter, halide_buffer_t* f1);

extern const std::array<GaussianScaler, 2> kGaussianDownsamplers;
extern const std::array<GaussianScaler, 2> kGaussianUpsamplers;

// Low-pass filters: down the pyramid and up again. The box filter smooths the
// coarsest level in between.
extern const std::array<GaussianFilter, 4> kGaussianFilters;

}  // namespace llv_pipelines

#endif  // LLV_PIPELINES_GAUSSIAN_PIPELINES_H_
