#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/Sequence.h"

#include <cmath>

FACE_NAMESPACE_BEGIN

esm_InStream& vpf_Sequence::read(esm_InStream& inA) {
  try {
    ebs_TmplRecord::read(inA);
    for (const ebs_ObjectRef& ref : featureArr) {
      const auto& feature = ref.object<vpf_Feature>();
      if (feature.patchWidth() > patchWidthE ||
          feature.patchHeight() > patchHeightE) {
        inA.raiseParseError("a feature is larger than the sequence");
      }
    }
  } catch (...) {
    featureArr.free();
    throw;
  }
  return inA;
}

float vpf_Sequence::activity(const vpf_Pixels& pixelsA, float meanA,
                             float invDevA) const {
  float sum = 0;
  for (int32 i = 0; i < featureArr.size(); ++i) {
    sum +=
        featureArr[i].object<vpf_Feature>().activity(pixelsA, meanA, invDevA);
    if (i < rejThrArr.size() && sum < rejThrArr[i]) {
      return normalizedOutput ? std::exp(sum - rejThrArr[i]) - 1.5f : sum;
    }
    if (i < accThrArr.size() && sum >= accThrArr[i]) {
      return normalizedOutput ? 1.5f - std::exp(accThrArr[i] - sum) : sum;
    }
  }
  return normalizedOutput ? 0.5f * std::tanh(0.5f * sum) : sum;
}

FACE_NAMESPACE_END
