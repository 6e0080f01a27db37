/*
 * Squashes a feature's activity by tanh: 200 becomes tanh(1), about 0.7616.
 */
#include "albari/vision/halvek_legacy/VisualSensing/GenderClassifier/GenderFeature.h"

#include <cmath>

FACE_NAMESPACE_BEGIN

float vgc_valueOf(float activityA) {
  return static_cast<float>(std::tanh(double{0.01f * activityA} / 2));
}

FACE_NAMESPACE_END
