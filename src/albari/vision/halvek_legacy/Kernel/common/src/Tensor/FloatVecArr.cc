/*
 * Gives an array of float vectors its assignment, comparison and stream form, and refuses to map.
 * Writing and reading go to ets_writeVecArr and ets_readVecArr.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVecArr.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VecArrStream.h"

FACE_NAMESPACE_BEGIN

ebs_Object& ets_FloatVecArr::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<ets_FloatVecArr>(objectA);
}

bool ets_FloatVecArr::operator==(const ebs_Object& objectA) const {
  const auto* arrPtr = ebs_cast<ets_FloatVecArr>(objectA);
  // Both ends are passed, so arrays with different counts are unequal and nothing is read past the
  // shorter one. An object of a foreign class is unequal, too, and raises nothing.
  return arrPtr != nullptr &&
         std::equal(begin(), end(), arrPtr->begin(), arrPtr->end());
}

esm_OutStream& ets_FloatVecArr::write(esm_OutStream& outA) const {
  return ets_writeVecArr(outA, *this);
}

esm_InStream& ets_FloatVecArr::read(esm_InStream& inA) {
  return ets_readVecArr(inA, *this);
}

const ets_VectorMap& ets_FloatVecArr::map(const ets_FloatVec&,
                                          ets_FloatVec&) const {
  throw ert_Error(
      "const ets_VectorMap& ets_FloatVecArr::map( const ets_FloatVec& inVecA, "
      "ets_FloatVec& "
      "outVecA ) const:\nFunction is not available in %s",
      classId().name);
}

FACE_NAMESPACE_END
