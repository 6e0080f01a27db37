#ifndef WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_COST_WEIGHTS_H_
#define WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_COST_WEIGHTS_H_

#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_options.pb.h"

namespace wireless_android_camera {
namespace kalmet {

// What the weights of a frame depend on. Probabilities run from 0 to 1.
struct FrameMotion {
  common::Vector<float, 4> face_pose;  // As in lib_face::FaceInfo.
  float face_weight = -1;
  float face_jitter = 0;
  float motion_probability = 0;
  float gyro_rotating_probability = 0;
};

// Decides for each frame how much smoothness, the real camera's rotation and a
// steady face count. All changes are smoothed over the frames.
class CostWeights {
 public:
  explicit CostWeights(const KalmetOptimizationOptions& options)
      : options_(options), memory_(options) {}

  // The options with the frame's weights in place of the constant ones.
  KalmetOptimizationOptions Adapt(const FrameMotion& motion);

 private:
  const KalmetOptimizationOptions options_;
  KalmetOptimizationOptions memory_;  // The weights of the last frame.
};

}  // namespace kalmet
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_COST_WEIGHTS_H_
