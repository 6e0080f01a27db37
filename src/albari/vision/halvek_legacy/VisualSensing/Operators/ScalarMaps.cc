/*
 * Scores a vector by a dot product plus an offset, or by any scalar map with an optional operator
 * applied to the score.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Operators/ScalarMaps.h"

FACE_NAMESPACE_BEGIN

float vop_LinSclMap::map(const ets_FloatVec& vecA) const {
  if (vecA.size() != vec.size()) {
    throw ert_Error(
        "%s:\ninput vector size (%i) deviates from expected size (%i)\n",
        "float vop_LinSclMap::map( const ets_FloatVec& vecA ) const",
        vecA.size(), vec.size());
  }
  return vec.dotPrd(vecA) + offs;
}

float vop_SclMapSclOpChnSclMap::map(const ets_FloatVec& vecA) const {
  const float score = sclMap.object<ets_ScalarMap>().map(vecA);
  // The operator is optional: without one the bare score is the result.
  if (!sclOp.ptr) return score;
  return sclOp.object<ets_ScalarOperator>().map(score);
}

FACE_NAMESPACE_END
