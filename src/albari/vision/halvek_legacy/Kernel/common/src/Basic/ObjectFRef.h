#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTFREF_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTFREF_H_

#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Object.h"

FACE_NAMESPACE_BEGIN

// Points at an object that may stand in a file of its own, which is loaded when
// the object is first wanted, by whichever thread that is. Copies share the
// object.
class ebs_ObjectFRPtr {
 public:
  ebs_ObjectFRPtr() = default;
  explicit ebs_ObjectFRPtr(const ebs_ObjectPtr& ptrA) : ptrE(ptrA) {}

  // Null if there is none, or the file is empty. The file may be missing or
  // wrong: that raises.
  ebs_Object* object() const { return ptr().objectPtr; }
  const ebs_ObjectPtr& ptr() const;
  bool isEmpty() const { return !ptrE && fileNameE.empty(); }
  // Whether there is an object, or else the file, for modeA as in access( ), 4
  // for reading.
  bool isAccessible(int32 modeA) const;

  const std::string& fileName() const { return fileNameE; }
  // Names that begin with "./" mean the folder, if there is one. Nothing is
  // loaded yet.
  void setFile(const std::string& fileNameA, const char* directoryA);
  // The object has no file, then.
  void setObject(const ebs_ObjectPtr& ptrA);

  // Reads the object that follows, whatever its class. If that raises, the old
  // object stays.
  void load(esm_InStream& inA);
  // The same file, and a copy of the object if it is loaded.
  ebs_ObjectFRPtr clone() const;
  // Forgets the object, if the file still has it.
  void unload();
  // Forgets the file, but not the object.
  void collectivate();

 private:
  std::string path() const;
  // Unless another thread is faster.
  void loadOnce() const;

  std::string fileNameE;
  std::string directoryE;  // Empty if there is none.
  // Of the file that names this one, among files that name files.
  int32 depthE = 0;
  mutable ebs_ObjectPtr ptrE;
};

// Holds such a pointer as a value: copies hold a copy of the object. In streams
// it stands as the name of the file, if it has one, whether or not the object
// was loaded.
class ebs_ObjectFRef {
 public:
  FACE_STATIC_CLASS_ID(ebs_ObjectFRef)

  ebs_ObjectFRef() = default;
  ebs_ObjectFRef(const ebs_ObjectFRef& refA) : frPtr(refA.frPtr.clone()) {}
  ebs_ObjectFRef& operator=(const ebs_ObjectFRef& refA) {
    frPtr = refA.frPtr.clone();
    return *this;
  }
  ebs_ObjectFRef& operator=(const ebs_Object& objectA) {
    frPtr.setObject(objectA.clone());
    return *this;
  }

  ebs_Object* object() const { return frPtr.object(); }
  bool operator==(const ebs_Object& objectA) const {
    return object() != nullptr && *object() == objectA;
  }

  esm_OutStream& write(esm_OutStream& outA) const;
  esm_InStream& read(esm_InStream& inA);

  ebs_ObjectFRPtr frPtr;
};

// Reads what some classes have in place of a reference: "data: " and an object,
// or "file = " and a name without quotes.
esm_InStream& ebs_readDataOrFile(esm_InStream& inA, ebs_ObjectFRPtr& frPtrA);

// The class of the objects that files with this extension hold; "ebs_NoClass"
// if the file itself tells.
const char* ebs_classNameOfExtension(const std::string& extensionA);

// Stands for as long as something is read that lies inside something else. Data
// that contains itself would never end, so at 256 such levels it raises.
class ebs_LoadDepth {
 public:
  explicit ebs_LoadDepth(int32 outerA = current());
  ~ebs_LoadDepth();
  ebs_LoadDepth(const ebs_LoadDepth&) = delete;
  ebs_LoadDepth& operator=(const ebs_LoadDepth&) = delete;

  static int32 current();  // Of this thread.

 private:
  const int32 previousE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_BASIC_OBJECTFREF_H_
