#ifndef LLV_PIPELINES_WIENER_FILTERS_H_
#define LLV_PIPELINES_WIENER_FILTERS_H_

#include <HalideRuntime.h>

#include <cstdint>

#include "llv_pipelines/ProfiledUVWienerFilterHalide.h"

// Filters that denoise a plane of the current frame in time. Each pixel is
// pulled towards the aligned pixel of the previous result; the less the two
// differ, compared with the noise expected there, the further.
//
// Everything that is known per tile lies on one grid of 16x16 pixels of the
// full frame, whatever the plane's own size: `alignment` holds three values per
// tile, the way to the previous result in full-size pixels (x, y) and a lower
// limit of the current pixel's influence (in twentieths); `noise_profile` holds
// the noise. Tiles beyond these maps take the nearest tile's values, pixels
// beyond an image are mirrored. Exactly the tiles from (min_tx, min_ty) on are
// written to `output`, which shares no memory with an input. `weight` is the
// share of the current pixel that stays unfiltered.
//
// Each filter returns 0, or a Halide error code and leaves its output as it
// was; only where memory runs out, part of it is written.
// ProfiledUVWienerFilterHalide does the same for an interleaved chroma plane.
namespace llv_pipelines {

using LaplaceWienerFilter = int (*)(
    const void* user_context, halide_buffer_t* current_pyramid,
    halide_buffer_t* previous_pyramid, halide_buffer_t* alignment,
    halide_buffer_t* noise_profile, float noise_factor, float contrast_boost,
    int32_t min_tx, int32_t min_ty, int32_t extent_tx, int32_t extent_ty,
    float weight, halide_buffer_t* output);

using GaussWienerFilter =
    int (*)(const void* user_context, halide_buffer_t* current_pyramid,
            halide_buffer_t* previous_pyramid, halide_buffer_t* alignment,
            halide_buffer_t* noise_profile, float noise_factor, int32_t min_tx,
            int32_t min_ty, int32_t extent_tx, int32_t extent_ty, float weight,
            halide_buffer_t* output);

// By speed-up, then by level of the Laplacian pyramid. The filters of speed-up
// 0 weigh every pixel by itself, those of 1 and 2 two and four pixels of a row
// together.
constexpr int kLaplaceWienerFilterSpeedups = 3;
constexpr int kLaplaceWienerFilterLevels = 4;
extern const LaplaceWienerFilter
    kLaplaceWienerFilters[kLaplaceWienerFilterSpeedups]
                         [kLaplaceWienerFilterLevels];

// By level of the Gaussian pyramid.
constexpr int kGaussWienerFilterLevels = 5;
extern const GaussWienerFilter kGaussWienerFilters[kGaussWienerFilterLevels];

}  // namespace llv_pipelines

#endif  // LLV_PIPELINES_WIENER_FILTERS_H_
