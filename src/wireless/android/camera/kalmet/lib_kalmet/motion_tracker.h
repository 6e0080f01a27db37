#ifndef WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_MOTION_TRACKER_H_
#define WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_MOTION_TRACKER_H_

#include <cstdint>

#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/eis/lib_image/geometry_utils.h"
#include "wireless/android/camera/kalmet/lib_kalmet/angle_history.h"
#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_options.pb.h"

namespace wireless_android_camera {
namespace kalmet {

// How the real camera, the virtual one and the face move, frame by frame. What
// comes with a timestamp that is not newer than the last is ignored, unless the
// clock began anew.
class MotionTracker {
 public:
  explicit MotionTracker(const KalmetOptimizationOptions& options);

  // The next face starts anew.
  void ForgetFace() { face_.Clear(); }

  // Face angles are in degrees, as in lib_face::FaceInfo. Returns the
  // probability that they are noise.
  float AddFace(const common::Vector3_32f& face_angles, int64_t timestamp_ns);

  // The probability that the view changes on purpose: high while the camera is
  // at rest or the face turns. Without a face whose angles are known,
  // `face_angles` is null.
  float UpdateMotionProbability(const common::Vector3_32f* face_angles,
                                const eis::Quaternion& real_rotation,
                                int64_t timestamp_ns);

  // How much the virtual camera moves compared with the real one, about the z,
  // y and x axes.
  common::Vector3_32f UpdateStabilizationRatio(
      const eis::Quaternion& real_rotation,
      const eis::Quaternion& virtual_rotation, int64_t timestamp_ns);

 private:
  // A camera's turns about its own axes, added up. The angles of its rotation
  // would depend on where it looked first.
  struct Camera {
    void Turn(const eis::Quaternion& new_rotation, int64_t timestamp_ns);

    AngleHistory angles;
    eis::Quaternion rotation;  // Of the newest sample.
  };

  const KalmetOptimizationOptions options_;
  AngleHistory face_;
  Camera real_camera_;
  Camera virtual_camera_;
  common::Vector3_32f face_rotating_;
  common::Vector3_32f camera_rotating_;
  common::Vector3_32f stabilization_ratio_;
};

}  // namespace kalmet
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_MOTION_TRACKER_H_
