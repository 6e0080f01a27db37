/*
 * Makes up a video frame's metadata from just a tag's index and the frame's id. The tag's name
 * decides: a table of fixed values comes first, then patterns in the name tell sample series,
 * timestamps, lookup tables and plain numbers apart. Only the fixed table outlives a call, so the
 * same arguments give the same values in whatever order they are asked for.
 */
#include "wireless/android/camera/quillrun/careless_host/camera_metadata.h"

#include <cmath>
#include <string_view>
#include <unordered_map>

#include "wireless/android/camera/quillrun/lib_quillnode/metadata_tags.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

constexpr double kFrameNs = 33333333;
// Starts 1000 seconds in, so that an id a little below 0 still has a positive time.
constexpr double kFirstFrameNs = 1e12;

constexpr int kSamplesPerFrame = 7;
// Samples run ahead of the rows that are exposed.
constexpr double kSampleLeadNs = 5e7;

using Values = std::vector<double>;

// Built on the first call and not deleted, so threads that still run at exit can read it. The keys
// are views of literals, which last as long.
const std::unordered_map<std::string_view, Values>& Constants() {
  static const auto& constants =
      *new std::unordered_map<std::string_view, Values>{
          {"sensor_crop_info", {0, 376, 4032, 2272}},
          {"sensor_fd_buffer_crop_info", {0, 376, 4032, 2272}},
          {"exposure_time", {10000000}},
          {"rolling_shutter_skew", {30000000}},
          {"lens_distortion_coefficients",
           {-0.1, 0.01, 0, 0, 0, 0, 0.001, 0.001, 0, 0, 0, 0}},
          {"lens_distortion_optical_center", {2016, 1512}},
          {"lens_distortion_normalization", {2500, 2500}},
          {"lens_distortion_active_rectangle", {0, 0, 4032, 3024}},
          {"lens_distortion_valid_rectangle", {0, 0, 4032, 3024}},
          {"lens_vcm_position", {350}},
          {"color_correction_matrix",
           {1.6, -0.4, -0.2, -0.3, 1.5, -0.2, 0, -0.5, 1.5}},
          {"white_balance_gains", {2, 1, 1.7}},
          {"lux_index", {400}},
          {"focal_length_mm", {4.38}},
          {"sensor_width_mm", {6.17}},
          {"active_sensor_array_size", {4032, 3024}},
          {"time_budget_in_ms", {1}},
          {"eis_crop_margin", {0.1}},
          {"noise_param", {0, 0, 0, 0.1}},
          {"noise_reduction_mode", {2}},
          {"sensor_frame_duration", {kFrameNs}},
          {"eis_compensation_transform", {1, 0, 0.01, 0, 1, 0, 0, 0, 1}},
          {"scaler_crop_region", {0, 376, 4032, 2272}},
          {"face_rects", {3010, 1207, 3390, 1693}},
          {"face_ids", {7}},
          {"face_landmarks_xy",
           {3150, 1350, 3250, 1350, 3200, 1450, 3200, 1550, 3100, 1400, 3300,
            1400}},
          {"face_landmarks_z", Values(6)},
          {"face_num_landmarks", {6}},
          {"face_3d_pose", {5, 10, 0}}};
  return constants;
}

// A value for each sample of a frame.
template <typename Function>
Values Samples(int64_t frame_id, Function value_at) {
  Values samples;
  for (int i = 0; i < kSamplesPerFrame; ++i) {
    // The samples of frame 3 lie at 3 + i / 7, from 3 to about 3.86, and frame 4 goes on at 4, so
    // a series has neither gaps nor repeats.
    const double frame = static_cast<double>(frame_id) +
                         static_cast<double>(i) / kSamplesPerFrame;
    samples.push_back(value_at(frame));
  }
  return samples;
}

}  // namespace

// Does not check tag_id, which must be an index of kMetadataTags. Fixed values and samples keep
// their own length, whatever the tag's count.
std::vector<double> CameraMetadata(uint32_t tag_id, int64_t frame_id) {
  const MetadataTag& tag = kMetadataTags[tag_id];
  const auto constant = Constants().find(tag.name);
  if (constant != Constants().end()) return constant->second;

  const auto begins_with = [&tag](std::string_view prefix) {
    return tag.name.substr(0, prefix.size()) == prefix;
  };
  const bool is_time = tag.name.find("timestamp") != tag.name.npos;
  if (begins_with("gyro_") || begins_with("ois_")) {
    return Samples(frame_id, [&](double frame) {
      if (is_time) return kFirstFrameNs + kSampleLeadNs + kFrameNs * frame;
      // The index shifts the phase, so that different tags do not move in step.
      return (begins_with("ois_") ? 10 : 0.2) * std::sin(frame + tag_id);
    });
  }
  if (is_time) {
    return {kFirstFrameNs + kFrameNs * static_cast<double>(frame_id)};
  }
  // Tables that grow from entry to entry, and numbers like gains and modes.
  Values values(tag.count, 1);
  if (tag.name.find("_lut_") != tag.name.npos) {
    // A count of 4 gives 0, 255.75, 511.5 and 767.25; 1023 itself is not reached.
    for (uint32_t i = 0; i < tag.count; ++i) values[i] = 1023.0 * i / tag.count;
  }
  return values;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
