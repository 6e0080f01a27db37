/*
 * Fills a list of objects from other lists, arrays, file lists, names of files or a stream, and
 * replaces or finds single elements. Assignment tests the class of its source step by step, and
 * whatever is not a list itself goes through take. There the new elements are complete before the
 * old ones are freed, so a failure leaves the list as it was.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ListStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectFList.h"

FACE_NAMESPACE_BEGIN

ebs_Object& ebs_ObjectList::operator=(const ebs_Object& objectA) {
  // *list is an ebs_ObjectList, so this is the defaulted assignment and no recursion.
  if (const auto* const list = ebs_cast<ebs_ObjectList>(objectA)) {
    return *this = *list;
  }
  if (ebs_cast<ebs_StringListObj>(objectA) != nullptr) {
    ebs_ObjectFList files;
    files = objectA;
    // files is gone after this line, so its objects can be shared. The sources below keep theirs,
    // which is why those are cloned.
    return take(files, ebs_SHARE);
  }
  if (const auto* const files = ebs_cast<ebs_ObjectFList>(objectA)) {
    return take(*files, ebs_CLONE);
  }
  if (const ebs_ObjectCollection* const arr = ebs_castToArray(objectA)) {
    return take(*arr, ebs_CLONE);
  }
  ebs_raiseNotConverted(objectA, staticClassId(), nullptr);
}

ebs_Object& ebs_ObjectList::copy(const ebs_Object& objectA) {
  return take(
      ebs_convert<ebs_ObjectList>(
          objectA,
          "ebs_Object& ebs_ObjectList::copy( const ebs_Object& objectA )"),
      ebs_COPY);
}

// Since the elements are taken before free(), collectionA may even be this list. References to the
// old elements are invalid afterwards.
ebs_ObjectList& ebs_ObjectList::take(const ebs_ObjectCollection& collectionA,
                                     ebs_TakeMode modeA) {
  ebs_ObjectArr taken(collectionA, modeA);  // First, because it may raise.
  free();
  // append() adds an empty reference, and moving swaps the object into it without another clone.
  for (ebs_ObjectRef& ref : taken) append() = std::move(ref);
  return *this;
}

esm_OutStream& ebs_ObjectList::write(esm_OutStream& outA) const {
  return ebs_writeList(outA, *this);
}

esm_InStream& ebs_ObjectList::read(esm_InStream& inA) {
  return ebs_readList(inA, *this);
}

// An object that is there keeps its class and address and takes the value by its own virtual
// assignment. An empty element gets a clone, of the class of objectA.
ebs_Object& ebs_ObjectList::setElement(int32 positionA,
                                       const ebs_Object& objectA) {
  ebs_ObjectRef& ref = (*this)[positionA];
  return ref.ptr ? *ref.ptr = objectA : ref.set(objectA);
}

// Compares addresses, not values. Returns size() if the object is not in the list: 3 for a list of
// three others, 0 for an empty list.
int32 ebs_ObjectList::index(const ebs_Object& objectA) const {
  int32 index = 0;
  for (const ebs_ObjectRef& ref : *this) {
    if (ref.object() == &objectA) break;
    ++index;
  }
  return index;
}

FACE_NAMESPACE_END
