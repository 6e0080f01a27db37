/*
 * Implements what all collections have in common on top of size(), element() and the access by id,
 * which the concrete classes supply. Searching, comparing and passing calls on to the elements run
 * over positions and allow for empty elements, while object() takes an id and raises for an empty
 * one.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectCollection.h"

FACE_NAMESPACE_BEGIN

ebs_ObjectPtr ebs_take(const ebs_ObjectPtr& ptrA, ebs_TakeMode modeA) {
  if (!ptrA || modeA == ebs_SHARE) return ptrA;
  if (modeA == ebs_CLONE) return ptrA->clone();
  ebs_ObjectPtr copy;
  // Creates by the actual class of the object, then lets its copy() decide how deep to go;
  // ebs_ObjectArr, for one, takes its elements with ebs_COPY again.
  copy.create(ptrA->classId())->copy(*ptrA);
  return copy;
}

const ebs_Object& ebs_ObjectCollection::object(int32 idA) const {
  const ebs_ObjectPtr& ptr = objectPtr(idA);
  if (!ptr) raiseEmpty(idA);
  return *ptr;
}

void ebs_ObjectCollection::raiseEmpty(int32 idA) const {
  throw ert_Error(
      "const ebs_Object& ebs_ObjectCollection::object( int32 idA ) const: "
      "element '%i' of %s is empty",
      idA, classId().name);
}

ebs_Object& ebs_ObjectCollection::object(int32 idA) {
  // The const reference selects the other overload. Without it this function would call itself
  // without end.
  const ebs_ObjectCollection& self = *this;
  return const_cast<ebs_Object&>(self.object(idA));
}

int32 ebs_ObjectCollection::count(const ebs_ClassId& cidA) const {
  int32 count = 0;
  for (int32 i = 0; i < size(); ++i) {
    const ebs_ObjectPtr& ptr = element(i);
    if (ptr && ptr->isKindOf(cidA)) ++count;
  }
  return count;
}

int32 ebs_ObjectCollection::index(const ebs_ClassId& cidA,
                                  int32 numberA) const {
  // Starts below 0 so that the first match is number 0. With 7, nothing and 8, number 1 is at
  // position 2: the empty element is not counted. Number 2 is not reached, which gives the size,
  // 3.
  int32 number = -1;
  for (int32 i = 0; i < size(); ++i) {
    const ebs_ObjectPtr& ptr = element(i);
    if (ptr && ptr->isKindOf(cidA) && ++number == numberA) return i;
  }
  return size();
}

int32 ebs_ObjectCollection::index(const ebs_Object&) const {
  throw ert_NotImplementedError(
      "int32 ebs_ObjectCollection::index( const ebs_Object& ) const: function "
      "is not implemented in %s",
      classId().name);
}

void ebs_ObjectCollection::unload(int32 positionA, bool recursiveA) {
  // Forgets nothing itself and only looks for collections inside, whose own unload() may. The
  // position is looked up even if there is nothing to do.
  const ebs_ObjectPtr& ptr = element(positionA);
  if (!recursiveA || !ptr) return;
  if (auto* const collection = ebs_cast<ebs_ObjectCollection>(*ptr)) {
    for (int32 i = 0; i < collection->size(); ++i) collection->unload(i, true);
  }
}

bool ebs_ObjectCollection::operator==(const ebs_Object& objectA) const {
  const auto* const other = ebs_cast<ebs_ObjectCollection>(objectA);
  // The other one may also be of a derived class.
  if (other == nullptr || !other->isKindOf(classId())) return false;
  if (other->size() != size()) return false;
  for (int32 i = 0; i < size(); ++i) {
    const ebs_ObjectPtr& ptr = element(i);
    const ebs_ObjectPtr& otherPtr = other->element(i);
    const bool equal = ptr && otherPtr ? *ptr == *otherPtr : !ptr && !otherPtr;
    if (!equal) return false;
  }
  return true;
}

void ebs_ObjectCollection::collectivate() {
  for (int32 i = 0; i < size(); ++i) {
    if (const ebs_ObjectPtr& ptr = element(i)) ptr->collectivate();
  }
}

ebs_Object& ebs_ObjectCollection::store(ebs_ObjectRef& refA,
                                        const ebs_Object& objectA) {
  // Only exactly the same class is assigned in place. The object then keeps its address, and all
  // who share it see the new content.
  const bool sameClass =
      refA.ptr && refA.ptr->classId().number == objectA.classId().number;
  return sameClass ? *refA.ptr = objectA : refA.set(objectA);
}

void ebs_ObjectCollection::checkPosition(int32 positionA) const {
  if (positionA >= 0 && positionA < size()) return;
  throw ert_RangeError(
      "void ebs_ObjectCollection::checkPosition( int32 positionA ) const: "
      "there is no element '%i' in %s of size '%i'",
      positionA, classId().name, size());
}

FACE_NAMESPACE_END
