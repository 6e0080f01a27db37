/*
 * Judges from the mean and variance of the latest gyro samples whether the camera is still. Update
 * stores a sample and, once the window is full, lets Evaluate decide anew each time. Evaluate
 * still sees the previous answer in in_tripod_mode_, which Update overwrites afterwards.
 */
#include "wireless/android/camera/eis/lib_eis/tripod_detector.h"

#include <algorithm>
#include <cmath>

#include "base/log.h"

namespace wireless_android_camera {
namespace eis {

TripodDetector::TripodDetector(const TripodDetectorParams& params)
    : params_(params), threshold_scale_(params.initial_threshold_scale) {}

void TripodDetector::Update(common::Vector3_32f sample) {
  const float largest = std::max(
      {std::abs(sample.x()), std::abs(sample.y()), std::abs(sample.z())});
  if (largest > params_.large_motion_threshold) {
    // Makes a push show at once: 0.2 counts as 1, which alone lifts the variance over 100 samples
    // to about 0.01.
    sample *= params_.large_motion_gain;
  }
  window_.push_back(sample);
  const int64_t size = static_cast<int64_t>(window_.size());
  if (size > params_.window_size) window_.pop_front();
  if (size >= params_.window_size) in_tripod_mode_ = Evaluate();
}

bool TripodDetector::Evaluate() {
  // Added up anew each time: running sums would never forget a wild sample.
  common::Vector<double, 3> sum, sum_of_squares;
  for (const common::Vector3_32f& sample : window_) {
    const common::Vector<double, 3> exact = sample.Cast<double>();
    sum += exact;
    sum_of_squares += exact * exact;
  }
  // Equals the number of samples summed, as Update trims the window before it calls.
  const double count = static_cast<double>(params_.window_size);
  const common::Vector<double, 3> mean = sum / count;
  const common::Vector<double, 3> variance =
      sum_of_squares / count - mean * mean;
  threshold_scale_ = std::min(threshold_scale_ + params_.threshold_scale_step,
                              params_.max_threshold_scale);
  bool still = true;
  for (int axis = 0; axis < 3; ++axis) {
    still = still &&
            variance[axis] < params_.variance_threshold * threshold_scale_ &&
            std::abs(mean[axis]) < params_.mean_threshold * threshold_scale_;
  }
  if (still && !in_tripod_mode_) LOG(INFO) << "Enter tripod mode.";
  if (!still && in_tripod_mode_) LOG(INFO) << "Leave tripod mode.";
  // Entering, staying or leaving resets the bounds; they keep growing only while motion lasts.
  if (still || in_tripod_mode_) {
    threshold_scale_ = params_.initial_threshold_scale;
  }
  return still;
}

}  // namespace eis
}  // namespace wireless_android_camera
