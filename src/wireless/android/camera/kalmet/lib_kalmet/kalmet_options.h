#ifndef WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_KALMET_OPTIONS_H_
#define WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_KALMET_OPTIONS_H_

#include "wireless/android/camera/eis/lib_eis/device.h"
#include "wireless/android/camera/eis/lib_eis/frame_records.h"
#include "wireless/android/camera/eis/lib_eis/motion_filtering_params.h"
#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_options.pb.h"
#include "wireless/android/camera/lib_face/face_tracker_options.pb.h"
#include "wireless/android/camera/lib_face/head_pose.h"

namespace wireless_android_camera {
namespace kalmet {

struct KalmetSettings {
  eis::CameraInfo camera;
  lib_face::FaceTrackerOptions face_tracker;
  eis::MotionFilteringParams motion_filter;
  // Stabilisation fills in the image size.
  lib_face::HeadPoseOptions head_pose;
  KalmetOptimizationOptions optimization;
};

// The settings for eis::kOldSelfieDevice, which others share, or for
// eis::kSelfieDevice, where only the gyro holds the camera.
void KalmetDefaultOptions(KalmetOptimizationOptions* options,
                          eis::Device device);

// The faces and landmarks that stabilisation follows.
void KalmetDefaultFaceTrackerOptions(lib_face::FaceTrackerOptions* options);

}  // namespace kalmet
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_KALMET_OPTIONS_H_
