#ifndef WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_ANGLE_HISTORY_H_
#define WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_ANGLE_HISTORY_H_

#include <cstdint>

#include "wireless/android/camera/common/ring_buffer.h"
#include "wireless/android/camera/common/vector.h"

// What the angles of something that turns, such as a camera or a face, tell
// about its motion. All answers are per angle.
namespace wireless_android_camera {
namespace kalmet {

struct AngleSample {
  common::Vector3_32f angles;  // In degrees.
  int64_t timestamp;           // In nanoseconds.
};
using AngleHistory = common::RingBuffer<AngleSample>;

// The probability that it turns steadily, from the mean angular velocity since
// `start_ns`. It is one half at the threshold, in degrees per second.
// `fallback` is the answer if that time is too short.
common::Vector3_32f ComputeRotatingProbability(
    const AngleHistory& history, int64_t start_ns, float threshold, float slope,
    const common::Vector3_32f& fallback);

// The probability that the angles are noise, from how much the velocity changes
// per second. 0 without two samples.
common::Vector3_32f ComputeJitteringProbability(const AngleHistory& history,
                                                int64_t start_ns,
                                                float threshold, float slope);

// Half the mean size of the steps between samples in the window that ends with
// the newest. With a single sample, its angles.
common::Vector3_32f ComputeMeanAbsoluteMotion(const AngleHistory& history,
                                              int64_t window_ns);

}  // namespace kalmet
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_KALMET_LIB_KALMET_ANGLE_HISTORY_H_
