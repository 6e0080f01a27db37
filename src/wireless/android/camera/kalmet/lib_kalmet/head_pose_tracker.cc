/*
 * Fits a head pose to landmarks and keeps it, so that the next fit is tied to it but starts from
 * the face tracker's angles.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/head_pose_tracker.h"

namespace wireless_android_camera {
namespace kalmet {

using lib_face::HeadPose;
using lib_face::HeadPoseOptions;

std::optional<common::Vector3_32f> HeadPoseTracker::Track(
    const lib_face::LandmarksById& landmarks,
    const common::Vector3_32f& face_angles) {
  HeadPoseOptions options = options_;
  HeadPose previous, start;
  if (pose_) {
    previous = start = *pose_;
    start.rotation = lib_face::AnglesToHeadRotation(face_angles);
  } else {
    if (!lib_face::InitializeHeadScaleAndTranslation(
             landmarks, options.image_width, options.image_height, &start)
             .ok()) {
      return std::nullopt;
    }
    previous = start;
    // The first guess has no measured rotation, so it must not hold the fit back.
    options.rotation_smoothness_weight = 0;
  }
  const util::StatusOr<HeadPose> pose =
      lib_face::EstimateHeadPose(landmarks, previous, start, options);
  // A failed fit leaves the last good pose for the next frame.
  if (!pose.ok()) return std::nullopt;
  pose_ = *pose;
  return lib_face::HeadPoseToAngles(*pose);
}

}  // namespace kalmet
}  // namespace wireless_android_camera
