#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/SivCue.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/NeuralNet/Fermi.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/CompactVec.h"

FACE_NAMESPACE_BEGIN

namespace {

// Hands the similarities of the first parts to the function, by their places.
// Does nothing if the parts are no T.
template <typename T, typename Sim, typename Function>
bool compareAs(const vfr_SivCue& cue1A, const vfr_SivCue& cue2A, int32 countA,
               const Sim& simA, const Function& functionA) {
  if (ebs_cast<T>(cue1A.parts.object(0)) == nullptr) return false;
  for (int32 i = 0; i < countA; ++i) {
    functionA(i,
              simA(cue1A.parts.elementAs<T>(i), cue2A.parts.elementAs<T>(i)));
  }
  return true;
}

template <typename Function>
void forSims(const vfr_SivCue& cue1A, const vfr_SivCue& cue2A, int32 countA,
             const Function& functionA) {
  const auto similarity = [](const auto& cue1, const auto& cue2) {
    return cue1.sim(cue2);
  };
  const auto product = [](const auto& vec1, const auto& vec2) {
    return vec1.dotPrd(vec2);
  };
  const auto compactProduct = [](const auto& vec1, const auto& vec2) {
    return vec1 * vec2;
  };
  if (countA == 0) return;
  compareAs<evc_Cue>(cue1A, cue2A, countA, similarity, functionA) ||
      compareAs<ets_FloatVec>(cue1A, cue2A, countA, product, functionA) ||
      compareAs<ets_CompactVec>(cue1A, cue2A, countA, compactProduct,
                                functionA);
}

int32 commonParts(const vfr_SivCue& cue1A, const vfr_SivCue& cue2A) {
  return std::min(cue1A.parts.size(), cue2A.parts.size());
}

}  // namespace

float vfr_SivCue::sim(const evc_Cue& cueA) const {
  constexpr const char* kSignature =
      "float vfr_SivCue::sim( const evc_Cue& cueA ) const";
  const vfr_SivCue& cue = comparable(cueA, kSignature);
  const int32 count = commonParts(*this, cue);
  if (count == 0) return 0;
  if (weights.size() < count) {
    throw ert_Error("%s:\n%i weights for %i parts", kSignature, weights.size(),
                    count);
  }
  float sum = 0;
  forSims(*this, cue, count,
          [&](int32 iA, float simA) { sum += simA * weights[iA]; });
  return ert_fermi((sum - fermiCenter) * fermiFactor);
}

void vfr_SivCue::simArr(const evc_Cue& cueA, ebs_FloatArr& arrA) const {
  const vfr_SivCue& cue = comparable(
      cueA,
      "void vfr_SivCue::simArr( const evc_Cue& cueA, ebs_FloatArr& arrA ) "
      "const");
  arrA.size(commonParts(*this, cue), false);
  arrA.fill(0);
  forSims(*this, cue, arrA.size(),
          [&](int32 iA, float simA) { arrA[iA] = simA; });
}

const vfr_SivCue& vfr_SivCue::comparable(const evc_Cue& cueA,
                                         const char* signatureA) const {
  const auto* const cue = ebs_cast<vfr_SivCue>(cueA);
  if (cue == nullptr) {
    throw ert_Error("%s:\nincorrect cueA (%s); must be %s", signatureA,
                    cueA.classId().name, staticClassId().name);
  }
  if (cue->id != id) throw ert_Error("%s:\ncue id mismatch", signatureA);
  return *cue;
}

FACE_NAMESPACE_END
