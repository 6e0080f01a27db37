/*
 * Defines the metadata that host and nodes exchange as one table, in which a tag's position is its
 * id. Nodes look ids up by name through TagId, normally while compiling, whereas the host sends
 * the number. A type code in turn picks the size of one value from kTypeSizes. The order is
 * therefore part of the interface: a tag put in the middle would shift the ids of those after it,
 * so the table has to change in step with the host's header.
 */
#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_METADATA_TAGS_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_METADATA_TAGS_H_

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <string_view>

#include "wireless/android/camera/common/android_types_utility.h"

namespace wireless_android_camera {
namespace quillrun {

// One kind of metadata that the host and the nodes exchange for each frame.
struct MetadataTag {
  // Must be unique, since TagId stops at the first match and would never reach a second tag of the
  // same name. Written in lower case; the host's header has the same name in capitals.
  std::string_view name;
  // Also the index into kTypeSizes, so a new code needs an entry there.
  common::ElementTypeCode type_code;
  // Times the size of the type, this gives the bytes per frame: gyro_roll has 20 floats, so 80
  // bytes. Arrays that nodes keep for a tag have to agree with it. The 1650 of a grid transform
  // are 33 x 25 points with an x and a y each.
  uint32_t count;  // Values per frame.
};

// The host names a tag by its place in this table.
inline constexpr MetadataTag kMetadataTags[] = {
    {"sof_timestamp", common::kInt64Code, 1},
    {"sensor_crop_info", common::kInt32Code, 4},
    {"sensor_fd_buffer_crop_info", common::kInt32Code, 4},
    {"exposure_time", common::kUint32Code, 1},
    {"rolling_shutter_skew", common::kInt64Code, 1},
    {"noise_profile", common::kDoubleCode, 8},
    {"video_stabilization_mode", common::kUint32Code, 1},
    {"lens_distortion_coefficients", common::kFloatCode, 12},
    {"lens_distortion_optical_center", common::kFloatCode, 2},
    {"lens_distortion_normalization", common::kFloatCode, 2},
    {"lens_distortion_active_rectangle", common::kUint32Code, 4},
    {"lens_distortion_valid_rectangle", common::kUint32Code, 4},
    {"camera_id", common::kUint32Code, 1},
    {"realtime_grid_transform", common::kFloatCode, 1650},
    {"video_grid_transform", common::kFloatCode, 1650},
    {"lens_vcm_position", common::kInt32Code, 1},
    {"color_correction_matrix", common::kFloatCode, 9},
    {"white_balance_gains", common::kFloatCode, 3},
    {"lux_index", common::kFloatCode, 1},
    {"focal_length_mm", common::kFloatCode, 1},
    {"sensor_width_mm", common::kFloatCode, 1},
    {"active_sensor_array_size", common::kInt32Code, 2},
    {"time_budget_in_ms", common::kInt64Code, 1},
    {"distortion_correction_mode", common::kUint32Code, 1},
    {"lens_shading_map", common::kFloatCode, 884},
    {"gamma_lut_845", common::kInt32Code, 256},
    {"digital_gain", common::kFloatCode, 1},
    {"sensor_analog_gain", common::kFloatCode, 1},
    {"gyro_azimuth", common::kFloatCode, 20},
    {"gyro_pitch", common::kFloatCode, 20},
    {"gyro_roll", common::kFloatCode, 20},
    {"gyro_timestamp", common::kInt64Code, 20},
    {"gyro_arrival_timestamp", common::kInt64Code, 20},
    {"eis_crop_margin", common::kFloatCode, 1},
    {"ois_x_readout", common::kFloatCode, 20},
    {"ois_y_readout", common::kFloatCode, 20},
    {"ois_timestamp", common::kInt64Code, 20},
    {"noise_param", common::kDoubleCode, 4},
    {"ltm_curve_lut_845", common::kUint32Code, 64},
    {"ltm_scale_lut_845", common::kUint32Code, 64},
    {"video_resolution", common::kUint32Code, 2},
    {"preview_resolution", common::kUint32Code, 2},
    {"snapshot_resolution", common::kUint32Code, 2},
    {"gtm_lut_845", common::kUint64Code, 64},
    {"sensor_sensitivity", common::kInt32Code, 1},
    {"sof_hal_timestamp", common::kInt64Code, 1},
    {"sof_aligned_timestamp", common::kInt64Code, 1},
    {"soe_hal_timestamp", common::kInt64Code, 1},
    {"soe_aligned_timestamp", common::kInt64Code, 1},
    {"sensor_timestamp", common::kInt64Code, 1},
    {"noise_reduction_mode", common::kUint32Code, 1},
    {"sensor_frame_duration", common::kInt64Code, 1},
    {"video_stream_on", common::kUint8Code, 1},
    {"eis_compensation_transform", common::kFloatCode, 9},
    {"total_gain", common::kFloatCode, 1},
    {"scaler_crop_region", common::kInt32Code, 4},
    {"scaler_crop_region_source", common::kInt32Code, 4},
    {"scaler_crop_region_warped", common::kInt32Code, 4},
    {"sensor_timestamp_offset", common::kInt64Code, 1},
    {"sensor_binning_factor", common::kUint32Code, 2},
    {"face_rects", common::kFloatCode, 40},
    {"face_ids", common::kInt32Code, 10},
    {"face_landmarks_xy", common::kFloatCode, 120},
    {"face_landmarks_z", common::kFloatCode, 10},
    {"face_num_landmarks", common::kInt32Code, 60},
    {"face_3d_pose", common::kFloatCode, 30},
    {"thermal_info", common::kFloatCode, 3},
};
// Ids run from 0 to one less than this: the last tag, thermal_info, has 66. It follows the table
// by itself, so code that checks ids against it needs no change when a tag is added.
inline constexpr uint32_t kNumMetadataTags = std::size(kMetadataTags);

// The place of a tag, for nodes, which know their tags by name:
//
//   case TagId("gyro_roll"):
//
// There a wrong name does not compile; elsewhere it ends the process.
constexpr uint32_t TagId(std::string_view name) {
  // A plain search from the start: "gyro_roll" passes 30 other tags and gives 30. In a case label
  // this costs nothing at run time; elsewhere it may be repeated on each call, so ids needed often
  // are better kept.
  for (uint32_t id = 0; id < kNumMetadataTags; ++id) {
    if (kMetadataTags[id].name == name) return id;
  }
  // abort() is not constexpr. An evaluation at compile time that gets here is an error, which is
  // what catches wrong names in case labels.
  std::abort();
}

// Bytes of one value, by type code. References have no size.
inline constexpr size_t kTypeSizes[] = {
    1, 4, 4, 8, 8, sizeof(common::StringView), 4, 8, 1};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_METADATA_TAGS_H_
