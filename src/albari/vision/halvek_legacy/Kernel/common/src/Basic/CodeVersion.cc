#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CodeVersion.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Field.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kVersion = 100;

}  // namespace

ebs_Object& ebs_CodeVersion::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<ebs_CodeVersion>(
             objectA,
             "ebs_Object& ebs_CodeVersion::operator=( const ebs_Object& "
             "objectA )");
}

bool ebs_CodeVersion::operator==(const ebs_Object& objectA) const {
  const auto* const other = ebs_cast<ebs_CodeVersion>(objectA);
  return other != nullptr && majorNumber == other->majorNumber &&
         minorNumber == other->minorNumber && update == other->update &&
         build == other->build && tag == other->tag;
}

esm_OutStream& ebs_CodeVersion::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  ebs_writeVersionLine(outA, staticClassId(), kVersion);
  if (!outA.isText())
    return outA << majorNumber << minorNumber << update << build << tag;
  return outA << "major =  " << majorNumber << "\nminor =  " << minorNumber
              << "\nupdate = " << update << "\nbuild =  " << build
              << "\ntag = " << tag << "\n";
}

esm_InStream& ebs_CodeVersion::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  ebs_readVersionLine(inA, staticClassId(), kVersion);
  ebs_readField(inA, "major =", majorNumber);
  ebs_readField(inA, "minor =", minorNumber);
  ebs_readField(inA, "update =", update);
  ebs_readField(inA, "build =", build);
  return ebs_readField(inA, "tag =", tag);
}

FACE_NAMESPACE_END
