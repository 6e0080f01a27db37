#ifndef WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_HEAD_CENTER_H_
#define WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_HEAD_CENTER_H_

#include <optional>
#include <vector>

#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_options.pb.h"
#include "wireless/android/camera/kalmet/lib_kalmet/virtual_pose.h"

namespace wireless_android_camera {
namespace kalmet {

// The middle of a face's landmarks in the picture that a virtual camera makes
// of a frame, in pixels. (0, 0) without landmarks.
common::Vector2_32f ProjectLandmarkCenter(
    const std::vector<common::Vector3_32f>& landmarks, const VirtualPose& pose,
    const FrameCameras& cameras);

// The place, in pixels, where the face shall stay in the steady picture. It
// follows the face slowly, but is never further away than the crop margin.
class HeadCenter {
 public:
  HeadCenter(const KalmetOptimizationOptions& options,
             const common::Vector2_32i& frame_size)
      : options_(options), frame_size_(frame_size.Cast<float>()) {}

  // Landmarks are fractions of the frame; without any, the answer is (0, 0). A
  // face that was not there before may stay where the last virtual pose shows
  // it.
  common::Vector2_32f Update(const std::vector<common::Vector3_32f>& landmarks,
                             bool same_face,
                             const std::optional<VirtualPose>& last_pose,
                             const FrameCameras& cameras);

  // Goes on from another place.
  void MoveTo(const common::Vector2_32f& center) { center_ = center; }

 private:
  common::Vector2_32f Follow(const common::Vector2_32f& face) const;

  const KalmetOptimizationOptions options_;
  const common::Vector2_32f frame_size_;
  bool had_landmarks_ = false;
  std::optional<common::Vector2_32f> center_;
};

}  // namespace kalmet
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_HEAD_CENTER_H_
