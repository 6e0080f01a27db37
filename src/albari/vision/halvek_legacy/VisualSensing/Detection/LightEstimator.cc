#include "albari/vision/halvek_legacy/VisualSensing/Detection/LightEstimator.h"

FACE_NAMESPACE_BEGIN

ebs_Object& vde_LightEstimator::operator=(const ebs_Object& objectA) {
  ebs_convert<vde_LightEstimator>(objectA);
  return *this;
}

FACE_NAMESPACE_END
