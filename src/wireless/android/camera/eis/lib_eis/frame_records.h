#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_FRAME_RECORDS_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_FRAME_RECORDS_H_

#include <cstdint>

#include "wireless/android/camera/common/vector.h"

// What the stabilisation library knows about a camera and about each frame.
// Whoever needs one of these records keeps a copy.
namespace wireless_android_camera {
namespace eis {

// Sizes are in pixels of the sensor's active array.
struct CameraInfo {
  // Takes the place of a frame's focal ratios that are near zero.
  float default_focal_ratio = 0;
  // How far frame timestamps run ahead of the samples' clock.
  int64_t timestamp_offset_us = 0;
  // Principal point, as a fraction of image width - 1 and height - 1.
  float principal_point_x_ratio = 0.5f;
  float principal_point_y_ratio = 0.5f;
  float active_array_size_width = 4032;
  float active_array_size_height = 3024;
  // The region that the output shows at zoom 1.
  float crop_region_width = 4032;
  float crop_region_height = 2272;
};

struct FrameMetadata {
  // Image width over focal length: f = width / focal_ratio pixels.
  float focal_ratio = 0;
  // In active-array pixels. The manager derives them from the camera's crop
  // region and the zoom.
  float crop_window_width = 0;
  float crop_window_height = 0;
  float zoom_ratio = 1;
  // The focal ratio of the virtual camera, without lens correction.
  float lock_focal_ratio = 0;
  int64_t exposure_time_ns = 0;
  // To the manager, the id that its callbacks report; inside the library, the
  // number of frames before this one.
  int64_t frame_index = -1;
  // When the first row's exposure began, on the clocks of the gyro and of the
  // lens-offset samples.
  int64_t gyro_timestamp_ns = 0;
  int64_t lens_offset_timestamp_ns = 0;
  // From the first row to the last.
  int64_t readout_duration_ns = 0;
  // Rotation over the frame interval, about z, y and x, to compare with the
  // image's motion. Compared only while the offset is at most 10.
  common::Vector3_32f gyro_rotation;
  int32_t motion_history_offset = 11;
};

// Hosts send these numbers. Beyond a few seconds they are no camera's: sums and
// products of them would overflow, and loops over a frame's time never end.
bool HasPlausibleTimes(const FrameMetadata& frame);

// Whether a frame comes so much later than usual that nobody compares it with
// the one before, while the phone may have turned anywhere: stabilisers then
// forget how they moved. `last_interval_ns` lies between the two frames before
// it, or is 0. Where frames are far apart, as in the dark, one may be lost.
bool IsPause(int64_t interval_ns, int64_t last_interval_ns);

// How the image moved from the frame before to this one. Positions are relative
// to the image centre, in units of the larger image side.
struct MotionRecord {
  int32_t num_correspondences = 0;
  int32_t num_homography_inliers = 0;
  float center_x = 0;
  float center_y = 0;
  // Eigenvalues of the inliers' covariance.
  float spread_major = 1;
  float spread_minor = 1;
  float homography_confidence = 0;
  float angle_x = 0;
  float angle_y = 0;
  float angle_z = 0;
  common::Vector3_32f translation;
  int32_t num_pose_inliers = 0;
  float pose_confidence = 0;
  float focal_length = 0;  // In pixels, like the principal point.
  float principal_x = 0;
  float principal_y = 0;
  bool homography_valid = false;
  bool pose_valid = false;
};

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_FRAME_RECORDS_H_
