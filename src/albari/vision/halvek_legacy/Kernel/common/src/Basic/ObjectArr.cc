/*
 * Implements the array of object references: conversion from other collections, both stored forms,
 * and access by position. Both assigning operators find out which collection they were given and
 * leave the rest to assign(), which, like select(), builds the new elements aside and swaps them
 * in at the end.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ArrStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TextList.h"

FACE_NAMESPACE_BEGIN

const ebs_ObjectCollection* ebs_castToArray(const ebs_Object& objectA) {
  // The records decide what counts as an array, but the cast goes to the common interface: a cast
  // to ebs_ObjectArr would give null for a keyed set.
  if (!objectA.isKindOf(ebs_ObjectArr::staticClassId())) return nullptr;
  return ebs_cast<ebs_ObjectCollection>(objectA);
}

ebs_Object& ebs_ObjectArr::operator=(const ebs_Object& objectA) {
  const ebs_ObjectCollection* collection = ebs_castToArray(objectA);
  // Lists are taken here but not in copy(), which raises for them.
  if (collection == nullptr) collection = ebs_cast<ebs_ObjectList>(objectA);
  if (collection == nullptr) {
    ebs_raiseNotConverted(objectA, staticClassId(), nullptr);
  }
  assign(*collection, ebs_CLONE);
  return *this;
}

ebs_Object& ebs_ObjectArr::copy(const ebs_Object& objectA) {
  const ebs_ObjectCollection* const collection = ebs_castToArray(objectA);
  if (collection == nullptr) {
    ebs_raiseNotConverted(
        objectA, staticClassId(),
        "ebs_Object& ebs_ObjectArr::copy( const ebs_Object& objectA )");
  }
  assign(*collection, ebs_COPY);
  return *this;
}

esm_OutStream& ebs_ObjectArr::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  if (!outA.isText()) {
    outA << size();
    for (const ebs_ObjectRef& ref : refsE) outA << ref;
    return outA;
  }
  outA << "size = " << size() << "\n";
  for (const ebs_ObjectRef& ref : refsE) outA << ref << "\n";
  return outA;
}

esm_InStream& ebs_ObjectArr::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  // Comes after the header, so a bad header leaves the old elements in place. Errors further on
  // leave the elements read so far.
  free();
  // Text without "size =" is a list that shows its own end. The binary form has no such choice and
  // goes straight to the count.
  if (inA.isText() && !inA.accept("size =")) {
    ebs_readTextList(inA, [&] { inA >> append(); });
    return inA;
  }
  const int32 size = inA.readCount(ebs_minElementSize<ebs_ObjectRef>);
  for (int32 i = 0; i < size; ++i) inA >> append();
  return inA;
}

const ebs_ObjectPtr& ebs_ObjectArr::element(int32 positionA) const {
  checkPosition(positionA);
  return refsE[positionA].ptr;
}

ebs_Object& ebs_ObjectArr::setElement(int32 positionA,
                                      const ebs_Object& objectA) {
  checkPosition(positionA);
  return store(refsE[positionA], objectA);
}

void ebs_ObjectArr::setSize(int32 sizeA) {
  if (sizeA < 0) {
    throw ert_RangeError(
        "void ebs_ObjectArr::setSize( int32 sizeA ): sizeA '%i' is negative",
        sizeA);
  }
  refsE.resize(sizeA);
}

void ebs_ObjectArr::createAll(const ebs_ClassId& cidA) {
  for (ebs_ObjectRef& ref : refsE) ref.create(cidA);
}

void ebs_ObjectArr::assign(const ebs_ObjectCollection& collectionA,
                           ebs_TakeMode modeA) {
  if (&collectionA == this) return;
  // The source may be an object that this array itself holds, as in arrs =
  // arrs[0].object<ebs_ObjectArr>(). The old elements must therefore live until all are taken. An
  // error on the way also leaves the array unchanged.
  std::vector<ebs_ObjectRef> refs(collectionA.size());
  for (int32 i = 0; i < collectionA.size(); ++i) {
    refs[i].ptr = ebs_take(collectionA.element(i), modeA);
  }
  refsE.swap(refs);
}

void ebs_ObjectArr::select(const ebs_ObjectCollection& collectionA,
                           const ebs_IntArr& positionsA, ebs_TakeMode modeA) {
  std::vector<ebs_ObjectRef> refs(positionsA.size());
  // Positions may repeat: 2, 2 with ebs_SHARE gives two elements that hold the same object.
  for (int32 i = 0; i < positionsA.size(); ++i) {
    refs[i].ptr = ebs_take(collectionA.element(positionsA[i]), modeA);
  }
  refsE.swap(refs);
}

FACE_NAMESPACE_END
