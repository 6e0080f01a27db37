#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/MemStream.h"

FACE_NAMESPACE_BEGIN

ebs_ObjectPtr ebs_Object::clone() const {
  ebs_ObjectPtr clone;
  clone.adopt(classId().create());
  *clone = *this;
  return clone;
}

esm_OutStream& ebs_Object::write(esm_OutStream& outA) const {
  return classId().write(outA);
}

esm_InStream& ebs_Object::read(esm_InStream& inA) {
  ebs_ClassId stored;
  try {
    stored.read(inA);
  } catch (const ert_Error& error) {
    inA.raiseParseError(
        "esm_InStream& ebs_Object(%s)::read( esm_InStream& inA ): Error "
        "reading class id from file. Original error message:\n%s",
        classId().name, error.text());
  }
  if (!stored.isDerivedFrom(ebs_Object::staticClassId())) {
    inA.raiseParseError(
        "esm_InStream& ebs_Object(%s)::read( esm_InStream& inA ): reading file "
        "of class '%s' which is not an object",
        classId().name, stored.name);
  }
  return inA;
}

std::string ebs_Object::toString() const {
  esm_OutMemStream out(esm_IO_TEXT);
  write(out);
  return std::string(static_cast<const char*>(out.data()), out.length());
}

void ebs_Object::fromString(const std::string& stringA) {
  esm_InMemStream in(stringA.c_str(), static_cast<int64>(stringA.size()),
                     esm_IO_TEXT);
  read(in);
}

void ebs_Object::readFile(const std::string& fileNameA) {
  esm_InFStream in(fileNameA, esm_IO_DETECT);
  read(in);
}

void ebs_raiseNotConverted(const ebs_Object& objectA,
                           const ebs_ClassId& targetA, const char* signatureA) {
  const std::string signature =
      signatureA != nullptr ? signatureA
                            : "ebs_Object& " + std::string(targetA.name) +
                                  "::operator=( const ebs_Object& objectA ) ";
  throw ert_Error("%s: cannot convert class '%s&' into '%s&'",
                  signature.c_str(), objectA.classId().name, targetA.name);
}

ebs_ObjectPtr& ebs_ObjectPtr::create(const ebs_ClassId& classIdA) {
  if (!classIdA.isDerivedFrom(ebs_Object::staticClassId())) {
    throw ert_Error(
        "ebs_ObjectPtr& ebs_ObjectPtr::create( const ebs_ClassId& classIdA ): "
        "'%s' is not derived from ebs_Object",
        classIdA.name);
  }
  adopt(classIdA.create());
  return *this;
}

FACE_NAMESPACE_END
