/*
 * Writes and reads the version ahead of a record's fields, and matches the labels in front of
 * their values. The flags choose the one form that is written, while reading looks ahead for the
 * class name to tell the forms apart. A braced reader peeks at the next label when it is made,
 * then fills the first visited field that fits.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kMaxKeyLength = 256;

std::string trimmed(const std::string& textA, const char* blanksA) {
  // If there are only blanks, the search gives npos, and npos + 1 is 0, so the result is empty.
  return textA.substr(0, textA.find_last_not_of(blanksA) + 1);
}

}  // namespace

void ebs_writeVersion(esm_OutStream& outA, const ebs_ClassId& cidA,
                      const ebs_RecordTraits& traitsA) {
  const bool hasName = traitsA.has(ebs_REC_NAME);
  if (!traitsA.has(ebs_REC_BLANK)) {
    ebs_writeVersion(outA, cidA, traitsA.version, !hasName);
  } else if (hasName) {
    ebs_writeVersionLine(outA, cidA, traitsA.version);
  } else {
    outA << ebs_Version(traitsA.version);
  }
}

int32 ebs_version(esm_InStream& inA, const ebs_ClassId& cidA,
                  const ebs_RecordTraits& traitsA) {
  const bool hasName = inA.isText() && inA.lookAhead(cidA.name);
  if (!traitsA.has(ebs_REC_BLANK)) {
    return ebs_version(inA, cidA, traitsA.version, !hasName);
  }
  if (hasName) return ebs_readVersionLine(inA, cidA, traitsA.version);
  ebs_Version version;
  inA >> version;
  ebs_Version(traitsA.version).checkNewer(version, cidA);
  return version.value;
}

void ebs_FieldReader::expectLabel(const char* labelA) const {
  if (in.isText()) in.expect(trimmed(labelA, " \n").c_str());
}

ebs_BracedFieldReader::ebs_BracedFieldReader(esm_InStream& inA)
    : inE(inA), keyE(trimmed(inA.peekSymbol(kMaxKeyLength, "="), " \t\r\n")) {}

bool ebs_BracedFieldReader::acceptLabel(const char* labelA) const {
  // After a match the stream has moved past keyE, so no further field may match.
  if (foundE || trimmed(labelA, " =") != keyE) return false;
  inE.expect(keyE.c_str());
  inE.expect("=");
  return foundE = true;
}

void ebs_BracedFieldReader::requireFound() const {
  if (!foundE) inE.raiseParseError("'}' expected");
}

FACE_NAMESPACE_END
