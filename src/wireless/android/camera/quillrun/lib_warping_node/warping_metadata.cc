/*
 * Carries slowly changing camera facts over to a new frame, so that later steps can read them
 * under that frame's id alone.
 */
#include "wireless/android/camera/quillrun/lib_warping_node/warping_metadata.h"

#include "wireless/android/camera/quillrun/lib_quillnode/latest_metadata.h"

namespace wireless_android_camera {
namespace quillrun {

// Gyro samples, faces, the crop region and the start of exposure are left out, because they
// describe one frame only and an old value would be wrong for the next.
void WarpingMetadata::KeepForFrame(int64_t frame_id) {
  RepeatLatest(frame_id, &camera_id);
  RepeatLatest(frame_id, &video_stabilization_mode);
  RepeatLatest(frame_id, &rolling_shutter_skew);
  RepeatLatest(frame_id, &exposure_time);
  RepeatLatest(frame_id, &active_sensor_array_size);
  RepeatLatest(frame_id, &sensor_crop_info);
  RepeatLatest(frame_id, &sensor_width_mm);
  RepeatLatest(frame_id, &focal_length_mm);
  RepeatLatest(frame_id, &lens_vcm_position);
  RepeatLatest(frame_id, &lens_distortion_coefficients);
  RepeatLatest(frame_id, &lens_distortion_optical_center);
  RepeatLatest(frame_id, &lens_distortion_normalization);
  RepeatLatest(frame_id, &lens_distortion_active_rectangle);
  RepeatLatest(frame_id, &lens_distortion_valid_rectangle);
  RepeatLatest(frame_id, &distortion_correction_mode);
  RepeatLatest(frame_id, &video_stream_on);
}

}  // namespace quillrun
}  // namespace wireless_android_camera
