/*
 * Sets up the denoising parameters for a device and reads them from a JSON object or compares them
 * with it. The constructor starts from shared defaults and replaces some for devices that Has845()
 * accepts. Parse() passes each key through one JsonSection, with two helpers that also check the
 * length of lists. A bad entry doesn't stop the reading, but makes the result false.
 */
#include "wireless/android/camera/llv/lib_denoise/denoise_param.h"

#include <string>

#include "base/log.h"
#include "wireless/android/camera/common/json_utils.h"

namespace wireless_android_camera {
namespace llv {
namespace {

// Both region scale lists must have exactly this length; the other lists may have any but 0.
constexpr size_t kNumSensorGains = 7;

}  // namespace

DenoiseParam::DenoiseParam(Device device)
    : contrast_boost_region({1.15f, 1.15f, 1.15f, 1.15f, 1.2f, 1.2f, 1.2f}),
      region_scale_front(kNumSensorGains, 1.0f),
      region_scale_back(kNumSensorGains, 1.0f),
      min_current_weight({0.4f, 0.4f, 0.5f, 0.5f}) {
  // Other devices keep the initialisers above and those in the class, so their region scales are
  // all 1.
  if (!Has845(device)) return;
  noise_factor_uv = 1.0f;
  region_scale_front = {0.15f, 0.1f, 0.075f, 0.075f, 0.075f, 0.05f, 0.05f};
  region_scale_back = {0.35f, 0.2f, 0.1f, 0.075f, 0.05f, 0.03f, 0.03f};
  min_current_weight = {0.2f, 0.2f, 0.3f, 0.3f};
  min_current_weight_uv = 0.45f;
  gpu_denoise_uv_flag = true;
  chroma_denoise = device == k845ChromaDevice;
}

bool DenoiseParam::Parse(const Json::Value& object, bool load) {
  common::JsonSection section(object, load);
  bool lengths_fit = true;
  const auto refuse_length = [&](const std::string& key) {
    LOG(ERROR) << "Supplied " << key
               << " of incorrect length, using default value.";
    lengths_fit = false;
  };
  // Without an entry there is no last one to go on with.
  const auto level_list = [&](const std::string& key, auto* list) {
    // By the time the length can be checked, Member() may have overwritten the list, so its value
    // is saved first.
    const auto previous = *list;
    if (section.Member(key, list) && list->empty()) {
      refuse_length(key);
      *list = previous;
    }
  };
  const auto region_scale = [&](const std::string& key,
                                std::vector<float>* list) {
    // A wrong length falls back to 1 for each gain, not to the device's own scales. Six entries
    // for a list that began with 0.15 leave seven times 1.
    if (section.Member(key, list) && list->size() != kNumSensorGains) {
      refuse_length(key);
      list->assign(kNumSensorGains, 1.0f);
    }
  };

  // The order of these calls is the order of the messages in the log, on which the tests rely.
  section.Member("use_iir", &use_iir);
  section.Member("pyramid_levels", &pyramid_levels);
  level_list("contrast_boost", &contrast_boost);
  level_list("contrast_boost_region", &contrast_boost_region);
  level_list("contrast_boost_scale", &contrast_boost_scale);
  section.Member("noise_var", &noise_var);
  level_list("noise_factor", &noise_factor);
  section.Member("noise_factor_uv", &noise_factor_uv);
  level_list("noise_factor_min", &noise_factor_min);
  level_list("noise_factor_delta", &noise_factor_delta);
  region_scale("region_scale_front", &region_scale_front);
  region_scale("region_scale_back", &region_scale_back);
  level_list("min_current_weight", &min_current_weight);
  section.Member("min_current_weight_uv", &min_current_weight_uv);
  level_list("speedup_factor", &speedup_factor);
  section.Member("num_threads", &num_threads);
  level_list("gpu_collapse_flag", &gpu_collapse_flag);
  section.Member("gpu_denoise_gauss_flag", &gpu_denoise_gauss_flag);
  level_list("gpu_denoise_laplace_flag", &gpu_denoise_laplace_flag);
  section.Member("gpu_lap_denoise_pyr_down", &gpu_lap_denoise_pyr_down);
  section.Member("gpu_lap_down_denoise_pyr_down",
                 &gpu_lap_down_denoise_pyr_down);
  section.Member("gpu_denoise_uv_flag", &gpu_denoise_uv_flag);
  section.Member("use_gpu_nowait", &use_gpu_nowait);
  section.Member("chroma_denoise", &chroma_denoise);
  section.Member("skip_motion_compensation", &skip_motion_compensation);
  section.Member("ipu_denoise_flag", &ipu_denoise_flag);
  // Member() returned true for the lists that were refused for their length, so lengths_fit has to
  // report them.
  return lengths_fit && section.complete();
}

}  // namespace llv
}  // namespace wireless_android_camera
