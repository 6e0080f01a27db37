#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Cascade.h"

#include <algorithm>

FACE_NAMESPACE_BEGIN

int32 vbf_Stages::patchWidth() const {
  return featuresE.size() == 0 ? 0 : feature(0).patchWidth();
}

int32 vbf_Stages::patchHeight() const {
  return featuresE.size() == 0 ? 0 : feature(0).patchHeight();
}

float vbf_Stages::activity(const uint32* columnWordsA, int32 maxStagesA) const {
  const int32 count = std::min(featuresE.size(), maxStagesA);
  if (count <= 0) return 1;
  const auto stages = static_cast<float>(count);
  float sum = -stages;
  for (int32 i = 0; i < count; ++i) {
    const float margin = feature(i).activity(columnWordsA) - thresholdsE[i];
    sum += weightsE.size() == 0 ? margin : margin * weightsE[i];
    if (!(margin >= 0)) return 0.5f * sum / stages;
  }
  return 0.5f * (sum + stages) / stages;
}

void vbf_Stages::checkStages() const {
  const auto require = [&](bool isSoundA, const char* whatA) {
    if (!isSoundA) throw ert_Error("%s:\n%s", classId().name, whatA);
  };
  const int32 count = featuresE.size();
  for (const ebs_ObjectRef& ref : featuresE) ref.object<vbf_Feature>();
  require(thresholdsE.size() >= count, "thresholds are missing");
  require(weightsE.size() == 0 || weightsE.size() >= count,
          "weights are missing");
  for (int32 i = 0; i < count; ++i) {
    require(feature(i).patchWidth() <= patchWidth() &&
                feature(i).patchHeight() <= patchHeight(),
            "the first feature has a smaller patch than another one");
  }
}

FACE_NAMESPACE_END
