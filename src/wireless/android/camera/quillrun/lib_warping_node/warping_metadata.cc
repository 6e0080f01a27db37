#include "wireless/android/camera/quillrun/lib_warping_node/warping_metadata.h"

#include "wireless/android/camera/quillrun/lib_quillnode/latest_metadata.h"

namespace wireless_android_camera {
namespace quillrun {

void WarpingMetadata::KeepForFrame(int64_t frame_id) {
  CarryOver(frame_id, &camera_id);
  CarryOver(frame_id, &video_stabilization_mode);
  CarryOver(frame_id, &rolling_shutter_skew);
  CarryOver(frame_id, &exposure_time);
  CarryOver(frame_id, &active_sensor_array_size);
  CarryOver(frame_id, &sensor_crop_info);
  CarryOver(frame_id, &sensor_width_mm);
  CarryOver(frame_id, &focal_length_mm);
  CarryOver(frame_id, &lens_vcm_position);
  CarryOver(frame_id, &lens_distortion_coefficients);
  CarryOver(frame_id, &lens_distortion_optical_center);
  CarryOver(frame_id, &lens_distortion_normalization);
  CarryOver(frame_id, &lens_distortion_active_rectangle);
  CarryOver(frame_id, &lens_distortion_valid_rectangle);
  CarryOver(frame_id, &distortion_correction_mode);
  CarryOver(frame_id, &video_stream_on);
}

}  // namespace quillrun
}  // namespace wireless_android_camera
