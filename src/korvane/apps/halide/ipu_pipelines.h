#ifndef KORVANE_APPS_HALIDE_IPU_PIPELINES_H_
#define KORVANE_APPS_HALIDE_IPU_PIPELINES_H_

#include <HalideRuntime.h>

// Image pipelines that run on the image processor. They are called like those
// that Halide compiles ahead of time: each returns 0, a negative error code of
// Halide's or -1, and tells images without memory how large they have to be.
// Errors are reported through Halide, too.
//
// Afterwards the results are in device memory. halide_copy_to_host() brings
// them back, once the image processor is done. Images must begin at multiples
// of 4. Threads may call at any time, and take turns.
extern "C" {

// --- Pyramids

// Four halvings of an image in one go.
int ipu_PyramidGaussianAllLayersCombinedLaunch(void* user_context,
                                               halide_buffer_t* gaussian_l0_in,
                                               halide_buffer_t* level1,
                                               halide_buffer_t* level2,
                                               halide_buffer_t* level3,
                                               halide_buffer_t* level4);
int ipu_PyramidGaussianAllLayersCombinedLaunch_argv(void** args);
const halide_filter_metadata_t*
ipu_PyramidGaussianAllLayersCombinedLaunch_metadata();

// What an image has more than its half.
int ipu_PyramidLaplaceLayer(void* user_context, halide_buffer_t* gaussian_l0,
                            halide_buffer_t* gaussian_l1,
                            halide_buffer_t* laplace);
int ipu_PyramidLaplaceLayer_argv(void** args);
const halide_filter_metadata_t* ipu_PyramidLaplaceLayer_metadata();

// --- Alignment: refine where tiles have come from. Offsets have three
// components, x, y and the error.

// Tiles of 16 x 16, and of 12 x 12.
int ipu_search_patch_halide(void* user_context, halide_buffer_t* previous,
                            halide_buffer_t* current, halide_buffer_t* offset,
                            halide_buffer_t* refined_offset);
int ipu_search_patch_duplicated_halide(void* user_context,
                                       halide_buffer_t* previous,
                                       halide_buffer_t* current,
                                       halide_buffer_t* offset,
                                       halide_buffer_t* refined_offset);
int ipu_search_patch_stride12_halide(void* user_context,
                                     halide_buffer_t* previous,
                                     halide_buffer_t* current,
                                     halide_buffer_t* offset,
                                     halide_buffer_t* refined_offset);

// --- Denoising: blend the frame with the one before it. The least weight of
// the frame is between 0 and 1.

#define KORVANE_DECLARE_LAPLACE_DENOISER(level)                                \
  int ipu_FxpLaplaceDenoiseDownL##level##Halide(                               \
      void* user_context, halide_buffer_t* curr_gauss_l0,                      \
      halide_buffer_t* curr_gauss_l1, halide_buffer_t* curr_denoised_gauss_l1, \
      halide_buffer_t* prev_laplace, halide_buffer_t* alignment_map,           \
      halide_buffer_t* noise_profile, float noise_factor,                      \
      float contrast_boost, float min_current_weight,                          \
      halide_buffer_t* denoised_laplace, halide_buffer_t* denoised_gauss);
KORVANE_DECLARE_LAPLACE_DENOISER(0)
KORVANE_DECLARE_LAPLACE_DENOISER(1)
KORVANE_DECLARE_LAPLACE_DENOISER(2)
KORVANE_DECLARE_LAPLACE_DENOISER(3)
#undef KORVANE_DECLARE_LAPLACE_DENOISER

#define KORVANE_DECLARE_GAUSS_FILTER(level)                              \
  int ipu_FxpProfiledGaussWienerFilterL##level##Halide(                  \
      void* user_context, halide_buffer_t* current_pyramid,              \
      halide_buffer_t* previous_pyramid, halide_buffer_t* alignment_map, \
      halide_buffer_t* noise_profile, float noise_factor,                \
      float min_current_weight, halide_buffer_t* output);
KORVANE_DECLARE_GAUSS_FILTER(0)
KORVANE_DECLARE_GAUSS_FILTER(1)
KORVANE_DECLARE_GAUSS_FILTER(2)
KORVANE_DECLARE_GAUSS_FILTER(3)
KORVANE_DECLARE_GAUSS_FILTER(4)
#undef KORVANE_DECLARE_GAUSS_FILTER

int ipu_FxpProfiledUVWienerFilterHalide(
    void* user_context, halide_buffer_t* current_uv,
    halide_buffer_t* previous_uv, halide_buffer_t* alignment_map,
    halide_buffer_t* noise_profile, float noise_factor,
    float min_current_weight, halide_buffer_t* output_uv);

}  // extern "C"

#endif  // KORVANE_APPS_HALIDE_IPU_PIPELINES_H_
