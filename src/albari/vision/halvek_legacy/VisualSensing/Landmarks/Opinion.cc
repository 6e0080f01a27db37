#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Opinion.h"

#include <cmath>

FACE_NAMESPACE_BEGIN

double vlf_Opinion::value() const {
  const uint32 passed = status >= vbs_ACCEPTED ? stages : stage;
  return passed + 0.5 * std::tanh(0.5 * (confidence * 0.001f)) + 0.5;
}

FACE_NAMESPACE_END
