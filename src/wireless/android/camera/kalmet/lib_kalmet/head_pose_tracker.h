#ifndef WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_HEAD_POSE_TRACKER_H_
#define WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_HEAD_POSE_TRACKER_H_

#include <optional>

#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/lib_face/head_pose.h"

namespace wireless_android_camera {
namespace kalmet {

// Fits a head's pose to its landmarks in frame after frame.
class HeadPoseTracker {
 public:
  explicit HeadPoseTracker(const lib_face::HeadPoseOptions& options)
      : options_(options) {}

  // Starts from what the face tracker says, and answers in the same form: three
  // angles in degrees. Nothing without enough landmarks.
  std::optional<common::Vector3_32f> Track(
      const lib_face::LandmarksById& landmarks,
      const common::Vector3_32f& face_angles);

 private:
  const lib_face::HeadPoseOptions options_;
  std::optional<lib_face::HeadPose> pose_;  // Of the last frame with a face.
};

}  // namespace kalmet
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_HEAD_POSE_TRACKER_H_
