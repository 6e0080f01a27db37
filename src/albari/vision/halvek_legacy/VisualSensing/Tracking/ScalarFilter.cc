/*
 * Runs a Kalman filter over a value and its speed: process() carries both to the new time and
 * corrects them by what was measured, while predict() looks ahead and changes nothing.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Tracking/ScalarFilter.h"

FACE_NAMESPACE_BEGIN

float vtr_KalmanScalarFilter::process(double timeA, float valueA,
                                      float weightA) {
  State& s = stateE;
  if (!s.isSet) {
    s = {true, timeA, valueA, 0, pInit};
    return valueA;
  }
  const auto dt = static_cast<float>(timeA - s.time);
  // With dt = 1 and q = 0, (1, 1, 0) becomes (2, 1, 1). If r and the weight are 1, the gains are
  // then 2/3 and 1/3.
  const ets_Float3DVec p(s.p.x + q.x + 2 * dt * s.p.z + dt * dt * s.p.y,
                         s.p.y + q.y, s.p.z + dt * s.p.y + q.z);
  const float expected = s.value + s.speed * dt;
  const float variance = p.x + r * weightA;
  // Without any variance the gains are 0 rather than 0 / 0, and the expected value stands.
  const float valueGain = variance > 0 ? p.x / variance : 0;
  const float speedGain = variance > 0 ? p.z / variance : 0;
  const float error = valueA - expected;
  s.time = timeA;
  s.value = expected + valueGain * error;
  s.speed += speedGain * error;
  s.p = ets_Float3DVec(p.x - valueGain * p.x, p.y - speedGain * p.z,
                       p.z - valueGain * p.z);
  return s.value;
}

float vtr_KalmanScalarFilter::predict(double timeA) const {
  return static_cast<float>(stateE.value +
                            (timeA - stateE.time) * stateE.speed);
}

FACE_NAMESPACE_END
