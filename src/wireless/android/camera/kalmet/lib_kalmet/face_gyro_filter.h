#ifndef WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_FACE_GYRO_FILTER_H_
#define WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_FACE_GYRO_FILTER_H_

#include <array>
#include <cstdint>
#include <vector>

#include "wireless/android/camera/common/homography_transform.h"
#include "wireless/android/camera/common/rectangle.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/eis/lib_eis/frame_records.h"
#include "wireless/android/camera/eis/lib_eis/gyro.h"
#include "wireless/android/camera/eis/lib_image/geometry_utils.h"
#include "wireless/android/camera/kalmet/lib_kalmet/budget_timer.h"
#include "wireless/android/camera/kalmet/lib_kalmet/cost_weights.h"
#include "wireless/android/camera/kalmet/lib_kalmet/face_follower.h"
#include "wireless/android/camera/kalmet/lib_kalmet/head_center.h"
#include "wireless/android/camera/kalmet/lib_kalmet/head_pose_tracker.h"
#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_options.h"
#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_result.h"
#include "wireless/android/camera/kalmet/lib_kalmet/landmark_smoother.h"
#include "wireless/android/camera/kalmet/lib_kalmet/motion_tracker.h"
#include "wireless/android/camera/kalmet/lib_kalmet/rolling_shutter_strength.h"
#include "wireless/android/camera/kalmet/lib_kalmet/virtual_camera.h"

namespace wireless_android_camera {
namespace kalmet {

// The steps of face-aware stabilisation, in their order for each frame:
//
//   filter.ExtractFaceInfo(luma, detected_faces, complete_faces);
//   if (filter.FilterGyro(params, gyro_queue)) filter.FilterFaceGyro(params);
//   if (!filter.ComputeMesh(&result)) filter.MakeCropOnlyResult(&result);
//
// A step that fails takes the last frame's result instead.
class FaceGyroFilter {
 public:
  // The size in which lengths are measured may be smaller than that of the
  // frames, but has the same shape.
  FaceGyroFilter(const common::Vector2_32i& frame_size,
                 const KalmetSettings& settings);

  common::Vector2_32i grid_size() const { return grid_size_; }
  void SetFaceCrop(const std::array<float, 4>& crop) {
    face_follower_.SetCrop(crop);
  }
  void SetGyroOnly(bool gyro_only) { gyro_only_ = gyro_only; }

  // Starts the frame's time budget and finds its face.
  void ExtractFaceInfo(const FaceFollower::Luma& luma,
                       const FaceFollower::Faces& detected,
                       const FaceFollower::Faces& complete);

  // Finds out how the real camera turned while it exposed the frame.
  bool FilterGyro(const eis::FrameMetadata& frame,
                  const eis::GyroQueue& gyro_queue);

  // Chooses the virtual camera's pose.
  void FilterFaceGyro(const eis::FrameMetadata& frame);

  // The warp from the real to the virtual camera. Ends the frame.
  bool ComputeMesh(KalmetResult* result);

  // Hides the border that stabilisation needs, and does nothing else.
  void MakeCropOnlyResult(KalmetResult* result) const;

  // Of the last frame, whatever became of it.
  FaceGyroFilterDebugInfo DebugInfo() const;

 private:
  struct State {
    FollowedFace followed;
    float zoom_ratio = 1;
    // Of the real camera: in the middle of the readout, for rows spread evenly
    // over the frame, and at the top and the bottom of its inner part.
    eis::Quaternion real_rotation;
    std::vector<eis::Quaternion> row_rotations;
    std::vector<eis::Quaternion> edge_rotations;
    common::HomographyTransform real_intrinsics;
    common::HomographyTransform virtual_intrinsics;
    VirtualPose virtual_pose;
    common::HomographyTransform virtual_projection;
    float face_jitter = 0;
  };

  common::HomographyTransform MakeIntrinsics(float focal_ratio) const;
  bool ComputeRealCameraPath(const eis::FrameMetadata& frame,
                             const eis::GyroQueue& gyro_queue);
  void ReusePreviousResult(const eis::FrameMetadata& frame);
  lib_face::LandmarksById LandmarksOfFace() const;
  void MeasureFace(int64_t timestamp_ns);
  FrameMotion DescribeMotion(int64_t timestamp_ns);
  VirtualPose ChoosePose(const FrameCameras& cameras, const FrameMotion& motion,
                         const std::vector<common::Vector3_32f>& landmarks);
  bool KeepInside(const FrameCameras& cameras, VirtualPose* pose);

  const common::Vector2_32i frame_size_;
  const common::Vector2_32i grid_size_;
  const eis::CameraInfo camera_;
  const KalmetOptimizationOptions options_;
  const std::vector<int32_t> landmark_ids_;
  eis::MotionFilteringParams panning_params_;
  const common::Rectangle edge_box_;
  const float crop_zoom_;
  bool gyro_only_;

  BudgetTimer budget_timer_;
  FaceFollower face_follower_;
  LandmarkSmoother landmark_smoother_;
  HeadPoseTracker head_pose_tracker_;
  MotionTracker motion_tracker_;
  RollingShutterStrength rolling_shutter_strength_;
  CostWeights cost_weights_;
  HeadCenter head_center_;
  VirtualCamera virtual_camera_;

  State current_;
  State previous_;
  // The last frame has no virtual pose of its own, or lies long ago.
  bool previous_result_used_ = false;
  int64_t last_frame_ns_ = 0;  // That had gyro data.
  int64_t last_interval_ns_ = 0;
  double interval_ratio_ = 1;  // As in VirtualCamera::Frame.
  // These outlive a frame.
  common::Vector3_32f stabilization_ratio_;
  eis::Quaternion real_orientation_;
  FaceGyroFilterDebugInfo debug_info_;  // Without the angles.
};

}  // namespace kalmet
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_FACE_GYRO_FILTER_H_
