#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_TRIPOD_DETECTOR_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_TRIPOD_DETECTOR_H_

#include <cstdint>
#include <deque>

#include "wireless/android/camera/common/vector.h"

namespace wireless_android_camera {
namespace eis {

// The defaults suit gyro samples in radians per second, 100 to decide by.
struct TripodDetectorParams {
  // Bounds on each axis' absolute mean and variance over the window.
  float mean_threshold = 0.004f;
  float variance_threshold = 0.001f;
  // A sample with a component beyond the threshold counts this much more.
  float large_motion_gain = 5.0f;
  float large_motion_threshold = 0.02f;
  int64_t window_size = 100;
  // Off the tripod, both bounds grow by a step with each sample, from the
  // initial to the largest factor.
  float threshold_scale_step = 0.001f;
  float initial_threshold_scale = 1.0f;
  float max_threshold_scale = 1.0f;
};

// Tells from a stream of gyro samples whether the camera stands still, as on a
// tripod:
//
//   detector.Update({sample.x, sample.y, sample.z});
//   if (detector.in_tripod_mode()) IgnoreNoise(&sample);
class TripodDetector {
 public:
  explicit TripodDetector(const TripodDetectorParams& params);

  void Update(common::Vector3_32f sample);
  bool in_tripod_mode() const { return in_tripod_mode_; }

 private:
  bool Evaluate();

  const TripodDetectorParams params_;
  bool in_tripod_mode_ = false;
  float threshold_scale_;
  std::deque<common::Vector3_32f> window_;
};

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_TRIPOD_DETECTOR_H_
