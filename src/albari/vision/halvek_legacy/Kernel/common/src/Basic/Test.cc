/*
 * Gives tests their stored form, which is a header and a version without further data, and sends
 * their messages to the stream in out.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Test.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/StreamRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kVersion = 100;

}  // namespace

ebs_Test::ebs_Test() : out(&esm_out) {}

ebs_Object& ebs_Test::operator=(const ebs_Object& objectA) {
  ebs_convert<ebs_Test>(objectA);
  // Nothing is copied, so this test keeps its own out.
  return *this;
}

bool ebs_Test::operator==(const ebs_Object& objectA) const {
  // Any kind of ebs_Test is equal, whatever its derived class.
  return objectA.isKindOf(staticClassId());
}

esm_OutStream& ebs_Test::write(esm_OutStream& outA) const {
  // Uses the static id, so derived tests also store the version of this base.
  ebs_writeVersion(ebs_Object::write(outA), staticClassId(), kVersion, true);
  return outA;
}

esm_InStream& ebs_Test::read(esm_InStream& inA) {
  ebs_version(ebs_Object::read(inA), staticClassId(), kVersion, true);
  return inA;
}

void ebs_Test::printf(const char* formatA, ...) const {
  if (out == nullptr) return;
  va_list arguments;
  va_start(arguments, formatA);
  const std::string text = ert_formatText(formatA, arguments);
  va_end(arguments);
  *out << text.c_str();
  out->sync();
}

FACE_NAMESPACE_END
