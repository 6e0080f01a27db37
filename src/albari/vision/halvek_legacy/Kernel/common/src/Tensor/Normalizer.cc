/*
 * Copies a vector to the output and scales it there, so a separate input keeps its length.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Normalizer.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"

FACE_NAMESPACE_BEGIN

const ets_VectorMap& ets_Normalizer::map(const ets_FloatVec& inVecA,
                                         ets_FloatVec& outVecA) const {
  outVecA = inVecA;
  outVecA.normalize();
  return *this;
}

FACE_NAMESPACE_END
