#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_CLASSID_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_CLASSID_H_

#include <atomic>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Stream.h"

FACE_NAMESPACE_BEGIN

// Data files name the classes of their objects, as text or by number. These
// records lead from there to the functions that create such objects:
//
//   branch   one letter, as in "e" for the kernel
//   library  two letters, as in "ts" for its vectors and matrices
//   class    "ets_FloatVec", number 0x1014: library 1, the 20th of its classes
//
// All records exist from the start, but a library's classes are only found once
// its initialiser has registered them. Each build of the face library has its
// own records.

class ebs_BranchId;
class ebs_LibId;
class ebs_Object;

// Makes an object of that class, which counts its creator. Raises for classes
// that files cannot hold.
using ebs_CreateFPtr = ebs_Object* (*)(uint32 classIdA);

class ebs_ClassId {
 public:
  constexpr ebs_ClassId() = default;
  constexpr ebs_ClassId(uint32 numberA, const char* nameA,
                        const char* baseNameA)
      : number(numberA), name(nameA), baseName(baseNameA) {}

  // A class is derived from itself, too. The bases are those of the records: an
  // object of such a class need not be a C++ object of the base. See ebs_cast.
  bool isDerivedFrom(const ebs_ClassId& classIdA) const;
  ebs_Object* create() const;

  // The header that each object has in a stream.
  esm_OutStream& write(esm_OutStream& outA) const;
  // Raises unless a registered class follows.
  esm_InStream& read(esm_InStream& inA);
  // Leaves the header there. Number 0 if no registered class follows.
  esm_InStream& peek(esm_InStream& inA);

  uint32 number = 0;
  const char* name = "ebs_NoClass";
  const char* baseName = nullptr;
  // Set by the registration, base only if there is one.
  const ebs_ClassId* base = nullptr;
  const ebs_LibId* library = nullptr;
};

// What is registered. The first two raise if nothing is.
const ebs_ClassId& ebs_classId(const char* classNameA);
const ebs_ClassId& ebs_classId(uint32 classNumberA);
bool ebs_isClassId(uint32 classNumberA);
bool ebs_findClassId(const char* classNameA, uint32* classNumberA);

// For the functions that create objects: what they say to all other numbers.
[[noreturn]] void ebs_raiseNotCreated(const char* functionA, uint32 classIdA);

// The record of a class that the catalogue of this build has, registered or
// not. Names it does not have raise.
const ebs_ClassId& ebs_cataloguedClassId(const char* classNameA);

// Stands in the public part of every class that files can name, and gives it
// its record; the second, with the operation classId(), in those of objects.
#define FACE_STATIC_CLASS_ID(Class)                                    \
  static const ebs_ClassId& staticClassId() {                          \
    static const ebs_ClassId& classId = ebs_cataloguedClassId(#Class); \
    return classId;                                                    \
  }
#define FACE_CLASS_ID(Class)  \
  FACE_STATIC_CLASS_ID(Class) \
  const ebs_ClassId& classId() const override { return staticClassId(); }

class ebs_LibId {
 public:
  constexpr ebs_LibId(int32 numberA, const char* nameA, const char* tagA)
      : number(numberA), name(nameA), tag(tagA) {}

  ebs_LibId& init(int32 sizeA, ebs_ClassId* classIdArrA,
                  ebs_CreateFPtr createFPtrA, const ebs_BranchId* branchIdPtrA);
  // Null if there is no such class.
  const ebs_ClassId* find(const char* classNameA) const;

  const int32 number;  // Of the branch times 1024, plus its place there.
  const char* const name;
  const char* const tag;
  // Nothing before the library is registered.
  std::atomic<int32> size{0};
  const ebs_ClassId* classIdArr = nullptr;
  ebs_CreateFPtr createFPtr = nullptr;
  const ebs_BranchId* branchIdPtr = nullptr;
};

class ebs_BranchId {
 public:
  constexpr ebs_BranchId(int32 numberA, const char* nameA, const char* tagA)
      : number(numberA), name(nameA), tag(tagA) {}

  ebs_BranchId& init(int32 sizeA, ebs_LibId* libIdArrA);
  // By its tag, of which the first two letters count. Null if there is none.
  const ebs_LibId* find(const char* tagA) const;

  const int32 number;
  const char* const name;
  const char* const tag;
  std::atomic<int32> size{0};
  ebs_LibId* libIdArr = nullptr;
};

using ebs_BranchType = uint32;
using ebs_LibType = uint32;  // Only the place in the branch counts.

// Each can be done once; a second time raises, as do tables in the wrong order.
// Bases have to be registered before, or together with, the classes derived
// from them.
void ebs_registerBranch(ebs_BranchType branchTypeA, ebs_LibId* libIdArrA,
                        uint32 sizeA);
void ebs_registerLib(ebs_LibType libTypeA, ebs_ClassId* classIdArrA,
                     int32 sizeA, ebs_CreateFPtr createFPtrA);
void vbs_registerLib(ebs_LibType libTypeA, ebs_ClassId* classIdArrA,
                     int32 sizeA, ebs_CreateFPtr createFPtrA);

// Initialises a library on the first call, whichever thread makes it:
//
//   void ets_initLib() {
//     static ebs_Once once;
//     once.run([] {
//       ebs_initLib();
//       ebs_registerCatalogued("ets", &ets_create);
//     });
//   }
//
// Initialisers may call each other. One that raised runs again on the next
// call.
class ebs_Once {
 public:
  constexpr ebs_Once() = default;
  void run(void (*initA)());

 private:
  bool done = false;
};

// Registers the catalogue's classes of a library, by the prefix of their names.
// Raises if this build has none.
void ebs_registerCatalogued(const char* prefixA, ebs_CreateFPtr createFPtrA);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_CLASSID_H_
