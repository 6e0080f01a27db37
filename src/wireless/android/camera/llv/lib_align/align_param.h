#ifndef WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_ALIGN_PARAM_H_
#define WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_ALIGN_PARAM_H_

#include <json/value.h>

#include <cstdint>
#include <optional>
#include <vector>

#include "wireless/android/camera/llv/lib_align/device.h"

namespace wireless_android_camera {
namespace llv {

// Pyramid levels that the aligner works on; level 0 is the frame.
constexpr int32_t kNumPyramidLevel = 5;

// How the frame aligner is tuned. Each field has the name of its key in the
// "align" section of the tuning text:
//
//   std::optional<AlignParam> param = AlignParam::ForDevice(k845Device);
//   if (param) param->Load(tuning["align"]);
//
// Lists have an entry per pyramid level.
struct AlignParam {
  // None, with an error in the log, for unknown devices.
  static std::optional<AlignParam> ForDevice(Device device);

  // Takes over what the section says, as far as the aligner can work with it.
  // False, after naming it in the log, if a key is absent or unusable; that one
  // keeps its value.
  bool Load(const Json::Value& section);

  // Goes through the keys without asking what they mean to the aligner. Without
  // `load`, compares instead and changes nothing.
  bool Parse(const Json::Value& section, bool load);

  // Whether the search looks for detail in the level below the finest that it
  // searches.
  bool TestsForFlatness() const {
    return last_process_level < kNumPyramidLevel &&
           valid_gradient_ratio[last_process_level] != 1.0f;
  }

  int32_t last_process_level = 2;  // The finest that is searched; 5 for none.
  int32_t baseline_search_radius = 128;  // Unused.
  // The search moves a tile by less than this. Negative: not at all.
  std::vector<int32_t> ilk_search_radius = {-1, -1, 12, 10, 6};
  // Between the centres of tiles, in pixels of the level.
  std::vector<int32_t> ilk_tile_stride = {16, 16, 16, 16, 12};
  // The kernel that reduces a level to the next: 0 is 4x4, 1 is 3x3, more is
  // 3x3 for the first reduction and 5x5 for the others.
  int32_t use_gauss3x3 = 1;
  bool enable_hvx = false;  // The signal processor may do the first reduction.
  // Whether the GPU, if its library is there, reduces a level and makes its
  // Laplacian one.
  std::vector<int32_t> gpu_gauss_up_flag = {1, 1, 1, 1};
  std::vector<int32_t> gpu_laplace_down_flag = {1, 1, 1, 1};

  // These two follow from the denoiser's tuning and have no key. Some GPU steps
  // make the Laplacian levels by themselves, except for a first frame, and some
  // keep them in memory of their own.
  bool build_laplace_pyramid = true;
  bool laplace_gpu_memory = false;

  bool use_gpu_restart = true;  // Also for the frame before the first.
  bool use_gpu_nowait = true;
  // A tile is tested for flatness if more than this share of its gradients has
  // at most this magnitude. 1.0 switches the test off.
  std::vector<float> valid_gradient_ratio = {1.0f, 1.0f, 0.9f, 1.0f, 1.0f};
  std::vector<int32_t> valid_gradient_intensity = {0, 0, 8, 0, 0};
  int32_t flat_thld_shift = 30;
  float flat_thld_scale = 1.0f;  // Of the noise, in the flatness threshold.
  // Large motion weakens all tiles: a sigmoid of the mean displacement.
  float motion_sigmoid_theta = 35.0f;  // Its centre, in pixels.
  float motion_sigmoid_slope = -0.5f;
  float motion_penalty_strength = 0.0f;
  int32_t global_motion_search_radius = 4;  // 0 switches the search off.
  int32_t max_motion_radius = -1;           // In pixels; negative: any.
  // Moves the whole frame instead of its tiles.
  bool use_single_translation_align = false;
  int32_t single_translation_align_level = 4;
  int32_t single_translation_align_radius = 4;
  bool ipu_align_flag = false;

 private:
  AlignParam() = default;
};

}  // namespace llv
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LLV_LIB_ALIGN_ALIGN_PARAM_H_
