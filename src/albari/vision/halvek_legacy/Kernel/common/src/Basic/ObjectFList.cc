/*
 * Fills, copies and unloads lists whose elements may each name a file, working through the pointer
 * in each element. Assigning a list of names only stores them. element() loads what it is asked
 * for, and copy() and setElement() go through it, so they load files as well. A file name lasts
 * until setObject() puts an object in its place.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectFList.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ListStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"

FACE_NAMESPACE_BEGIN

ebs_Object& ebs_ObjectFList::operator=(const ebs_Object& objectA) {
  if (const auto* const files = ebs_cast<ebs_ObjectFList>(objectA)) {
    return *this = *files;
  }
  if (const auto* const names = ebs_cast<ebs_StringListObj>(objectA)) {
    const ebs_StringList list = names->list;  // It may lie in an element.
    free();
    for (const ebs_String& name : list) append().frPtr.setFile(name, nullptr);
    return *this;
  }
  const auto* const list = ebs_cast<ebs_ObjectList>(objectA);
  if (list == nullptr) {
    ebs_raiseNotConverted(objectA, staticClassId(), nullptr);
  }
  // The clones are made before free(), since this list may lie in an element, too. setObject()
  // then shares them and copies nothing again.
  const ebs_ObjectArr objects(*list, ebs_CLONE);
  free();
  for (const ebs_ObjectRef& ref : objects) append().frPtr.setObject(ref.ptr);
  return *this;
}

// What is there copies, and stays where it is.
ebs_Object& ebs_ObjectFList::copy(const ebs_Object& objectA) {
  const auto& list = ebs_convert<ebs_ObjectFList>(
      objectA,
      "ebs_Object& ebs_ObjectFList::copy( const ebs_Object& objectA )");
  setSize(list.size());
  for (int32 i = 0; i < size(); ++i) {
    const ebs_ObjectPtr& ptr = element(i);
    const ebs_ObjectPtr& otherPtr = list.element(i);
    // element() has loaded both files by now. An object that is copied into keeps its file name,
    // while setObject() below drops it.
    if (ptr && otherPtr) {
      ptr->copy(*otherPtr);
    } else {
      (*this)[i].frPtr.setObject(ebs_take(otherPtr, ebs_COPY));
    }
  }
  return *this;
}

esm_OutStream& ebs_ObjectFList::write(esm_OutStream& outA) const {
  return ebs_writeList(outA, *this);
}

esm_InStream& ebs_ObjectFList::read(esm_InStream& inA) {
  return ebs_readList(inA, *this);
}

void ebs_ObjectFList::collectivate() {
  for (ebs_ObjectFRef& fRef : *this) fRef.frPtr.collectivate();
}

ebs_Object& ebs_ObjectFList::setElement(int32 positionA,
                                        const ebs_Object& objectA) {
  if (const ebs_ObjectPtr& ptr = element(positionA)) return *ptr = objectA;
  (*this)[positionA] = objectA;
  return *element(positionA);
}

void ebs_ObjectFList::unload(int32 positionA, bool recursiveA) {
  ebs_ObjectFRPtr& frPtr = (*this)[positionA].frPtr;
  if (frPtr.fileName().empty()) {
    // With no file to load it from again, the object is left to the base class.
    ebs_ObjectCollection::unload(positionA, recursiveA);
  } else {
    frPtr.unload();
  }
}

FACE_NAMESPACE_END
