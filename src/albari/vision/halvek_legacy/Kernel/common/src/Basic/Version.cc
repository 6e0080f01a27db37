/*
 * Writes the version of a class's data and checks it on reading, in two ways whose text forms are
 * not interchangeable. The first reads a decimal number and rounds it; the second goes through
 * ebs_Version, which reads the parts before and after the point as two integers. In binary both
 * carry just the integer. Both return the version found, so that callers can treat older data
 * differently.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

#include <cmath>
#include <cstdlib>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

void ebs_writeVersion(esm_OutStream& outA, const ebs_ClassId& cidA,
                      int32 versionA, bool bareA) {
  // Binary data has no class name, so bareA makes no difference there.
  if (!outA.isText()) {
    outA << versionA;
    return;
  }
  if (!bareA) outA << cidA.name << " version = ";
  outA << ebs_Version(versionA).string().c_str() << "\n";
}

int32 ebs_version(esm_InStream& inA, const ebs_ClassId& cidA, int32 versionA,
                  bool bareA) {
  int32 version;
  if (inA.isText()) {
    if (!bareA) {
      inA.expect(cidA.name);
      inA.expect("version =");
    }
    double number;
    inA >> number;
    // Rounds because decimal fractions are not exact in binary: 1.15 * 100 is a little less than
    // 115 and would be cut to 114.
    version = ebs_toInt32(std::floor(0.5 + number * 100));
  } else {
    inA >> version;
  }
  if (version <= versionA) return version;

  constexpr char kFunction[] =
      "int32 ebs_version( ebs_InStream& inA, const ebs_ClassId& cidA, int32 "
      "versionA )";
  // Only data from a file has a name to quote.
  if (inA.fileName() != nullptr) {
    throw ert_Error(
        "%s:\nreading file '%s' into class '%s'\nversion number '%i' of file "
        "is newer than version number '%i' of class",
        kFunction, inA.fileName(), cidA.name, version, versionA);
  }
  throw ert_Error(
      "%s:\nreading stream data into class '%s'\nversion number '%i' of stream "
      "data is newer than version number '%i' of class",
      kFunction, cidA.name, version, versionA);
}

void ebs_writeVersionLine(esm_OutStream& outA, const ebs_ClassId& cidA,
                          int32 versionA) {
  if (outA.isText()) outA << cidA.name << " version = ";
  // The text of ebs_Version brings the blank that ends up before the line feed.
  outA << ebs_Version(versionA);
  if (outA.isText()) outA << "\n";
}

int32 ebs_readVersionLine(esm_InStream& inA, const ebs_ClassId& cidA,
                          int32 versionA) {
  if (inA.isText()) inA.expect((std::string(cidA.name) + " version =").c_str());
  ebs_Version version;
  inA >> version;
  // The version of the class is the object and that of the data the argument; the other way round,
  // older data would be refused.
  ebs_Version(versionA).checkNewer(version, cidA);
  return version.value;
}

std::string ebs_Version::string() const {
  // Two digits are needed: 103 as "1.3" would come back as 130 in way one.
  return ebs_format("%i.%02i", value / 100, value % 100);
}

esm_OutStream& ebs_Version::write(esm_OutStream& outA) const {
  return outA.isText() ? outA << string().c_str() << " " : outA << value;
}

esm_InStream& ebs_Version::read(esm_InStream& inA) {
  if (!inA.isText()) return inA >> value;
  ebs_String word;
  word.readToken(inA);
  int32 point;
  // A point is required, so "3" raises. Its position tells where the second part starts.
  if (!word.find(".", point, 0)) {
    throw ert_Error(
        "ebs_Version& ebs_Version::read( esm_InStream& inA ): could not parse "
        "version number '%s'",
        word.c_str());
  }
  // A number that does not fit is one that nobody wrote.
  const uint32 major = std::atoi(word.c_str());
  // The digits after the point count as an integer: "1.5" gives 1 * 100 + 5 = 105.
  const uint32 minor = std::atoi(word.c_str() + point + 1);
  // The sum is unsigned, since signed overflow would be undefined.
  value = static_cast<int32>(major * 100 + minor);
  return inA;
}

void ebs_Version::checkNewer(const ebs_Version& versionA,
                             const ebs_ClassId& classIdA) const {
  // Data of the same version passes.
  if (versionA.value <= value) return;
  throw ert_Error(
      "void ebs_Version::checkNewer( const ebs_Version& versionA, ebs_ClassId "
      "classIdA ) const: in class '%s' of version '%s':\nDetected data block "
      "with higher version number '%s'.\nProbably an update of the TQL library "
      "is required.",
      classIdA.name, string().c_str(), versionA.string().c_str());
}

FACE_NAMESPACE_END
