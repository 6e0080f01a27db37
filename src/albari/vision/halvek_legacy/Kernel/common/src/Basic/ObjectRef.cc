/*
 * Implements a reference that owns its object: copies clone, moves swap, and access by class
 * raises an error if the object is missing or of another class. Reading tells by the first symbol
 * or the class ID whether a file name, a reference or a plain object follows. The new object is
 * loaded completely before ptr is assigned, so errors leave the old one in place.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectFRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Path.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

namespace {

// Limits how much of unreadable data an error message quotes.
constexpr int32 kMaxQuotedLength = 64;

// Loads into a local pointer, so an error cannot touch the reference that is being read.
ebs_ObjectPtr loadObject(esm_InStream& inA) {
  ebs_ObjectFRPtr frPtr;
  frPtr.load(inA);
  return frPtr.ptr();
}

}  // namespace

ebs_ObjectRef::ebs_ObjectRef(const ebs_ObjectRef& refA) {
  if (refA.ptr) set(*refA.ptr);
}

ebs_ObjectRef& ebs_ObjectRef::operator=(const ebs_ObjectRef& refA) {
  // Without this test, assigning a reference to itself would replace its object by a clone and
  // invalidate pointers to it.
  if (this != &refA) ptr = refA.ptr ? refA.ptr->clone() : ebs_ObjectPtr();
  return *this;
}

// The old object moves to refA and lives on there: if a holds 7 and b holds 8, b holds 7 after a =
// std::move(b). Each object has as many owners as before, so no count changes.
ebs_ObjectRef& ebs_ObjectRef::operator=(ebs_ObjectRef&& refA) noexcept {
  std::swap(ptr.objectPtr, refA.ptr.objectPtr);
  return *this;
}

ebs_ObjectRef& ebs_ObjectRef::operator=(const ebs_ObjectFRef& fRefA) {
  // May load a file and raise an error, so it comes before ptr is changed.
  const ebs_Object* const objectPtr = fRefA.object();
  ptr = objectPtr != nullptr ? objectPtr->clone() : ebs_ObjectPtr();
  return *this;
}

ebs_Object& ebs_ObjectRef::set(const ebs_Object& objectA) {
  // The clone is made before the old object is let go, so objectA may be the object that is held.
  ptr = objectA.clone();
  return *ptr;
}

ebs_Object& ebs_ObjectRef::create(const ebs_ClassId& classIdA) {
  ptr.create(classIdA);
  return *ptr;
}

const ebs_Object& ebs_ObjectRef::object(const ebs_ClassId& cidA) const {
  if (!ptr || !ptr->isKindOf(cidA)) {
    raiseNoObject(
        "const ebs_Object& ebs_ObjectRef::object( const ebs_ClassId& cidA ) "
        "const",
        cidA);
  }
  return *ptr;
}

ebs_Object& ebs_ObjectRef::object(const ebs_ClassId& cidA) {
  if (!ptr || !ptr->isKindOf(cidA)) {
    raiseNoObject(
        "ebs_Object& ebs_ObjectRef::object( const ebs_ClassId& cidA )", cidA);
  }
  return *ptr;
}

void ebs_ObjectRef::raiseNoObject(const char* signatureA,
                                  const ebs_ClassId& cidA) const {
  if (!ptr) {
    throw ert_Error("%s: cidA = %s no object is referenced", signatureA,
                    cidA.name);
  }
  throw ert_Error("%s: cannot cast '%s&' to '%s&'", signatureA,
                  ptr->classId().name, cidA.name);
}

bool ebs_ObjectRef::operator==(const ebs_ObjectRef& refA) const {
  // Covers two empty references as well as a shared object, which need not be compared with
  // itself.
  if (ptr.objectPtr == refA.ptr.objectPtr) return true;
  return ptr && refA.ptr && *ptr == *refA.ptr;
}

// Text has "NULL" where binary data has a false flag. The blank after NULL separates it from
// whatever is written next.
esm_OutStream& ebs_ObjectRef::write(esm_OutStream& outA) const {
  if (outA.isText()) {
    outA << staticClassId().name << " to ";
    return ptr ? ptr->write(outA) : outA << "NULL ";
  }
  outA << staticClassId() << static_cast<bool>(ptr);
  return ptr ? ptr->write(outA) : outA;
}

esm_InStream& ebs_ObjectRef::read(esm_InStream& inA) {
  if (inA.isText() && inA.lookAhead("\"")) {
    ebs_String name;
    inA >> name;
    // Must live through the nested read below. It counts the depth, so that a file that names
    // itself ends in an error and not in endless recursion.
    const ebs_LoadDepth depth;
    // The name is looked up with the folder of the current stream in view, and the form is
    // detected, so a text file may name a binary one.
    const esm_InStreamPtr file = esm_openInStream(
        esm_findDataFile(name, inA.directory()), esm_IO_DETECT);
    read(*file);
    return inA;
  }
  if (inA.isText() && inA.accept("NULL")) {
    ptr.release();
    return inA;
  }

  ebs_ClassId classId;
  // Only looks at the ID, because the object's own reading needs it. Just the header of a
  // reference is consumed, further below.
  classId.peek(inA);
  if (classId.number == ebs_ObjectFRef::staticClassId().number) {
    ebs_ObjectFRef fRef;
    inA >> fRef;
    *this = fRef;
    return inA;
  }
  if (classId.number == staticClassId().number) {
    classId.read(inA);
    bool holdsObject;
    if (inA.isText()) {
      inA.expect("to");
      holdsObject = !inA.accept("NULL");
    } else {
      inA >> holdsObject;
    }
    ptr = holdsObject ? loadObject(inA) : ebs_ObjectPtr();
    return inA;
  }
  // No known class was found. The message quotes the rest of the line, up to the limit.
  if (classId.number == 0) {
    const std::string found = inA.peekSymbol(kMaxQuotedLength, "\r\n");
    inA.raiseParseError(
        "ebs_ObjectRef& ebs_ObjectRef::read( esm_InStream& inA ):\nCould not "
        "detect class ID.\nUnknown data format.\n...reading:\n%s",
        found.c_str());
  }
  ptr = loadObject(inA);
  return inA;
}

FACE_NAMESPACE_END
