#ifndef WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_LANDMARK_SMOOTHER_H_
#define WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_LANDMARK_SMOOTHER_H_

#include <deque>
#include <vector>

#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/kalmet/lib_kalmet/kalmet_options.pb.h"

namespace wireless_android_camera {
namespace kalmet {

// Takes the tremble out of a face's landmarks: each becomes the mean of its
// places in the last frames, in which old and distant ones count less.
class LandmarkSmoother {
 public:
  // As in lib_face::FaceInfo.
  using Landmarks = std::vector<common::Vector3_32f>;

  // The aspect ratio is width / height of the picture.
  LandmarkSmoother(const KalmetOptimizationOptions& options,
                   float aspect_ratio);

  // Leaves out those that were not found. To be called for every frame, also
  // for those without landmarks: these end the time over which later frames are
  // averaged.
  Landmarks Smooth(Landmarks landmarks);

 private:
  Landmarks AverageOverHistory() const;

  const float aspect_ratio_;
  const float spatial_scale_;
  std::vector<float> frame_weights_;  // Newest first.
  // With y in the unit of x, newest first.
  std::deque<Landmarks> history_;
};

}  // namespace kalmet
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_LANDMARK_SMOOTHER_H_
