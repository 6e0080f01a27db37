#ifndef WIRELESS_ANDROID_CAMERA_LIB_FACE_HEAD_POSE_H_
#define WIRELESS_ANDROID_CAMERA_LIB_FACE_HEAD_POSE_H_

#include <cstdint>
#include <map>
#include <vector>

#include "util/task/status.h"
#include "util/task/statusor.h"
#include "wireless/android/camera/common/vector.h"

namespace wireless_android_camera {
namespace lib_face {

// Where a head is in an image and how it is turned, as a rigid model under a
// camera without perspective:
//
//   HeadPose pose;
//   if (InitializeHeadScaleAndTranslation(landmarks, 640, 360, &pose).ok()) {
//     pose = *EstimateHeadPose(landmarks, pose, pose, options);
//     const common::Vector3_32f degrees = HeadPoseToAngles(pose);
//   }
struct HeadPose {
  // Axis times angle, in radians, from the image to the model.
  common::Vector3_32f rotation;
  common::Vector2_32f center;  // Of the model, in pixels.
  float scale = 0;             // Pixels for a unit of the model.
};

struct HeadPoseOptions {
  float landmark_weight = 1;
  // Towards the pose in the last image.
  float rotation_smoothness_weight = 10;
  float translation_smoothness_weight = 0;
  int32_t max_num_iterations = 5;
  float function_tolerance = 1e-6f;
  int32_t image_width = 1920;
  int32_t image_height = 1080;
};

// Landmarks by their id in the face models: x and y as fractions of the image,
// and visibility. Only those with visibility 1 count.
using LandmarksById = std::map<int32_t, common::Vector3_32f>;

// Those that were found, as many as there are both ids and landmarks, in the
// same order.
LandmarksById MakeLandmarksById(
    const std::vector<int32_t>& ids,
    const std::vector<common::Vector3_32f>& landmarks);

// Finds the centre and scale that suit the pose's rotation. ABORTED, changing
// nothing, unless the corners of both eyes and the tip of the nose are visible.
util::Status InitializeHeadScaleAndTranslation(const LandmarksById& landmarks,
                                               int32_t image_width,
                                               int32_t image_height,
                                               HeadPose* pose);

// Starts from `initial_pose` and stays near `previous_pose`, as far as the
// options ask for that. ABORTED with fewer than three useful landmarks, or if
// no head can have them.
util::StatusOr<HeadPose> EstimateHeadPose(const LandmarksById& landmarks,
                                          const HeadPose& previous_pose,
                                          const HeadPose& initial_pose,
                                          const HeadPoseOptions& options);

// About the image's x, y and z axes, in degrees, as in FaceInfo::poses.
common::Vector3_32f HeadPoseToAngles(const HeadPose& pose);
// The rotation that has these angles.
common::Vector3_32f AnglesToHeadRotation(const common::Vector3_32f& angles);

}  // namespace lib_face
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LIB_FACE_HEAD_POSE_H_
