#include "low_light_video.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>
#include <vector>

namespace camera_host {
namespace {

// The library's own tuning, except that contrast_boost_region and
// contrast_boost_scale are 1: the node also sharpens otherwise. It reports
// every key that is missing. Lists go from fine to coarse details, or from low
// to high gains of the sensor.
constexpr std::string_view kTuning = R"({
  "align": {
    "last_process_level": 3,
    "baseline_search_radius": 128,
    "ilk_search_radius": [-1, -1, 12, 10, 6],
    "ilk_tile_stride": [16, 16, 16, 16, 12],
    "use_gauss3x3": 1,
    "enable_hvx": false,
    "gpu_gauss_up_flag": [1, 1, 1, 1],
    "gpu_laplace_down_flag": [1, 1, 1, 1],
    "use_gpu_restart": true,
    "use_gpu_nowait": true,
    "valid_gradient_ratio": [1, 1, 0.9, 1, 1],
    "valid_gradient_intensity": [0, 0, 8, 0, 0],
    "flat_thld_shift": 30,
    "flat_thld_scale": 1,
    "motion_sigmoid_theta": 35,
    "motion_sigmoid_slope": -0.5,
    "motion_penalty_strength": 0,
    "max_motion_radius": -1,
    "global_motion_search_radius": 4,
    "use_single_translation_align": false,
    "single_translation_align_level": 4,
    "single_translation_align_radius": 4,
    "ipu_align_flag": false
  },
  "denoise": {
    "use_iir": true,
    "pyramid_levels": 3,
    "contrast_boost": [1, 1, 1],
    "contrast_boost_region": [1, 1, 1, 1, 1, 1, 1],
    "contrast_boost_scale": [1, 1, 1],
    "noise_var": 1024,
    "noise_factor": [1, 0.5, 0.5, 0.25],
    "noise_factor_uv": 1,
    "noise_factor_min": [0.35, 0.15, 0.1, 0.1],
    "noise_factor_delta": [0.65, 0.35, 0.4, 0.15],
    "region_scale_front": [0.15, 0.1, 0.075, 0.075, 0.075, 0.05, 0.05],
    "region_scale_back": [0.35, 0.2, 0.1, 0.075, 0.05, 0.03, 0.03],
    "min_current_weight": [0.2, 0.2, 0.3, 0.3],
    "min_current_weight_uv": 0.45,
    "speedup_factor": [2, 1, 0],
    "num_threads": [0, 0, 0, 0, 0],
    "gpu_collapse_flag": [1, 1, 1],
    "gpu_denoise_gauss_flag": false,
    "gpu_denoise_laplace_flag": [1, 1, 1],
    "gpu_lap_denoise_pyr_down": false,
    "gpu_lap_down_denoise_pyr_down": true,
    "gpu_denoise_uv_flag": true,
    "use_gpu_nowait": true,
    "chroma_denoise": false,
    "skip_motion_compensation": false,
    "ipu_denoise_flag": false
  }
})";

// The node spends its time on 30 frames per second and lets faster videos pass.
constexpr int64_t kFrameNs = 33300000;

// What the sensor's noise model says for a pixel whose variance is 1.
constexpr double kNoisePerVariance = 0.0025;

}  // namespace

LowLightVideo::LowLightVideo(const QuillLibrary& library, int width, int height)
    : node_(library, QUILL_LOW_LIGHT_NODE), player_(&node_) {
  node_.SetProperty<QuillText>("tuning_data", {kTuning.data(), kTuning.size()});
  node_.SetFrameSize({"frame_in", "frame_out"}, width, height);
}

VideoFrame LowLightVideo::Denoise(const VideoFrame& frame, double noise) {
  const int64_t id = next_frame_++;
  node_.Send<uint32_t>(QUILL_CAMERA_ID, id, {0});
  node_.Send<int64_t>(QUILL_SOF_HAL_TIMESTAMP, id, {id * kFrameNs});
  node_.Send<int64_t>(QUILL_SENSOR_FRAME_DURATION, id, {kFrameNs});

  // Noise that grows with the light, a gradient and an offset, and noise that
  // is always there. Both grow with the gains.
  node_.Send<double>(QUILL_NOISE_PARAM, id,
                     {0, 0, 0, kNoisePerVariance * noise * noise});
  node_.Send<float>(QUILL_TOTAL_GAIN, id, {1});
  node_.Send<float>(QUILL_DIGITAL_GAIN, id, {1});
  node_.Send<float>(QUILL_LUX_INDEX, id, {300});
  node_.Send<int32_t>(QUILL_ACTIVE_SENSOR_ARRAY_SIZE, id,
                      {frame.width, frame.height});
  node_.Send<int32_t>(QUILL_SENSOR_CROP_INFO, id,
                      {0, 0, frame.width, frame.height});
  return player_.Play(frame, id);
}

double EstimateNoise(const VideoFrame& frame) {
  // Slopes and most edges cancel out in the difference of two second
  // derivatives. In flat parts, which are most, noise remains.
  std::vector<int> differences;
  for (int y = 1; y < frame.height - 1; ++y) {
    const uint8_t* const row = &frame.luma[y * frame.width];
    const uint8_t* const above = row - frame.width;
    const uint8_t* const below = row + frame.width;
    for (int x = 1; x < frame.width - 1; ++x) {
      const int across = above[x - 1] - 2 * above[x] + above[x + 1] +
                         below[x - 1] - 2 * below[x] + below[x + 1];
      const int middle = row[x - 1] - 2 * row[x] + row[x + 1];
      differences.push_back(std::abs(across - 2 * middle));
    }
  }
  const auto median = differences.begin() + differences.size() / 2;
  std::nth_element(differences.begin(), median, differences.end());
  // The squares of the weights add up to 36; half of all normally distributed
  // values lie within 0.6745 standard deviations.
  return *median / (6 * 0.6745);
}

}  // namespace camera_host
