#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Normalizer.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kVersion = 100;

}  // namespace

ebs_Object& ets_Normalizer::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<ets_Normalizer>(objectA);
}

esm_OutStream& ets_Normalizer::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  ebs_writeVersion(outA, classId(), kVersion, true);
  return outA;
}

esm_InStream& ets_Normalizer::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  ebs_version(inA, classId(), kVersion, true);
  return inA;
}

const ets_VectorMap& ets_Normalizer::map(const ets_FloatVec& inVecA,
                                         ets_FloatVec& outVecA) const {
  outVecA = inVecA;
  outVecA.normalize();
  return *this;
}

FACE_NAMESPACE_END
