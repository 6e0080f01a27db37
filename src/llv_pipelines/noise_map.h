#ifndef LLV_PIPELINES_NOISE_MAP_H_
#define LLV_PIPELINES_NOISE_MAP_H_

// DeriveNoiseMapHalide tells how much noise to expect in each pixel of a small,
// smoothed luma image, in squared 8-bit levels.
//
// `backward_map` holds the linear level behind each level of the image, and
// `combined_noise_scale_` how much the tone curves amplified noise there. `ccm`
// is 3x3, row by row. Pixel x has the lens-shading gains of column offset_x +
// scale_x * x, and so for rows; `lsc_map` has four interleaved channels. The
// gradients and offsets are the sensor's noise per gain: `_s` for what grows
// with the signal, `_o` for what does not.
//
// The output has at least 8 columns. The result is 0, or a Halide error code
// after which the output is as it was.
#include "llv_pipelines/DeriveNoiseMapHalide.h"

#endif  // LLV_PIPELINES_NOISE_MAP_H_
