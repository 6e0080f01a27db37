#ifndef WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_MOTION_DETECTORS_H_
#define WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_MOTION_DETECTORS_H_

#include <cstdint>
#include <deque>

#include "wireless/android/camera/common/vector.h"
#include "wireless/android/camera/eis/lib_eis/gyro.h"
#include "wireless/android/camera/eis/lib_eis/motion_filtering_params.h"

// They tell the smoothing when not to hold the virtual camera still.
namespace wireless_android_camera {
namespace eis {

// Judges the gyro samples of a window that ends `lookahead_ns` after `time_ns`,
// or as late as there are samples. A window of 0 begins at `time_ns`. With a
// step above 0, the rotations over steps of that length are judged instead of
// single samples.
//
// Gives the probability of a pan and how far all movement goes one way, both
// from 0 to 1 and both optional, and returns the length of the mean movement.
float DetectPanning(const GyroQueue& gyro_queue,
                    const MotionFilteringParams& params, int64_t time_ns,
                    int64_t lookahead_ns, int64_t window_ns, int64_t step_ns,
                    float* probability, float* collinearity);

// How much the virtual camera should follow the real one because a blurred
// frame shows the movement anyway: 0 to 0.2.
float MotionBlurWeight(float panning_probability,
                       const common::Vector2_32f& blur_vector,
                       const MotionFilteringParams& params);

// Weakens that pull while blur comes in quick bursts, as when walking.
class MotionBlurPeakDetector {
 public:
  explicit MotionBlurPeakDetector(const MotionFilteringParams& params)
      : params_(params) {}

  void Record(const common::Vector2_32f& blur_vector, int64_t frame_index);

  // From 0 to 1, smoothed from frame to frame. The frame rate is in multiples
  // of 30 frames per second.
  float UpdateFactor(int64_t frame_index, float frame_rate);

 private:
  MotionFilteringParams params_;
  // Newest last. A peak carries the index of the frame after it.
  std::deque<float> magnitudes_;
  std::deque<int64_t> peak_frames_;
  float factor_ = 0;
};

}  // namespace eis
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_EIS_LIB_EIS_MOTION_DETECTORS_H_
