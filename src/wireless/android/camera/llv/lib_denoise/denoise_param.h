#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_DENOISE_DENOISE_PARAM_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_DENOISE_DENOISE_PARAM_H_

#include <json/value.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "wireless/android/camera/llv/lib_align/device.h"

namespace wireless_android_camera {
namespace llv {

// How the video denoisers are tuned. Each field has the name of its key in the
// "denoise" section of the tuning text:
//
//   DenoiseParam param(k845Device);
//   param.Parse(tuning["denoise"]);  // Keeps the defaults of absent keys.
//   gain = EntryOrLast(param.contrast_boost, level);
//
// Most lists have an entry per pyramid level, the finest first. Tuning may
// leave them shorter than the pyramid is high, so read them with EntryOrLast().
struct DenoiseParam {
  // Devices 1 and 2 have defaults of their own, all others share theirs.
  explicit DenoiseParam(Device device);

  // False, after naming it in the log, if a key is absent or unusable; the rest
  // is read all the same. Without `load`, compares instead and changes nothing.
  bool Parse(const Json::Value& section, bool load = true);

  bool use_iir = true;
  int32_t pyramid_levels = 3;  // Laplacian ones; a Gaussian one tops them.
  std::vector<float> contrast_boost = {1.15f, 1.15f, 1.15f};
  std::vector<float> contrast_boost_region;  // Per sensor gain, rising.
  std::vector<float> contrast_boost_scale = {1.0f, 0.95f, 0.875f};
  float noise_var = 1024.0f;  // Where no noise profile is known.
  std::vector<float> noise_factor = {1.0f, 0.5f, 0.5f, 0.25f};
  float noise_factor_uv = 0.25f;
  // The noise factor of a scene whose light changes, and what a steady one
  // adds.
  std::vector<float> noise_factor_min = {0.35f, 0.15f, 0.1f, 0.1f};
  std::vector<float> noise_factor_delta = {0.65f, 0.35f, 0.4f, 0.15f};
  // Noise scale of the front and back cameras. Seven sensor gains, rising.
  std::vector<float> region_scale_front;
  std::vector<float> region_scale_back;
  std::vector<float> min_current_weight;
  float min_current_weight_uv = 0.5f;
  // 0 filters with a gain per pixel, 1 per two pixels, 2 per four.
  std::vector<int32_t> speedup_factor = {2, 1, 0};
  // Levels, then the top, then the collapse. 0 leaves it to the runtime.
  std::vector<int32_t> num_threads = {0, 0, 0, 0, 0};
  // Which steps the GPU takes if its library is there.
  std::vector<int32_t> gpu_collapse_flag = {1, 1, 1};
  std::vector<int32_t> gpu_denoise_laplace_flag = {1, 1, 1};
  bool gpu_denoise_gauss_flag = false;
  bool gpu_denoise_uv_flag = false;
  bool gpu_lap_denoise_pyr_down = false;      // Two steps in one.
  bool gpu_lap_down_denoise_pyr_down = true;  // Three steps in one.
  bool use_gpu_nowait = true;
  bool chroma_denoise = false;
  bool skip_motion_compensation = false;
  bool ipu_denoise_flag = false;
};

// An entry of a tuning list. Those that it lacks at its end are like its last.
template <typename T>
T EntryOrLast(const std::vector<T>& list, size_t index) {
  return list.empty() ? T() : list[std::min(index, list.size() - 1)];
}

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_DENOISE_DENOISE_PARAM_H_
