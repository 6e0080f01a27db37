#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/FloatCue.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/DotProduct.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Fermi.h"

FACE_NAMESPACE_BEGIN

const evc_FloatCue& evc_FloatCue::comparable(const evc_Cue& cueA,
                                             const char* signatureA) const {
  const auto* const cue = ebs_cast<evc_FloatCue>(cueA);
  if (cue == nullptr) {
    throw ert_Error("%s:\ncannot compare with %s", signatureA,
                    cueA.classId().name);
  }
  if (cue->format != format) {
    throw ert_Error("%s:\nCues have incompatible formats", signatureA);
  }
  return *cue;
}

float evc_FloatCue::sim(const evc_Cue& cueA) const {
  const evc_FloatCue& cue =
      comparable(cueA, "float evc_FloatCue::sim( const evc_Cue& cueA ) const");
  const int32 size = std::min(features.size(), cue.features.size());
  float product = ebs_dotProduct(features.data, cue.features.data, size);
  if (features.size() != cue.features.size()) {
    const float* const longer =
        features.size() > size ? features.data : cue.features.data;
    const float norm2 = ebs_dotProduct(longer, longer, size);
    if (!(norm2 > 0)) return 0;
    product /= std::sqrt(norm2);
  }
  const float center = (fermiCenter + cue.fermiCenter) / 2;
  const float factor = (fermiFactor + cue.fermiFactor) / 2;
  return ert_fermi(factor * (product - center));
}

void evc_FloatCue::vec(const evc_Cue& cueA, ets_FloatVec& vecA) const {
  const evc_FloatCue& cue =
      comparable(cueA,
                 "void evc_FloatCue::vec( const evc_Cue& cueA, ets_FloatVec& "
                 "vecA ) const");
  const int32 size = std::min(features.size(), cue.features.size());
  vecA.size(size, true);  // It may be the vector of one of the cues.
  for (int32 i = 0; i < size; ++i) vecA[i] = features[i] * cue.features[i];
}

FACE_NAMESPACE_END
