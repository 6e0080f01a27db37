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
  return simOf(cue, product);
}

float evc_FloatCue::simOf(const evc_FloatCue& cueA, float productA) const {
  const float center = (fermiCenter + cueA.fermiCenter) / 2;
  const float factor = (fermiFactor + cueA.fermiFactor) / 2;
  return ert_fermi(factor * (productA - center));
}

void evc_FloatCue::sims(const evc_Cue* const* cuesA, int32 countA,
                        float* simsA) const {
  int32 i = 0;
  for (; i + ebs_PRODUCTS <= countA; i += ebs_PRODUCTS) {
    const evc_FloatCue* cues[ebs_PRODUCTS];
    const float* vectors[ebs_PRODUCTS];
    bool areAsLong = true;
    for (int32 k = 0; k < ebs_PRODUCTS; ++k) {
      cues[k] =
          &comparable(*cuesA[i + k],
                      "float evc_FloatCue::sim( const evc_Cue& cueA ) const");
      vectors[k] = cues[k]->features.data;
      areAsLong &= cues[k]->features.size() == features.size();
    }
    if (!areAsLong) {
      for (int32 k = 0; k < ebs_PRODUCTS; ++k) simsA[i + k] = sim(*cues[k]);
      continue;
    }
    float products[ebs_PRODUCTS];
    ebs_dotProducts(features.data, vectors, features.size(), products);
    for (int32 k = 0; k < ebs_PRODUCTS; ++k) {
      simsA[i + k] = simOf(*cues[k], products[k]);
    }
  }
  for (; i < countA; ++i) simsA[i] = sim(*cuesA[i]);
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
