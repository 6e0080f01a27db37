#include "albari/vision/halvek_legacy/Kernel/common/src/Image/BoundaryExtractor.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kVersion = 100;

}  // namespace

eim_BoundaryExtractor::eim_BoundaryExtractor() {
  highPass.size(3, 3);
  highPass.fill(-0.125f);
  highPass.pixel(1, 1) = 1;
}

ebs_Object& eim_BoundaryExtractor::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<eim_BoundaryExtractor>(
             objectA,
             "ebs_Object& eim_BoundaryExtractor::operator=( const ebs_Object& "
             "objectA )");
}

bool eim_BoundaryExtractor::operator==(const ebs_Object& objectA) const {
  return ebs_cast<eim_BoundaryExtractor>(objectA) != nullptr;
}

esm_OutStream& eim_BoundaryExtractor::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  ebs_writeVersionLine(outA, staticClassId(), kVersion);
  if (!outA.isText()) return outA << maxArcError;
  return outA << "max arc error = " << maxArcError << "\n";
}

esm_InStream& eim_BoundaryExtractor::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  ebs_readVersionLine(inA, staticClassId(), kVersion);
  return ebs_readField(inA, "max arc error =", maxArcError);
}

FACE_NAMESPACE_END
