#include "wireless/android/camera/quillrun/lib_quillnode/metadata_tags.h"

#include <cstddef>
#include <iterator>

#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace quillrun {
namespace {

// As the host's side has it.
constexpr struct {
  const char* name;
  int type_code;
  uint32_t count;
  size_t bytes;
} kHostTags[] = {
    {"sof_timestamp", 3, 1, 8},
    {"sensor_crop_info", 1, 4, 16},
    {"sensor_fd_buffer_crop_info", 1, 4, 16},
    {"exposure_time", 6, 1, 4},
    {"rolling_shutter_skew", 3, 1, 8},
    {"noise_profile", 4, 8, 64},
    {"video_stabilization_mode", 6, 1, 4},
    {"lens_distortion_coefficients", 2, 12, 48},
    {"lens_distortion_optical_center", 2, 2, 8},
    {"lens_distortion_normalization", 2, 2, 8},
    {"lens_distortion_active_rectangle", 6, 4, 16},
    {"lens_distortion_valid_rectangle", 6, 4, 16},
    {"camera_id", 6, 1, 4},
    {"realtime_grid_transform", 2, 1650, 6600},
    {"video_grid_transform", 2, 1650, 6600},
    {"lens_vcm_position", 1, 1, 4},
    {"color_correction_matrix", 2, 9, 36},
    {"white_balance_gains", 2, 3, 12},
    {"lux_index", 2, 1, 4},
    {"focal_length_mm", 2, 1, 4},
    {"sensor_width_mm", 2, 1, 4},
    {"active_sensor_array_size", 1, 2, 8},
    {"time_budget_in_ms", 3, 1, 8},
    {"distortion_correction_mode", 6, 1, 4},
    {"lens_shading_map", 2, 884, 3536},
    {"gamma_lut_845", 1, 256, 1024},
    {"digital_gain", 2, 1, 4},
    {"sensor_analog_gain", 2, 1, 4},
    {"gyro_azimuth", 2, 20, 80},
    {"gyro_pitch", 2, 20, 80},
    {"gyro_roll", 2, 20, 80},
    {"gyro_timestamp", 3, 20, 160},
    {"gyro_arrival_timestamp", 3, 20, 160},
    {"eis_crop_margin", 2, 1, 4},
    {"ois_x_readout", 2, 20, 80},
    {"ois_y_readout", 2, 20, 80},
    {"ois_timestamp", 3, 20, 160},
    {"noise_param", 4, 4, 32},
    {"ltm_curve_lut_845", 6, 64, 256},
    {"ltm_scale_lut_845", 6, 64, 256},
    {"video_resolution", 6, 2, 8},
    {"preview_resolution", 6, 2, 8},
    {"snapshot_resolution", 6, 2, 8},
    {"gtm_lut_845", 7, 64, 512},
    {"sensor_sensitivity", 1, 1, 4},
    {"sof_hal_timestamp", 3, 1, 8},
    {"sof_aligned_timestamp", 3, 1, 8},
    {"soe_hal_timestamp", 3, 1, 8},
    {"soe_aligned_timestamp", 3, 1, 8},
    {"sensor_timestamp", 3, 1, 8},
    {"noise_reduction_mode", 6, 1, 4},
    {"sensor_frame_duration", 3, 1, 8},
    {"video_stream_on", 0, 1, 1},
    {"eis_compensation_transform", 2, 9, 36},
    {"total_gain", 2, 1, 4},
    {"scaler_crop_region", 1, 4, 16},
    {"scaler_crop_region_source", 1, 4, 16},
    {"scaler_crop_region_warped", 1, 4, 16},
    {"sensor_timestamp_offset", 3, 1, 8},
    {"sensor_binning_factor", 6, 2, 8},
    {"face_rects", 2, 40, 160},
    {"face_ids", 1, 10, 40},
    {"face_landmarks_xy", 2, 120, 480},
    {"face_landmarks_z", 2, 10, 40},
    {"face_num_landmarks", 1, 60, 240},
    {"face_3d_pose", 2, 30, 120},
    {"thermal_info", 2, 3, 12},
};

TEST(MetadataTagsTest, AgreeWithTheHost) {
  ASSERT_EQ(kNumMetadataTags, std::size(kHostTags));
  for (uint32_t id = 0; id < kNumMetadataTags; ++id) {
    const MetadataTag& tag = kMetadataTags[id];
    EXPECT_EQ(tag.name, kHostTags[id].name);
    EXPECT_EQ(tag.type_code, kHostTags[id].type_code) << tag.name;
    EXPECT_EQ(tag.count, kHostTags[id].count) << tag.name;
    EXPECT_EQ(tag.count * kTypeSizes[tag.type_code], kHostTags[id].bytes)
        << tag.name;
    EXPECT_EQ(TagId(tag.name), id);
  }
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera
