#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTREF_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTREF_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"

FACE_NAMESPACE_BEGIN

class ebs_ObjectFRef;

// Owns an object of any class, or none. A copy holds a copy of the object:
//
//   ebs_ObjectRef map;
//   in >> map;  // Whatever class the data names.
//   map.object<ets_VectorMap>().map(from, to);
//
// Only who assigns ptr shares an object with others.
class ebs_ObjectRef {
 public:
  // The header of references, which are no objects themselves.
  FACE_STATIC_CLASS_ID(ebs_ObjectRef)

  ebs_ObjectRef() = default;
  ebs_ObjectRef(const ebs_ObjectRef& refA);
  ebs_ObjectRef(ebs_ObjectRef&& refA) = default;
  explicit ebs_ObjectRef(const ebs_Object& objectA) { set(objectA); }
  // Holds a new object of that class.
  explicit ebs_ObjectRef(const ebs_ClassId& classIdA) { create(classIdA); }

  ebs_ObjectRef& operator=(const ebs_ObjectRef& refA);
  ebs_ObjectRef& operator=(ebs_ObjectRef&& refA) noexcept;
  // Loads the file if need be.
  ebs_ObjectRef& operator=(const ebs_ObjectFRef& fRefA);
  // Both return the object that is held now.
  ebs_Object& set(const ebs_Object& objectA);
  ebs_Object& create(const ebs_ClassId& classIdA);

  // Null if there is none.
  const ebs_Object* object() const { return ptr.objectPtr; }
  ebs_Object* object() { return ptr.objectPtr; }
  // These raise if there is no object of that class.
  const ebs_Object& object(const ebs_ClassId& cidA) const;
  ebs_Object& object(const ebs_ClassId& cidA);
  template <typename T>
  const T& object() const;
  template <typename T>
  T& object();

  // Empty references equal each other and nothing else.
  bool operator==(const ebs_ObjectRef& refA) const;
  bool operator!=(const ebs_ObjectRef& refA) const { return !(*this == refA); }
  bool operator==(const ebs_Object& objectA) const {
    return ptr && *ptr == objectA;
  }

  esm_OutStream& write(esm_OutStream& outA) const;
  // Reads references, objects, and the names of files that hold one of the
  // three. If that raises, the old object stays.
  esm_InStream& read(esm_InStream& inA);

  ebs_ObjectPtr ptr;

 private:
  [[noreturn]] void raiseNoObject(const char* signatureA,
                                  const ebs_ClassId& cidA) const;
};

template <typename T>
const T& ebs_ObjectRef::object() const {
  const T* const objectPtr = ptr ? ebs_cast<T>(*ptr) : nullptr;
  if (objectPtr == nullptr) {
    raiseNoObject(
        "const ebs_Object& ebs_ObjectRef::object( const ebs_ClassId& cidA ) "
        "const",
        T::staticClassId());
  }
  return *objectPtr;
}

template <typename T>
T& ebs_ObjectRef::object() {
  T* const objectPtr = ptr ? ebs_cast<T>(*ptr) : nullptr;
  if (objectPtr == nullptr) {
    raiseNoObject(
        "ebs_Object& ebs_ObjectRef::object( const ebs_ClassId& cidA )",
        T::staticClassId());
  }
  return *objectPtr;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTREF_H_
