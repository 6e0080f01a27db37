/*
 * Derives motion measures from a time-ordered history of angles. Each measure finds the first
 * sample of its time window, takes differences between samples the short way round, and works on
 * the three angles separately. The two probabilities pass a rate through a logistic curve around a
 * threshold, while the mean motion is returned in degrees. Differences are divided by the time
 * between samples, so timestamps must strictly rise.
 */
#include "wireless/android/camera/kalmet/lib_kalmet/angle_history.h"

#include <cmath>

#include "wireless/android/camera/kalmet/lib_kalmet/soft_switch.h"

namespace wireless_android_camera {
namespace kalmet {
namespace {

using common::Vector3_32f;

constexpr float kNanosecondsPerSecond = 1e9f;

// The short way round: from 179 to -179 degrees is 2.
Vector3_32f Turn(const AngleSample& from, const AngleSample& to) {
  Vector3_32f turn = to.angles - from.angles;
  // std::remainder rounds to the nearest multiple, so the result lies from -180 to 180: -179 - 179
  // = -358 becomes 2.
  for (float& angle : turn.values) angle = std::remainder(angle, 360.0f);
  return turn;
}

float NanosecondsBetween(const AngleSample& from, const AngleSample& to) {
  // Subtracted as integers first, since a float cannot hold large nanosecond timestamps exactly.
  return static_cast<float>(to.timestamp - from.timestamp);
}

Vector3_32f Absolute(const Vector3_32f& v) {
  return {std::abs(v.x()), std::abs(v.y()), std::abs(v.z())};
}

// The sign is dropped, so turning either way counts alike. A value equal to the threshold gives
// the logistic of 0, one half.
Vector3_32f LogisticOf(const Vector3_32f& values, float threshold,
                       float slope) {
  Vector3_32f result;
  for (int i = 0; i < 3; ++i) {
    result[i] = Logistic((std::abs(values[i]) - threshold) * slope);
  }
  return result;
}

int FirstSince(const AngleHistory& history, int64_t start_ns) {
  // Without samples, the last index passed below would be -1.
  if (history.Size() == 0) return 0;
  return history.LowerBound({{}, start_ns}, 0, history.Size() - 1);
}

}  // namespace

Vector3_32f ComputeRotatingProbability(const AngleHistory& history,
                                       int64_t start_ns, float threshold,
                                       float slope,
                                       const Vector3_32f& fallback) {
  // Each sample of the first half has its partner in the second. An odd one in
  // the middle has none.
  const int first = FirstSince(history, start_ns);
  // Five samples from index 0 give middle 3 and the pairs 0-3 and 1-4, leaving out 2. Six give
  // three pairs, again from 3. Pairs half a window apart let the noise of single samples weigh
  // less than neighbours would.
  const int middle = (first + history.Size() + 1) / 2;
  const int pairs = history.Size() - middle;
  if (pairs < 1) return fallback;
  Vector3_32f velocities;
  for (int i = 0; i < pairs; ++i) {
    const AngleSample& from = history.At(first + i);
    const AngleSample& to = history.At(middle + i);
    velocities +=
        Turn(from, to) / (NanosecondsBetween(from, to) / kNanosecondsPerSecond);
  }
  // Velocities are averaged with their signs, so swings to and fro cancel and a steady turn
  // remains.
  return LogisticOf(velocities / static_cast<float>(pairs), threshold, slope);
}

Vector3_32f ComputeJitteringProbability(const AngleHistory& history,
                                        int64_t start_ns, float threshold,
                                        float slope) {
  const int first = FirstSince(history, start_ns);
  // A single sample spans no time, and the division by seconds below would be 0 / 0.
  if (history.Size() - first < 2) return {};
  Vector3_32f changes;
  for (int i = first + 2; i < history.Size(); ++i) {
    const AngleSample& a = history.At(i - 2);
    const AngleSample& b = history.At(i - 1);
    const AngleSample& c = history.At(i);
    // Sizes are added, not signed changes, so that speeding up and slowing down do not cancel. The
    // factor turns degrees per nanosecond into degrees per second.
    changes += Absolute(Turn(a, b) / NanosecondsBetween(a, b) -
                        Turn(b, c) / NanosecondsBetween(b, c)) *
               kNanosecondsPerSecond;
  }
  const float seconds = NanosecondsBetween(history.At(first), history.Back()) /
                        kNanosecondsPerSecond;
  return LogisticOf(changes / seconds, threshold, slope);
}

Vector3_32f ComputeMeanAbsoluteMotion(const AngleHistory& history,
                                      int64_t window_ns) {
  if (history.Size() == 0) return {};
  const int first = FirstSince(history, history.Back().timestamp - window_ns);
  if (history.Size() - first < 2) return Absolute(history.Back().angles);
  Vector3_32f sum;
  for (int i = first; i + 1 < history.Size(); ++i) {
    const AngleSample& from = history.At(i);
    const AngleSample& to = history.At(i + 1);
    // Each half step is weighted by its duration, and the division by the whole time makes this a
    // mean. Steps of 2 and 4 degrees over equal times give 1.5.
    sum += Absolute(Turn(from, to)) * (0.5f * NanosecondsBetween(from, to));
  }
  return sum / NanosecondsBetween(history.At(first), history.Back());
}

}  // namespace kalmet
}  // namespace wireless_android_camera
