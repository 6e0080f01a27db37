#ifndef WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_PROTRUSION_LIMITER_H_
#define WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_PROTRUSION_LIMITER_H_

#include "wireless/android/camera/eis/lib_eis/crop_protrusion.h"
#include "wireless/android/camera/eis/lib_image/geometry_utils.h"
#include "wireless/android/camera/kalmet/lib_kalmet/budget_timer.h"
#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_options.pb.h"
#include "wireless/android/camera/kalmet/lib_kalmet/virtual_pose.h"

namespace wireless_android_camera {
namespace kalmet {

// Keeps what lies beyond a frame's border out of the steady picture.
class ProtrusionLimiter {
 public:
  // All must outlive the limiter.
  ProtrusionLimiter(const KalmetOptimizationOptions& options,
                    const FrameCameras& cameras, const BudgetTimer& timer);

  // How far the output would reach beyond the frame, as a fraction of its size;
  // negative if it stays inside.
  float Measure(const VirtualPose& pose) const;

  // Pulls the pose towards the real camera until the output stays inside.
  // False, with the reason in the log and the pose unchanged, if that fails.
  bool Limit(const eis::Quaternion& real_rotation, VirtualPose* pose) const;

 private:
  const KalmetOptimizationOptions& options_;
  const FrameCameras& cameras_;
  const BudgetTimer& timer_;
  const eis::CropProtrusion crop_;
};

}  // namespace kalmet
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_PROTRUSION_LIMITER_H_
