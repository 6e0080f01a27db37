#include "wireless/android/camera/quillrun/lib_warping_node/warping_metadata.h"

#include "wireless/android/camera/quillrun/lib_quillnode/latest_metadata.h"

namespace wireless_android_camera {
namespace quillrun {

void WarpingMetadata::KeepForFrame(int64_t frame_id) {
  latest_.CarryOver(frame_id, &camera_id);
  latest_.CarryOver(frame_id, &video_stabilization_mode);
  latest_.CarryOver(frame_id, &rolling_shutter_skew);
  latest_.CarryOver(frame_id, &exposure_time);
  latest_.CarryOver(frame_id, &active_sensor_array_size);
  latest_.CarryOver(frame_id, &sensor_crop_info);
  latest_.CarryOver(frame_id, &sensor_width_mm);
  latest_.CarryOver(frame_id, &focal_length_mm);
  latest_.CarryOver(frame_id, &lens_vcm_position);
  latest_.CarryOver(frame_id, &lens_distortion_coefficients);
  latest_.CarryOver(frame_id, &lens_distortion_optical_center);
  latest_.CarryOver(frame_id, &lens_distortion_normalization);
  latest_.CarryOver(frame_id, &lens_distortion_active_rectangle);
  latest_.CarryOver(frame_id, &lens_distortion_valid_rectangle);
  latest_.CarryOver(frame_id, &distortion_correction_mode);
  latest_.CarryOver(frame_id, &video_stream_on);
}

}  // namespace quillrun
}  // namespace wireless_android_camera
