/*
 * Turns a feature vector into a cue: maps a copy of it, picks a feature for each value by index
 * and stores how many thresholds it reaches.
 */
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Quantizer.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MapVector.h"

FACE_NAMESPACE_BEGIN

void vqc_Quantizer::map(const ets_FloatVec& fVecA, vqc_Cue& cueA) const {
  constexpr char kSignature[] =
      "void vqc_Quantizer::map( const ets_FloatVec& fVecA, vqc_Cue& cueA ) "
      "const";
  ets_FloatVec vec = fVecA;
  ets_mapVector(vecMap, vec);
  cueA.init(indices.size(), bits);
  if (vec.size() == 0) return;
  // With 4 bits there are 15 thresholds for each value. 64 bits keep the product below from
  // overflowing.
  const int64 levels = (int64{1} << bits) - 1;
  if (thresholds.size() < levels * indices.size()) {
    throw ert_Error("%s:\nthrArrE has incorrect size", kSignature);
  }
  const float* thresholdsOfValue = thresholds.data;
  for (int32 i = 0; i < indices.size(); ++i) {
    if (indices[i] < 0 || indices[i] >= vec.size()) {
      throw ert_Error("%s:\nthere is no feature %i among %i", kSignature,
                      indices[i], vec.size());
    }
    const float* const end = thresholdsOfValue + levels;
    // Counts the thresholds that are not above the feature: with 0, 1, 2 a feature of 1 gives 2.
    const auto level =
        std::upper_bound(thresholdsOfValue, end, vec[indices[i]]) -
        thresholdsOfValue;
    cueA.setBits(i, static_cast<uint32>(level));
    thresholdsOfValue = end;
  }
}

FACE_NAMESPACE_END
