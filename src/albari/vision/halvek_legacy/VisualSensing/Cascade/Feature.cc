#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Feature.h"

#include <cmath>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

ert_Error vbs_error(const char* signatureA, const ebs_ClassId& cidA,
                    const char* reasonA, const char* detailA) {
  std::string signature = signatureA;
  signature.replace(signature.find("%s"), 2, cidA.name);
  return ert_Error("%s:\n%s%s", signature.c_str(), reasonA, detailA);
}

int32 vbs_transRange(float transDevA) {
  return ebs_toInt32(std::floor(2.0 * transDevA));
}

FACE_NAMESPACE_END
