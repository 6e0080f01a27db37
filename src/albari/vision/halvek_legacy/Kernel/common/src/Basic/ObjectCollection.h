#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTCOLLECTION_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTCOLLECTION_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"

FACE_NAMESPACE_BEGIN

// How to take over an object that others hold.
enum ebs_TakeMode : int32 {
  ebs_CLONE = 0,  // A clone of it.
  ebs_SHARE = 1,  // The object itself.
  ebs_COPY = 2,   // A new one that has called copy().
};

// Null stays null.
ebs_ObjectPtr ebs_take(const ebs_ObjectPtr& ptrA, ebs_TakeMode modeA);

// The interface of everything that holds objects of any class in some order.
// Elements may hold no object: such empty ones are copied as empty, and equal
// only empty ones.
//
// Each element has an id. In most collections this is its position, from 0 on;
// an ebs_ObjectSet lets its user choose the ids. Ids that a collection does not
// have raise.
class ebs_ObjectCollection : public ebs_Object {
 public:
  FACE_CLASS_ID(ebs_ObjectCollection)

  virtual int32 size() const = 0;
  // The object at a position, null if the element is empty.
  virtual const ebs_ObjectPtr& element(int32 positionA) const = 0;
  const ebs_ObjectPtr& objectPtr(int32 idA) const { return elementWithId(idA); }
  // These raise if the element is empty.
  const ebs_Object& object(int32 idA) const;
  ebs_Object& object(int32 idA);
  // The object at a position as a T. Raises if it is none.
  template <typename T>
  const T& elementAs(int32 positionA) const;

  // Stores the content of an object and returns what the element now holds.
  ebs_Object& set(int32 idA, const ebs_Object& objectA) {
    return setElement(idA, objectA);
  }

  // How many objects are of that class, and the position of one of them,
  // counted from 0. That is size() if there are not so many.
  int32 count(const ebs_ClassId& cidA) const;
  int32 index(const ebs_ClassId& cidA, int32 numberA) const;
  // The position of this very object. Only lists know it.
  virtual int32 index(const ebs_Object& objectA) const;

  // Forgets the object at a position if it stands in a file, from which it will
  // be loaded again. If asked to, also looks into collections that are
  // elements.
  virtual void unload(int32 positionA, bool recursiveA);

  // Whether the other one is of this class, too, and has equal elements.
  bool operator==(const ebs_Object& objectA) const override;
  void collectivate() override;

 protected:
  virtual const ebs_ObjectPtr& elementWithId(int32 idA) const {
    return element(idA);
  }
  virtual ebs_Object& setElement(int32 idA, const ebs_Object& objectA) = 0;

  ebs_ObjectCollection() = default;
  ebs_ObjectCollection(const ebs_ObjectCollection&) = default;
  ebs_ObjectCollection& operator=(const ebs_ObjectCollection&) = default;

  // Assigns to an object of the same class, or replaces others by a clone.
  static ebs_Object& store(ebs_ObjectRef& refA, const ebs_Object& objectA);
  void checkPosition(int32 positionA) const;

 private:
  [[noreturn]] void raiseEmpty(int32 idA) const;
};

template <typename T>
const T& ebs_ObjectCollection::elementAs(int32 positionA) const {
  const ebs_ObjectPtr& ptr = element(positionA);
  if (!ptr) raiseEmpty(positionA);
  return ebs_convert<T>(
      *ptr,
      "const T& ebs_ObjectCollection::elementAs( int32 positionA ) const");
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTCOLLECTION_H_
