/*
 * Chooses tuning values for a device and replaces them with those of a JSON section. Load first
 * lets Parse take over the keys, then checks the values in an order where later checks rely on
 * earlier ones, and puts back the former value of each field that fails. Parse holds the one list
 * of keys, which serves both for loading and for comparing.
 */
#include "wireless/android/camera/llv/lib_align/align_param.h"

#include <algorithm>
#include <cstddef>
#include <string>

#include "base/log.h"
#include "wireless/android/camera/common/json_utils.h"

namespace wireless_android_camera {
namespace llv {
namespace {

constexpr size_t kNumReductions = kNumPyramidLevel - 1;
// The bound also keeps 32 * stride, the smallest frame side, within 32 bits.
constexpr int32_t kMaxTileStride = INT32_MAX / 32;  // A frame has 32 tiles.

bool Within(int32_t value, int32_t least, int32_t most) {
  return value >= least && value <= most;
}

bool AllWithin(const std::vector<int32_t>& values, int32_t least,
               int32_t most) {
  return std::all_of(values.begin(), values.end(),
                     [=](int32_t value) { return Within(value, least, most); });
}

// The flatness test compares a tile with lines of the next finer level that run
// around it. They must fit into the smallest frame, which is 32 tiles wide.
bool FlatnessTestFits(const AlignParam& param) {
  // This must come first: without the test, last_process_level may be 5, which is past the end of
  // the stride list.
  if (!param.TestsForFlatness()) return true;
  const int32_t level = param.last_process_level;
  // For level 3 the tiles there need a stride of at least 16, and those of level 0 at least 1 << 2
  // = 4. Level 4 with its default stride of 12 does not fit.
  return param.ilk_tile_stride[level] >= 16 &&
         param.ilk_tile_stride[0] >= 1 << (level - 1);
}

bool IpuKnowsTiles(const std::vector<int32_t>& stride) {
  return stride[2] == 16 && stride[3] == 16 && stride[4] == 12;
}

}  // namespace

std::optional<AlignParam> AlignParam::ForDevice(Device device) {
  if (device != kTolva2017Device && !Has845(device)) {
    LOG(ERROR) << "Unknown device ID";
    return std::nullopt;
  }
  AlignParam param;
  // With this strength the penalty approaches 255 for large motion, enough to push each known tile
  // to the largest weight.
  if (device == kTolva2017Device) param.motion_penalty_strength = 255.0f;
  if (device == k845Device) param.last_process_level = 3;
  return param;
}

bool AlignParam::Load(const Json::Value& section) {
  // Copied before Parse overwrites the fields. A rejected key thus returns to what this object
  // held before the call, which need not be the device's default.
  const AlignParam previous = *this;
  bool usable = Parse(section, /*load=*/true);
  // Restores one field and lets Load return false, but goes on, so that one bad key does not
  // discard the others.
  const auto limit = [&](bool within_limits, const std::string& key,
                         auto AlignParam::*field) {
    if (within_limits) return;
    LOG(ERROR) << "The aligner cannot work with this " << key
               << ", using default value.";
    this->*field = previous.*field;
    usable = false;
  };

  // The level and the list lengths are checked before FlatnessTestFits, which uses the level as an
  // index into the lists. The upper limit of 5 is allowed and means that no level is searched.
  limit(Within(last_process_level, 2, kNumPyramidLevel), "last_process_level",
        &AlignParam::last_process_level);
  limit(ilk_search_radius.size() >= kNumPyramidLevel, "ilk_search_radius",
        &AlignParam::ilk_search_radius);
  // Unlike the other lists, which may be longer than needed, this one must have exactly one entry
  // per level.
  limit(ilk_tile_stride.size() == kNumPyramidLevel &&
            AllWithin(ilk_tile_stride, 1, kMaxTileStride),
        "ilk_tile_stride", &AlignParam::ilk_tile_stride);
  limit(valid_gradient_ratio.size() >= kNumPyramidLevel, "valid_gradient_ratio",
        &AlignParam::valid_gradient_ratio);
  limit(valid_gradient_intensity.size() >= kNumPyramidLevel &&
            AllWithin(valid_gradient_intensity, 0, 255),
        "valid_gradient_intensity", &AlignParam::valid_gradient_intensity);
  limit(Within(single_translation_align_level, 1, kNumPyramidLevel - 1),
        "single_translation_align_level",
        &AlignParam::single_translation_align_level);

  // These only work together.
  const bool gpu_flags_fit =
      gpu_gauss_up_flag.size() >= kNumReductions &&
      gpu_laplace_down_flag.size() >= gpu_gauss_up_flag.size();
  // The condition was computed once for both lists. If it were computed again after the first had
  // been restored, the second could pass and stay, although the two were not meant for each other.
  limit(gpu_flags_fit, "gpu_gauss_up_flag", &AlignParam::gpu_gauss_up_flag);
  limit(gpu_flags_fit, "gpu_laplace_down_flag",
        &AlignParam::gpu_laplace_down_flag);
  limit(!ipu_align_flag || IpuKnowsTiles(ilk_tile_stride), "ilk_tile_stride",
        &AlignParam::ilk_tile_stride);
  // Evaluated after the strides may have been restored above. The test depends on the level, the
  // strides and the ratios together, so all three go back to values that belong together.
  const bool flatness_test_fits = FlatnessTestFits(*this);
  limit(flatness_test_fits, "last_process_level",
        &AlignParam::last_process_level);
  limit(flatness_test_fits, "ilk_tile_stride", &AlignParam::ilk_tile_stride);
  limit(flatness_test_fits, "valid_gradient_ratio",
        &AlignParam::valid_gradient_ratio);
  return usable;
}

// Fields without a key, build_laplace_pyramid and laplace_gpu_memory, are not listed here, so Load
// leaves them as they are. A new key must be added here to be loaded or compared.
bool AlignParam::Parse(const Json::Value& object, bool load) {
  common::JsonSection section(object, load);
  section.Member("last_process_level", &last_process_level);
  section.Member("baseline_search_radius", &baseline_search_radius);
  section.Member("ilk_search_radius", &ilk_search_radius);
  section.Member("ilk_tile_stride", &ilk_tile_stride);
  section.Member("use_gauss3x3", &use_gauss3x3);
  section.Member("enable_hvx", &enable_hvx);
  section.Member("gpu_gauss_up_flag", &gpu_gauss_up_flag);
  section.Member("gpu_laplace_down_flag", &gpu_laplace_down_flag);
  section.Member("use_gpu_restart", &use_gpu_restart);
  section.Member("use_gpu_nowait", &use_gpu_nowait);
  section.Member("valid_gradient_ratio", &valid_gradient_ratio);
  section.Member("valid_gradient_intensity", &valid_gradient_intensity);
  section.Member("flat_thld_shift", &flat_thld_shift);
  section.Member("flat_thld_scale", &flat_thld_scale);
  section.Member("motion_sigmoid_theta", &motion_sigmoid_theta);
  section.Member("motion_sigmoid_slope", &motion_sigmoid_slope);
  section.Member("motion_penalty_strength", &motion_penalty_strength);
  section.Member("max_motion_radius", &max_motion_radius);
  section.Member("global_motion_search_radius", &global_motion_search_radius);
  section.Member("use_single_translation_align", &use_single_translation_align);
  section.Member("single_translation_align_level",
                 &single_translation_align_level);
  section.Member("single_translation_align_radius",
                 &single_translation_align_radius);
  section.Member("ipu_align_flag", &ipu_align_flag);
  return section.complete();
}

}  // namespace llv
}  // namespace wireless_android_camera
