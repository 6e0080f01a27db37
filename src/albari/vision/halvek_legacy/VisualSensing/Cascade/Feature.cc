#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Feature.h"

#include <cmath>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"

FACE_NAMESPACE_BEGIN

ert_Error vbs_error(const char* signatureA, const ebs_ClassId& cidA,
                    const char* reasonA, const char* detailA) {
  const std::string name = cidA.name;
  std::string signature = signatureA;
  for (size_t i = 0; (i = signature.find('%', i)) != std::string::npos;) {
    std::string text = name;
    if (signature[i + 1] == 'f') text.resize(name.find('_'));
    if (signature[i + 1] == 'e') {
      text = name.substr(0, name.find("Feature")) + "Data";
    }
    signature.replace(i, 2, text);
  }
  return ert_Error("%s:\n%s%s", signature.c_str(), reasonA, detailA);
}

int32 vbs_transRange(float transDevA) {
  return ebs_toInt32(std::floor(2.0 * transDevA));
}

FACE_NAMESPACE_END
