/*
 * Keeps the registry of classes: branches hold libraries, and libraries hold class records. A name
 * leads there by its letters, the first for the branch and the next two for the library, and a
 * number by its groups of bits, which are indexes. Registering a library attaches the branch's
 * table if need be, then links each record to its library and base class. Registration runs under
 * one mutex, which lookups do not take. Streams name a class in text and number it in binary form,
 * and create() goes through the function registered with the library.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ClassId.h"

#include <cstring>
#include <mutex>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Catalogue.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"

FACE_NAMESPACE_BEGIN

namespace {

// A class number has the branch from bit 22 on, ten bits for the library and twelve for the class.
// 0x17001 is therefore branch 0, library 23, class 1.
constexpr uint32 kBranchShift = 22;
constexpr uint32 kLibShift = 12;
constexpr uint32 kLibMask = 0x3FF;
constexpr uint32 kClassMask = 0xFFF;
constexpr int32 kMaxNameLength = 1023;

// The place in this table is the branch number, by which findRecord() looks it up, so the order
// matters. The table is not constant because registration fills in the libraries.
ebs_BranchId branches[] = {
    {0, "Kernel", "e"},     {1, "VisualSensing", "v"}, {2, "Embedded", "b"},
    {3, "Avatar", "a"},     {4, "Communication", "c"}, {5, "DataMining", "d"},
    {6, "Pulse", "u"},      {7, "Player", "p"},        {8, "Application", "x"},
    {9, "Shout", "h"},      {10, "Shared", "s"},       {11, "Tracking", "t"},
    {12, "Animation", "n"}, {13, "CTI", "i"},          {14, "ObjectRec", "o"},
};
constexpr uint32 kBranches = std::size(branches);

// Guards all of them while something is being registered.
std::recursive_mutex& registryMutex() {
  static std::recursive_mutex mutex;
  return mutex;
}

// Just the first letter counts. An empty name matches no tag and gives null.
const ebs_BranchId* findBranch(const char* classNameA) {
  for (const ebs_BranchId& branch : branches) {
    if (branch.tag[0] == classNameA[0]) return &branch;
  }
  return nullptr;
}

// Null outside the registered tables.
const ebs_ClassId* findRecord(uint32 branchA, uint32 libA, uint32 indexA) {
  if (branchA >= kBranches) return nullptr;
  const ebs_BranchId& branch = branches[branchA];
  if (libA >= static_cast<uint32>(branch.size)) return nullptr;
  const ebs_LibId& lib = branch.libIdArr[libA];
  if (indexA >= static_cast<uint32>(lib.size)) return nullptr;
  return &lib.classIdArr[indexA];
}

const ebs_ClassId* findRecord(uint32 classNumberA) {
  return findRecord(classNumberA >> kBranchShift,
                    classNumberA >> kLibShift & kLibMask,
                    classNumberA & kClassMask);
}

// The first record of a library and those of retired classes stand for no
// class.
bool isClass(const ebs_ClassId* classIdPtrA) {
  return classIdPtrA != nullptr && (classIdPtrA->number & kClassMask) != 0;
}

const ebs_ClassId* findRecord(const ebs_ClassId* classIdArrA, int32 sizeA,
                              const char* classNameA) {
  for (int32 i = 0; i < sizeA; ++i) {
    if (std::strcmp(classIdArrA[i].name, classNameA) == 0) {
      return &classIdArrA[i];
    }
  }
  return nullptr;
}

// Null if the branch, the library or the class is unknown; ebs_classId() does the same search but
// raises.
const ebs_ClassId* findRecord(const char* classNameA) {
  const ebs_BranchId* const branch = findBranch(classNameA);
  if (branch == nullptr) return nullptr;
  const ebs_LibId* const lib = branch->find(classNameA + 1);
  return lib == nullptr ? nullptr : lib->find(classNameA);
}

// Four characters of prefix and "NoClass" make the 11: "esa_NoClass" is such a name. An empty name
// means the same.
bool isNoClassName(const std::string& nameA) {
  return nameA.empty() || (nameA.size() == 11 && nameA.substr(4) == "NoClass");
}

void registerLib(const char* functionA, ebs_BranchType branchTypeA,
                 ebs_LibTable librariesA, ebs_LibType libTypeA,
                 ebs_ClassId* classIdArrA, int32 sizeA,
                 ebs_CreateFPtr createFPtrA) {
  const std::lock_guard<std::recursive_mutex> lock(registryMutex());
  ebs_BranchId& branch = branches[branchTypeA];
  // The first library of a branch brings the table of all its libraries along.
  if (branch.size == 0) {
    ebs_registerBranch(branchTypeA, librariesA.libIdArr, librariesA.size);
  }
  // The type may still contain the branch above the ten library bits: 1026 is branch 1, library 2,
  // and gives index 2.
  const int32 index = static_cast<int32>(libTypeA & kLibMask);
  if (index >= branch.size) {
    throw ert_Error(
        "void %s( ebs_LibType libTypeA, ebs_ClassId* classIdArrA, int32 sizeA, "
        "ebs_CreateFPtr createFPtrA ): lib index number '%i' is out of range "
        "[0, %i]",
        functionA, index, branch.size - 1);
  }
  branch.libIdArr[index].init(sizeA, classIdArrA, createFPtrA, &branch);
}

}  // namespace

// Walks up the base classes, so a class counts as derived from itself. Numbers are compared and
// not addresses, because class IDs get copied, for instance by read(). The links exist only after
// registration.
bool ebs_ClassId::isDerivedFrom(const ebs_ClassId& classIdA) const {
  for (const ebs_ClassId* record = this; record != nullptr;
       record = record->base) {
    if (record->number == classIdA.number) return true;
  }
  return false;
}

ebs_Object* ebs_ClassId::create() const {
  // Registration sets the library, and with it the function that creates the object.
  if (library == nullptr) {
    throw ert_Error(
        "ebs_Object* ebs_ClassId::create() const: library of class '%s' is not "
        "initialized",
        name);
  }
  return library->createFPtr(number);
}

esm_OutStream& ebs_ClassId::write(esm_OutStream& outA) const {
  // The blank ends the name, which read() takes up to the next white space.
  if (outA.isText()) return outA << name << " ";
  // Six bytes in all. The leading 0 tells this header from older ones, which begin with 1 to 3.
  return outA << uint8{0} << static_cast<uint8>(outA.ioType()) << number;
}

esm_InStream& ebs_ClassId::read(esm_InStream& inA) {
  // In text ebs_classId() does the lookup, so an unknown name raises with the level at which the
  // search failed.
  if (inA.isText()) {
    inA.skipBlanksAndComments();
    const std::string word = inA.readSymbol(kMaxNameLength, " \t\r\n");
    *this = ebs_classId(word.c_str());
    return inA;
  }
  uint8 form;
  inA >> form;
  const ebs_ClassId* record = nullptr;
  if (form == 0) {
    uint8 ioType;
    uint32 classNumber;
    // The stream type is read to get past it, but not used here.
    inA >> ioType >> classNumber;
    record = findRecord(classNumber);
  } else if (form <= 3) {
    // The older header spells out the indexes as four 16-bit numbers, of which the second has no
    // use.
    int16 branch, unused, lib, index;
    inA >> branch >> unused >> lib >> index;
    record = findRecord(branch, lib, index);
  } else {
    inA.raiseParseError(
        "esm_InStream& ebs_ClassId::read( esm_InStream& inA ): binary "
        "detection failed");
  }
  // A number of 0 marks a record that stands for no class, so it is refused like an unknown one.
  if (record == nullptr || record->number == 0) {
    inA.raiseParseError(
        "esm_InStream& ebs_ClassId::read( esm_InStream& inA ): binary "
        "detection failed (invalid id value)");
  }
  *this = *record;
  return inA;
}

// Tells which class comes next and leaves its header in the stream, though blanks and comments
// before a name are skipped. An unknown class gives an empty class ID instead of an error.
esm_InStream& ebs_ClassId::peek(esm_InStream& inA) {
  const ebs_ClassId* record = nullptr;
  if (inA.isText()) {
    inA.skipBlanksAndComments();
    record = findRecord(inA.peekSymbol(kMaxNameLength, " \t\r\n").c_str());
  } else {
    // Room for the older header: one byte and four numbers of two. The newer one needs six, so
    // fewer than nine bytes may be enough near the end of a stream.
    uint8 header[9];
    const int64 size = inA._peek(header, sizeof(header));
    if (size >= 6 && header[0] == 0) {
      uint32 classNumber;
      // Copied because the number starts at an odd place in the buffer, where it may not be
      // aligned.
      std::memcpy(&classNumber, header + 2, sizeof(classNumber));
      record = findRecord(classNumber);
    } else if (size == 9 && header[0] != 0) {
      int16 numbers[4];
      std::memcpy(numbers, header + 1, sizeof(numbers));
      record = findRecord(numbers[0], numbers[2], numbers[3]);
    }
  }
  *this = isClass(record) ? *record : ebs_ClassId();
  return inA;
}

// Goes from branch to library to class and raises a message of its own for each step, so that an
// unregistered library can be told from a misspelt class.
const ebs_ClassId& ebs_classId(const char* classNameA) {
  const ebs_BranchId* const branch = findBranch(classNameA);
  if (branch == nullptr) {
    throw ert_Error(
        "const ebs_ClassId& ebs_classId( const char* classNameA ): could not "
        "find branch of class name %s",
        classNameA);
  }
  const ebs_LibId* const lib = branch->find(classNameA + 1);
  if (lib == nullptr) {
    throw ert_Error(
        "const ebs_LibId& ebs_BranchId::libId( const char* tagA ) const: could "
        "not find libary with tag '%.2s' in branch '%s'",
        classNameA + 1, branch->name);
  }
  const ebs_ClassId* const record = lib->find(classNameA);
  if (record == nullptr) {
    throw ert_Error(
        "const ebs_ClassId& ebs_LibId::libId( const char* nameA ) const: could "
        "not find class '%s' in library '%s'",
        classNameA, lib->name);
  }
  return *record;
}

// Accepts any registered place, even the first of a library, for which ebs_isClassId() says false.
const ebs_ClassId& ebs_classId(uint32 classNumberA) {
  const ebs_ClassId* const record = findRecord(classNumberA);
  if (record == nullptr) {
    throw ert_Error(
        "const ebs_ClassId& ebs_classId( uint32 classNumberA ): class number "
        "'%u' is not registered",
        classNumberA);
  }
  return *record;
}

bool ebs_isClassId(uint32 classNumberA) {
  return isClass(findRecord(classNumberA));
}

// The number may be null if just the answer matters. It stays untouched when there is no such
// class.
bool ebs_findClassId(const char* classNameA, uint32* classNumberA) {
  const ebs_ClassId* const record = findRecord(classNameA);
  if (!isClass(record)) return false;
  if (classNumberA != nullptr) *classNumberA = record->number;
  return true;
}

// Never returns: it raises one message for numbers that are not registered and another for classes
// that are known but cannot be created.
void ebs_raiseNotCreated(const char* functionA, uint32 classIdA) {
  const ebs_ClassId* const record = findRecord(classIdA);
  if (record == nullptr) {
    throw ert_Error(
        "ebs_Object* %s( uint32 classIdA ): cannot create class of type number "
        "'%u' class is not registred",
        functionA, classIdA);
  }
  throw ert_Error(
      "ebs_Object* %s( uint32 classIdA ): creation of class '%s' is disabled "
      "or not implemented",
      functionA, record->name);
}

// Searches the catalogue and not the registry, so it also finds classes whose library is not
// registered yet.
const ebs_ClassId& ebs_cataloguedClassId(const char* classNameA) {
  const ebs_ClassTable table = ebs_classTable(classNameA);
  const ebs_ClassId* const record =
      findRecord(table.classIdArr, table.size, classNameA);
  if (record != nullptr) return *record;
  throw ert_Error(
      "const ebs_ClassId& ebs_cataloguedClassId( const char* classNameA ): "
      "there is no class '%s'",
      classNameA);
}

ebs_LibId& ebs_LibId::init(int32 sizeA, ebs_ClassId* classIdArrA,
                           ebs_CreateFPtr createFPtrA,
                           const ebs_BranchId* branchIdPtrA) {
  constexpr char kFunction[] =
      "ebs_LibId& ebs_LibId::init( int32 sizeA, const ebs_ClassId* "
      "classIdArrA, ebs_CreateFPtr createFPtrA, const ebs_BranchId* "
      "branchIdPtrA )";
  // The branch is set at the end of a successful call, so it shows whether the library is
  // registered.
  if (branchIdPtr != nullptr) {
    throw ert_Error(
        "%s: attempt to initialize library '%s' in branch '%s' twice",
        kFunction, name, branchIdPtr->name);
  }
  // Numbers are later used as indexes, so each record must stand at the place its number names.
  // All are checked before the first record is changed.
  for (int32 i = 0; i < sizeA; ++i) {
    const int32 index = static_cast<int32>(classIdArrA[i].number & kClassMask);
    if (index != i) {
      throw ert_Error(
          "%s: \ninitializing library '%s' in branch '%s':\nmasked class id "
          "number '%i' of class '%s' and class registration position '%i' does "
          "not match",
          kFunction, name, branchIdPtrA->name, index, classIdArrA[i].name, i);
    }
  }
  for (int32 i = 0; i < sizeA; ++i) {
    ebs_ClassId& record = classIdArrA[i];
    if (record.library != nullptr) {
      throw ert_Error(
          "ebs_ClassId& ebs_ClassId::init( const ebs_LibId* libIdPtrA ): "
          "attempt to initialize class '%s' twice",
          record.name);
    }
    record.library = this;
    // A class that names itself as its base is a root and keeps its base unset.
    if (std::strcmp(record.baseName, record.name) == 0) continue;
    // The library's own table is searched directly, because its size is not set yet and the
    // registry would not find its classes. Bases from elsewhere must have been registered before.
    const ebs_ClassId* base = findRecord(classIdArrA, sizeA, record.baseName);
    if (base == nullptr) base = findRecord(record.baseName);
    if (isClass(base)) {
      // Points into the registered table, so these records have to stay where they are.
      record.base = base;
    } else if (!isNoClassName(record.baseName)) {
      throw ert_Error(
          "ebs_ClassId& ebs_ClassId::init( const ebs_LibId* libIdPtrA ): "
          "attempt to initialize class '%s': could not find base class '%s'",
          record.name, record.baseName);
    }
  }
  classIdArr = classIdArrA;
  createFPtr = createFPtrA;
  branchIdPtr = branchIdPtrA;
  size = sizeA;  // Last: from now on other threads find the classes.
  return *this;
}

const ebs_ClassId* ebs_LibId::find(const char* classNameA) const {
  // With a size of 0 the array is not looked at, as it may not be set.
  return findRecord(size == 0 ? nullptr : classIdArr, size, classNameA);
}

ebs_BranchId& ebs_BranchId::init(int32 sizeA, ebs_LibId* libIdArrA) {
  constexpr char kFunction[] =
      "ebs_BranchId& ebs_BranchId::init( int32 sizeA, const ebs_LibId* "
      "libIdArrA )";
  // A second table would cut off the libraries already registered in the first.
  if (libIdArr != nullptr) {
    throw ert_Error("%s: attempt to register branch '%s' twice", kFunction,
                    name);
  }
  // As with classes, the library index in a number is used as the place in this table.
  for (int32 i = 0; i < sizeA; ++i) {
    const int32 index = libIdArrA[i].number & static_cast<int32>(kLibMask);
    if (index != i) {
      throw ert_Error(
          "%s: initializing branch '%s':\nmasked library id number '%i' of "
          "library '%s' and library registration position '%i' does not match",
          kFunction, name, index, libIdArrA[i].name, i);
    }
  }
  libIdArr = libIdArrA;
  size = sizeA;
  return *this;
}

const ebs_LibId* ebs_BranchId::find(const char* tagA) const {
  const int32 sizeNow = size;
  for (int32 i = 0; i < sizeNow; ++i) {
    // Two letters are compared, so the rest of a class name may follow: "sa_TestModule" finds the
    // tag "sa".
    if (std::strncmp(libIdArr[i].tag, tagA, 2) == 0) return &libIdArr[i];
  }
  return nullptr;
}

void ebs_registerBranch(ebs_BranchType branchTypeA, ebs_LibId* libIdArrA,
                        uint32 sizeA) {
  // Checked before the number is used as an index.
  if (branchTypeA >= kBranches) {
    throw ert_Error(
        "void ebs_registerBranch( ebs_BranchType branchTypeA, const ebs_LibId* "
        "libIdArrA, uint32 sizeA ): branch type number '%u' is out of range "
        "[0, %u]",
        branchTypeA, kBranches - 1);
  }
  // Locks again when called from registerLib(), which the recursive mutex allows.
  const std::lock_guard<std::recursive_mutex> lock(registryMutex());
  branches[branchTypeA].init(static_cast<int32>(sizeA), libIdArrA);
}

void ebs_registerLib(ebs_LibType libTypeA, ebs_ClassId* classIdArrA,
                     int32 sizeA, ebs_CreateFPtr createFPtrA) {
  // Branch 0, the kernel, with its own list of libraries.
  registerLib("ebs_registerLib", 0, ebs_kernelLibraries(), libTypeA,
              classIdArrA, sizeA, createFPtrA);
}

void vbs_registerLib(ebs_LibType libTypeA, ebs_ClassId* classIdArrA,
                     int32 sizeA, ebs_CreateFPtr createFPtrA) {
  // The same for branch 1.
  registerLib("vbs_registerLib", 1, ebs_visualSensingLibraries(), libTypeA,
              classIdArrA, sizeA, createFPtrA);
}

void ebs_registerCatalogued(const char* prefixA, ebs_CreateFPtr createFPtrA) {
  const ebs_ClassTable table = ebs_classTable(prefixA);
  if (table.size == 0) {
    throw ert_Error(
        "void ebs_registerCatalogued( const char* prefixA, ebs_CreateFPtr "
        "createFPtrA ): there are no classes '%s'",
        prefixA);
  }
  // Keeps the branch bits above the library. Up to 0x3FF the branch is 0 and the kernel's function
  // is right; a larger number goes to the visual sensing branch.
  const uint32 library = table.classIdArr->number >> kLibShift;
  const auto registerLib =
      library <= kLibMask ? &ebs_registerLib : &vbs_registerLib;
  registerLib(library, table.classIdArr, table.size, createFPtrA);
}

void ebs_Once::run(void (*initA)()) {
  // Held during the whole initialisation, so other threads wait until it is finished, while a
  // nested call from the same thread gets in and returns at once.
  const std::lock_guard<std::recursive_mutex> lock(registryMutex());
  if (done) return;
  done = true;  // For initialisers that lead back here.
  try {
    initA();
  } catch (...) {
    // After a failure the next call tries again, and the caller still gets the error.
    done = false;
    throw;
  }
}

FACE_NAMESPACE_END
