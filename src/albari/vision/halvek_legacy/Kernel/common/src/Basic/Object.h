#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECT_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECT_H_

#include <atomic>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ClassId.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

class ebs_ByteArr;
class ebs_ObjectPtr;

// The root of every class whose objects data files can hold. Objects know their
// class, copy and compare across classes, and write and read themselves in both
// stream forms. The folder's README tells how to add a class.
//
// An object on the heap lives until its last ebs_ObjectPtr lets go. These count
// themselves without a lock. So what is const makes none to objects that others
// can see, and threads may share a model for as long as nobody changes it.
class ebs_Object : public virtual ert_RefCounter {
 public:
  // Sets the count again: where a base's copy constructor begins with another
  // one, as in `: epi_Module()`, compilers first clear the counter, too.
  ebs_Object() { refCount.store(1, std::memory_order_relaxed); }
  ebs_Object(const ebs_Object&) = default;

  FACE_STATIC_CLASS_ID(ebs_Object)
  virtual const ebs_ClassId& classId() const { return staticClassId(); }
  bool isKindOf(const ebs_ClassId& classIdA) const {
    return classId().isDerivedFrom(classIdA);
  }

  // Takes over the content of any object that this class can convert, and
  // raises for all others.
  virtual ebs_Object& operator=(const ebs_Object&) { return *this; }
  virtual ebs_Object& copy(const ebs_Object& objectA) {
    return *this = objectA;
  }
  // A new object of the same class and content.
  virtual ebs_ObjectPtr clone() const;
  // Here and in classes that say no more: whether both have the same class.
  virtual bool operator==(const ebs_Object& objectA) const {
    return classId().number == objectA.classId().number;
  }
  bool operator!=(const ebs_Object& objectA) const {
    return !(*this == objectA);
  }

  // These write and read the header, any object's. Derived classes add their
  // content.
  virtual esm_OutStream& write(esm_OutStream& outA) const;
  virtual esm_InStream& read(esm_InStream& inA);

  // Loads all objects that stand in files of their own, to be written in place
  // from now on.
  virtual void collectivate() {}
  // Empties the object.
  virtual void free() {}
  // Drops working memory and intermediate results.
  virtual void releaseTemporaries() {}

  void writeBytes(ebs_ByteArr& byteArrA, esm_IOType ioTypeA) const;
  std::string toString() const;
  void fromString(const std::string& stringA);
  void readFile(const std::string& fileNameA);
};

// Shares an object with other pointers.
class ebs_ObjectPtr : public ert_TmplPtr<ebs_Object> {
 public:
  using ert_TmplPtr::ert_TmplPtr;
  using ert_TmplPtr::operator=;

  // Holds a new object of that class.
  ebs_ObjectPtr& create(const ebs_ClassId& classIdA);
};

// The object as a T, or null if it is none. Asks both the records and C++,
// because some registered bases are not C++ bases.
template <typename T>
const T* ebs_cast(const ebs_Object& objectA) {
  if (!objectA.isKindOf(T::staticClassId())) return nullptr;
  return dynamic_cast<const T*>(&objectA);
}

template <typename T>
T* ebs_cast(ebs_Object& objectA) {
  return const_cast<T*>(ebs_cast<T>(const_cast<const ebs_Object&>(objectA)));
}

// For the operators that assign any object: the object as a T, or an error that
// begins with the operator's signature.
[[noreturn]] void ebs_raiseNotConverted(const ebs_Object& objectA,
                                        const ebs_ClassId& targetA,
                                        const char* signatureA);

template <typename T>
const T& ebs_convert(const ebs_Object& objectA, const char* signatureA) {
  const T* const converted = ebs_cast<T>(objectA);
  if (converted == nullptr) {
    ebs_raiseNotConverted(objectA, T::staticClassId(), signatureA);
  }
  return *converted;
}

// The signature that most of them have: "ebs_Object& T::operator=( ... ) ".
template <typename T>
const T& ebs_convert(const ebs_Object& objectA) {
  return ebs_convert<T>(objectA, nullptr);
}

// For the functions that create the objects of a library: a new object of that
// one of the classes which has the number. Raises if there is none; functionA
// is the name for the error.
template <typename... Classes>
ebs_Object* ebs_createOneOf(const char* functionA, uint32 classIdA) {
  ebs_Object* objectPtr = nullptr;
  const bool created = ((Classes::staticClassId().number == classIdA &&
                         (objectPtr = new Classes) != nullptr) ||
                        ...);
  if (!created) ebs_raiseNotCreated(functionA, classIdA);
  return objectPtr;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECT_H_
