#ifndef WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_VIRTUAL_CAMERA_H_
#define WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_VIRTUAL_CAMERA_H_

#include <optional>
#include <vector>

#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/eis/lib_image/geometry_utils.h"
#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_options.pb.h"
#include "wireless/android/camera/kalmet/lib_kalmet/virtual_pose.h"

namespace wireless_android_camera {
namespace kalmet {

// Moves the virtual camera from frame to frame, as smoothly as its other aims
// allow: to follow the real camera, to keep the face in its place, and not to
// look past the picture's border.
//
//   VirtualPose pose = camera.CarryAlong(real_rotation);
//   pose = camera.ChoosePose(pose, frame, options);
//   ...
//   camera.MoveTo(pose, real_rotation);
class VirtualCamera {
 public:
  struct Frame {
    const FrameCameras& cameras;
    eis::Quaternion real_rotation;
    // The face's, as fractions of the frame, and where their middle shall be,
    // in pixels.
    const std::vector<common::Vector3_32f>& landmarks;
    common::Vector2_32f head_center;
    // Time since the last frame, compared with that between the two before:
    // above 1 after a lost frame.
    double interval_ratio = 1;
    // The same in thirtieths of a second, for which the options are meant. But
    // slow videos need all their smoothness: their usual step counts as 1.
    double step_size = 1;
  };

  // The pose of the last frame, unless there was none.
  const std::optional<VirtualPose>& pose() const { return pose_; }

  // That pose, turned as the real camera did since then.
  VirtualPose CarryAlong(const eis::Quaternion& real_rotation) const;

  // The best pose that can be found from a start, with the frame's weights.
  VirtualPose ChoosePose(const VirtualPose& start, const Frame& frame,
                         const KalmetOptimizationOptions& options) const;

  void MoveTo(const VirtualPose& pose, const eis::Quaternion& real_rotation);

  // Goes on from another pose, and turns as fast as before.
  void JumpTo(const VirtualPose& pose, const eis::Quaternion& real_rotation);

  // Forgets how fast it turned.
  void Rest() { rotation_change_ = eis::Quaternion(); }

 private:
  std::optional<VirtualPose> pose_;
  eis::Quaternion real_rotation_;  // In the same frame.
  std::optional<VirtualPose> pose_before_;
  eis::Quaternion rotation_change_;  // In the last move.
};

}  // namespace kalmet
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_VIRTUAL_CAMERA_H_
