/*
 * Averages each landmark with its earlier places, weighted by their age and their distance from
 * the newest place. The constructor fixes one weight per age, and the number of weights also
 * bounds the history. Smooth stores the new frame, averages over the stored ones and only then
 * drops landmarks that were not found, because frames are matched by index.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/landmark_smoother.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "wireless/android/camera/lib_face/face_info.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

using common::Vector3_32f;

float Distance(const Vector3_32f& a, const Vector3_32f& b) {
  const Vector3_32f d = a - b;
  return std::hypot(d.x(), d.y(), d.z());
}

}  // namespace

LandmarkSmoother::LandmarkSmoother(const KalmetOptimizationOptions& options,
                                   float aspect_ratio)
    : aspect_ratio_(aspect_ratio),
      spatial_scale_(2 * options.landmark_spatial_sigma() *
                     options.landmark_spatial_sigma()) {
  const float temporal_scale =
      2 * options.landmark_temporal_sigma() * options.landmark_temporal_sigma();
  // With smoothing off the window is 1: the history holds just the newest frame, which is its own
  // mean. Without any weight, Smooth would empty the history before reading its front.
  const int window =
      options.smooth_landmarks() ? std::max(options.landmark_window(), 1) : 1;
  for (int age = 0; age < window; ++age) {
    frame_weights_.push_back(
        std::exp(static_cast<float>(-age) / temporal_scale));
  }
}

LandmarkSmoother::Landmarks LandmarkSmoother::Smooth(Landmarks landmarks) {
  for (Vector3_32f& landmark : landmarks) landmark.y() /= aspect_ratio_;
  history_.push_front(std::move(landmarks));
  if (history_.size() > frame_weights_.size()) history_.pop_back();

  const Landmarks smooth = AverageOverHistory();
  Landmarks found;
  for (size_t i = 0; i < smooth.size(); ++i) {
    // The result can be shorter than the input, so an index into it need not name the same
    // landmark.
    if (!lib_face::IsFound(history_.front()[i])) continue;
    found.push_back(smooth[i]);
    found.back().y() *= aspect_ratio_;
  }
  return found;
}

LandmarkSmoother::Landmarks LandmarkSmoother::AverageOverHistory() const {
  const Landmarks& newest = history_.front();
  // Until the history is full nothing is averaged; frames without landmarks count towards its
  // size.
  if (history_.size() < frame_weights_.size()) return newest;
  Landmarks sum = newest;
  // The newest frame weighs 1, so a landmark without older places is divided by 1 and stays put.
  std::vector<float> weights(newest.size(), 1);
  for (size_t age = 1; age < history_.size(); ++age) {
    const Landmarks& old = history_[age];
    if (old.empty()) break;
    const size_t count = std::min(newest.size(), old.size());
    for (size_t i = 0; i < count; ++i) {
      const float weight =
          frame_weights_[age] *
          std::exp(-Distance(old[i], newest[i]) / spatial_scale_);
      sum[i] += old[i] * weight;
      weights[i] += weight;
    }
  }
  for (size_t i = 0; i < sum.size(); ++i) sum[i] /= weights[i];
  return sum;
}

}  // namespace kalmet
}  // namespace wireless_android_camera
