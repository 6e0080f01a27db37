#ifndef WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_ROLLING_SHUTTER_STRENGTH_H_
#define WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_ROLLING_SHUTTER_STRENGTH_H_

#include <deque>
#include <vector>

#include "wireless/android/camera/common/homography_transform.h"
#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/eis/lib_image/geometry_utils.h"
#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_options.pb.h"
#include "wireless/android/camera/lib_face/head_pose.h"

namespace wireless_android_camera {
namespace kalmet {

// Correcting the rolling shutter straightens the scene, but makes a face that
// moves with the camera wobble. So with a face in the picture, the rows' camera
// rotations are pulled towards that of the middle row, as far as the face needs
// it.
class RollingShutterStrength {
 public:
  struct Frame {
    common::Vector2_32f size;
    const common::HomographyTransform& intrinsics;
    eis::Quaternion middle_rotation;
    // Of the face; empty without one.
    const lib_face::LandmarksById& landmarks;
    float gyro_rotating_probability;
    // See MotionTracker. Of the last frame.
    common::Vector3_32f stabilization_ratio;
  };

  explicit RollingShutterStrength(const KalmetOptimizationOptions& options)
      : options_(options) {}

  // Changes the rotations of at least two rows spread over the frame.
  void Apply(const Frame& frame, std::vector<eis::Quaternion>* row_rotations);

  // The part of the way that the last frame's rotations were pulled: 0 corrects
  // the rolling shutter in full, 1 not at all.
  float strength() const { return strength_; }

 private:
  float ComputeStrength(const Frame& frame,
                        const std::vector<eis::Quaternion>& row_rotations);
  // Keeps a part of the last strength, unless that was lower.
  float FallTo(float strength, float release) const;

  const KalmetOptimizationOptions options_;
  float strength_ = 0;
  std::deque<float> gyro_rotating_probabilities_;  // Newest first.
};

}  // namespace kalmet
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_ROLLING_SHUTTER_STRENGTH_H_
