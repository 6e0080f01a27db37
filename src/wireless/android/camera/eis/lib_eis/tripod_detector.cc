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
    sample *= params_.large_motion_gain;
  }
  const Sums newest = sample.Cast<double>();
  window_.push_front(sample);
  sum_ += newest;
  sum_of_squares_ += newest * newest;

  const int64_t size = static_cast<int64_t>(window_.size());
  if (size > params_.window_size) {
    const Sums oldest = window_.back().Cast<double>();
    sum_ -= oldest;
    sum_of_squares_ -= oldest * oldest;
    window_.pop_back();
  }
  if (size >= params_.window_size) in_tripod_mode_ = Evaluate();
}

bool TripodDetector::Evaluate() {
  const Sums mean = sum_ / static_cast<double>(params_.window_size);
  const Sums variance =
      sum_of_squares_ / static_cast<double>(params_.window_size) - mean * mean;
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
  if (still || in_tripod_mode_) {
    threshold_scale_ = params_.initial_threshold_scale;
  }
  return still;
}

}  // namespace eis
}  // namespace wireless_android_camera
