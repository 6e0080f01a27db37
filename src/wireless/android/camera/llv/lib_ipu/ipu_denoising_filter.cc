/*
 * Picks a pipeline from a table by pyramid level, runs it with the caller's buffers and passes its
 * result on. Both functions share one checked lookup, so the length of a table decides which
 * levels are accepted.
 */
#include "wireless/android/camera/llv/lib_ipu/ipu_denoising_filter.h"

#include <cstddef>

#include "base/log.h"
#include "korvane/apps/halide/ipu_pipelines.h"

namespace wireless_android_camera {
namespace llv {
namespace {

// The index is the level, so the order matters. The element type comes from the first pipeline,
// and the compiler rejects one with another signature.
constexpr decltype(&ipu_FxpProfiledGaussWienerFilterL0Halide) kGaussFilters[] =
    {&ipu_FxpProfiledGaussWienerFilterL0Halide,
     &ipu_FxpProfiledGaussWienerFilterL1Halide,
     &ipu_FxpProfiledGaussWienerFilterL2Halide,
     &ipu_FxpProfiledGaussWienerFilterL3Halide,
     &ipu_FxpProfiledGaussWienerFilterL4Halide};

// Ends at level 3 because a level also needs the next coarser one, and 4 is the coarsest.
constexpr decltype(&ipu_FxpLaplaceDenoiseDownL0Halide) kLaplaceDenoisers[] = {
    &ipu_FxpLaplaceDenoiseDownL0Halide, &ipu_FxpLaplaceDenoiseDownL1Halide,
    &ipu_FxpLaplaceDenoiseDownL2Halide, &ipu_FxpLaplaceDenoiseDownL3Halide};

template <typename Pipeline, size_t kNumLevels>
Pipeline PipelineOf(int32_t level, const Pipeline (&pipelines)[kNumLevels]) {
  // A negative level becomes a huge unsigned number, -1 for example 4294967295, so one comparison
  // covers both ends. LOG(FATAL) ends the process before the table is read.
  if (static_cast<uint32_t>(level) >= kNumLevels) {
    LOG(FATAL) << "invalid pyr_level: " << level;
  }
  return pipelines[level];
}

}  // namespace

int32_t IpuGaussWienerFilter(halide_buffer_t* current,
                             halide_buffer_t* previous,
                             halide_buffer_t* alignment_map,
                             halide_buffer_t* noise_profile, float noise_factor,
                             float min_current_weight, int32_t level,
                             halide_buffer_t* output) {
  return PipelineOf(level, kGaussFilters)(
      nullptr, current, previous, alignment_map, noise_profile, noise_factor,
      min_current_weight, output);
}

int32_t IpuLaplaceDenoisePyrDown(
    halide_buffer_t* current, halide_buffer_t* next_current,
    halide_buffer_t* next_denoised, halide_buffer_t* previous_laplace,
    halide_buffer_t* alignment_map, halide_buffer_t* noise_profile,
    float noise_factor, float contrast_boost, float min_current_weight,
    int32_t level, halide_buffer_t* denoised_laplace,
    halide_buffer_t* denoised) {
  return PipelineOf(level, kLaplaceDenoisers)(
      nullptr, current, next_current, next_denoised, previous_laplace,
      alignment_map, noise_profile, noise_factor, contrast_boost,
      min_current_weight, denoised_laplace, denoised);
}

}  // namespace llv
}  // namespace wireless_android_camera
