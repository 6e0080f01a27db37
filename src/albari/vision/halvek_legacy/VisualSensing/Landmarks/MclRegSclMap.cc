/*
 * Sends a copy of the scores through preMap, sums a polynomial of each, and applies offset,
 * exponential and limits in that order.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/MclRegSclMap.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MapVector.h"

FACE_NAMESPACE_BEGIN

float vlf_MclRegSclMap::map(const ets_FloatVec& inA) const {
  ets_FloatVec scores = inA;
  ets_mapVector(preMap, scores);
  if (order < 0 || vec.size() != int64{order} * scores.size()) {
    throw ert_Error(
        "float vlf_MclRegSclMap::fPrd( const ets_FloatVec& inVecA, const "
        "ets_FloatVec& refVecA ) const:\nrefVecA has incorrect size");
  }
  // With order 2, scores (2, 3) and vec (a, b, c, d), the sum is 2a + 4b + 3c + 9d.
  double sum = 0;
  const float* coefficient = vec.begin();
  for (const float score : scores) {
    float power = 1;
    for (int32 i = 0; i < order; ++i) {
      power *= score;
      sum += power * *coefficient++;
    }
  }
  float value = static_cast<float>(sum) + mapOffs;
  if (useExp) value = std::exp(value);
  return std::min(std::max(value - fixOffs, minOut), maxOut);
}

FACE_NAMESPACE_END
