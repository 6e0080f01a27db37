/*
 * Maps a first similarity to the result in one of three linear ranges, and calls for the second
 * one only if the first lies on or between the thresholds.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/Band.h"

#include <algorithm>

FACE_NAMESPACE_BEGIN

namespace {

// A value at that position between two others.
float between(float fromA, float toA, float positionA) {
  return fromA + positionA * (toA - fromA);
}

}  // namespace

float vfh_TwinBand::map(
    float sim1A, const std::function<std::optional<float>()>& sim2A) const {
  if (sim1A < lowerThreshold) {
    const float sim = std::max(sim1A, lowerBound1);
    return between(minSim, lthSim,
                   vfh_position(sim, lowerBound1, lowerThreshold));
  }
  if (sim1A > upperThreshold) {
    const float sim = std::min(sim1A, upperBound1);
    return between(uthSim, maxSim,
                   vfh_position(sim, upperThreshold, upperBound1));
  }
  const std::optional<float> sim2 = sim2A();
  if (!sim2) {
    return between(lthSim, uthSim,
                   vfh_position(sim1A, lowerThreshold, upperThreshold));
  }
  const auto fuse = [this](float aA, float bA) {
    return weight2 * bA + weight1 * aA;
  };
  // Pairs each threshold with a bound of the second similarity. Thresholds 0.4 and 0.6, second
  // bounds 0 and 1 and weights 0.5 give 0.2 and 0.8; then 0.5 and 0.8 fuse to 0.65, three quarters
  // of the way from lthSim to uthSim.
  const float lower = fuse(lowerThreshold, lowerBound2);
  const float upper = fuse(upperThreshold, upperBound2);
  const float sim = std::max(std::min(fuse(sim1A, *sim2), upper), lower);
  return between(lthSim, uthSim, vfh_position(sim, lower, upper));
}

FACE_NAMESPACE_END
