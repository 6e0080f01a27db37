/*
 * Loads objects from their files when they are wanted, and reads and writes references to them.
 * setFile() only notes the name, the folder and the nesting level. ptr() then calls loadOnce(),
 * which takes the class from the extension or else lets load() find it in the stream. The object
 * is put in place atomically, so threads may call ptr() at the same time, while setFile(),
 * setObject() and unload() need the pointer to themselves.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectFRef.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Path.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kMaxLoadDepth = 256;
constexpr int32 kMaxQuotedLength = 64;
constexpr int32 kMaxQuotedLineLength = 255;

constexpr const char* kColourImageExtensions[] = {
    "bmp", "dcx", "dib",  "eps", "gif",  "ico", "iff", "jpeg",
    "jpg", "pbm", "pcx",  "pct", "pict", "png", "pnm", "ppm",
    "tga", "tif", "tiff", "wmf", "xbm",  "xpm"};

// Each thread counts for itself. Across threads and later loads, a pointer carries its level along
// in depthE.
int32& loadDepth() {
  thread_local int32 depth = 0;
  return depth;
}

[[noreturn]] void raiseUnknownFormat(esm_InStream& inA) {
  constexpr char kFunction[] =
      "esm_InStream& ebs_ObjectFRPtr::load( esm_InStream& inA ) const";
  const char* const file = inA.fileName();
  if (!inA.isText()) {
    if (file == nullptr) {
      throw ert_Error("%s: could not detect stream format", kFunction);
    }
    throw ert_Error("%s: could not detect format of binary file '%s'",
                    kFunction, file);
  }
  const std::string line = inA.readSymbol(kMaxQuotedLineLength, "\n");
  if (file == nullptr) {
    throw ert_Error(
        "%s: Could not detect format of ascii stream\nCurrent line read:\n%s",
        kFunction, line.c_str());
  }
  throw ert_Error(
      "%s: Could not detect format of ascii file '%s'\nCurrent line read:\n%s",
      kFunction, file, line.c_str());
}

void readFileName(esm_InStream& inA, ebs_ObjectFRPtr& frPtrA) {
  ebs_String name;
  inA >> name;
  if (name.length() == 0) return;
  // What binary files name does not lie beside them.
  frPtrA.setFile(name, inA.isText() ? inA.directory() : nullptr);
}

// What follows the header of a reference.
void readContent(esm_InStream& inA, ebs_ObjectFRPtr& frPtrA) {
  // Takes what ebs_ObjectFRef::write() puts out: in text a quote tells a file name from an object,
  // in binary data two flags do. frPtrA must come in empty, since NULL leaves it as it is.
  bool hasFile;
  if (inA.isText()) {
    inA.expect("to");
    if (inA.accept("NULL")) return;
    hasFile = inA.lookAhead("\"");
  } else {
    bool hasContent;
    inA >> hasContent;
    if (!hasContent) return;
    inA >> hasFile;
  }
  if (hasFile) {
    readFileName(inA, frPtrA);
  } else {
    frPtrA.load(inA);
  }
}

}  // namespace

ebs_LoadDepth::ebs_LoadDepth(int32 outerA) : previousE(loadDepth()) {
  // outerA = 255 still passes and sets the level to 256; whatever is read inside that raises. The
  // test stands before the assignment because no destructor runs to restore the level when a
  // constructor throws.
  if (outerA >= kMaxLoadDepth) {
    throw ert_Error(
        "ebs_LoadDepth::ebs_LoadDepth( int32 outerA ): data is nested more "
        "than %i times. Does it contain itself?",
        kMaxLoadDepth);
  }
  loadDepth() = outerA + 1;
}

ebs_LoadDepth::~ebs_LoadDepth() { loadDepth() = previousE; }

int32 ebs_LoadDepth::current() { return loadDepth(); }

const char* ebs_classNameOfExtension(const std::string& extensionA) {
  const std::string lowerCase = esm_lowerCaseExtension("." + extensionA);
  if (lowerCase == "lst") return "ebs_ObjectFList";
  if (lowerCase == "pgm") return "eim_ByteImage";
  for (const char* extension : kColourImageExtensions) {
    if (lowerCase == extension) return "eim_RGBByteImage";
  }
  return "ebs_NoClass";
}

const ebs_ObjectPtr& ebs_ObjectFRPtr::ptr() const {
  // Pairs with the exchange in loadOnce(): a thread that sees the pointer sees the finished
  // object, too. An empty file leaves null, so the next call reads it again.
  const bool isLoaded = __atomic_load_n(&ptrE.objectPtr, __ATOMIC_ACQUIRE);
  if (!isLoaded && !fileNameE.empty()) loadOnce();
  return ptrE;
}

void ebs_ObjectFRPtr::setFile(const std::string& fileNameA,
                              const char* directoryA) {
  fileNameE = esm_toSlashes(fileNameA);
  directoryE =
      esm_isBeside(fileNameE, directoryA) ? esm_normalizePath(directoryA) : "";
  // The level at which the name was read. loadOnce() goes on from it, so a file that names itself
  // gets deeper with each load, even if each is asked for from level 0.
  depthE = ebs_LoadDepth::current();
  ptrE.release();
}

void ebs_ObjectFRPtr::setObject(const ebs_ObjectPtr& ptrA) {
  ptrE = ptrA;
  fileNameE.clear();
}

bool ebs_ObjectFRPtr::isAccessible(int32 modeA) const {
  return ptrE || (!fileNameE.empty() && esm_isAccessible(path(), modeA));
}

std::string ebs_ObjectFRPtr::path() const {
  return esm_findDataFile(fileNameE,
                          directoryE.empty() ? nullptr : directoryE.c_str());
}

void ebs_ObjectFRPtr::loadOnce() const {
  const ebs_LoadDepth depth(depthE);
  const std::string path = this->path();
  const ebs_ClassId& classId =
      ebs_classId(ebs_classNameOfExtension(esm_extension(path)));
  // Reading goes into a local pointer, so ptrE stays null if something raises, and no other thread
  // meets a half-read object.
  ebs_ObjectFRPtr loaded;
  if (classId.number != 0) {
    loaded.ptrE.create(classId);
    loaded.ptrE->readFile(path);
  } else {
    const esm_InStreamPtr in = esm_openInStream(path, esm_IO_DETECT);
    if (!in->eof()) loaded.load(*in);
  }
  ebs_Object* none = nullptr;
  // Replaces nothing but null. If another thread was first, its object stays, and this one goes
  // with loaded.
  const bool isFirst = __atomic_compare_exchange_n(
      &ptrE.objectPtr, &none, loaded.ptrE.objectPtr, /*weak=*/false,
      __ATOMIC_ACQ_REL, __ATOMIC_ACQUIRE);
  if (isFirst) loaded.ptrE.objectPtr = nullptr;  // It belongs to ptrE now.
}

void ebs_ObjectFRPtr::load(esm_InStream& inA) {
  const ebs_LoadDepth depth;
  ebs_ClassId classId;
  classId.peek(inA);
  if (classId.number == 0) raiseUnknownFormat(inA);
  if (classId.number == ebs_ObjectFRef::staticClassId().number) {
    ebs_ObjectFRef fRef;
    inA >> fRef;
    // ptr() loads the file that is named there at once, so the object is kept without its file
    // name.
    setObject(fRef.frPtr.ptr());
    return;
  }
  ebs_ObjectPtr loaded;
  loaded.create(classId);
  loaded->read(inA);
  setObject(loaded);
}

void ebs_ObjectFRPtr::unload() {
  if (!fileNameE.empty()) ptrE.release();
}

void ebs_ObjectFRPtr::collectivate() {
  // ptr() must load the object before setObject() clears the name it is loaded from.
  setObject(ptr());
  if (ptrE) ptrE->collectivate();
}

ebs_ObjectFRPtr ebs_ObjectFRPtr::clone() const {
  ebs_ObjectFRPtr clone;
  clone.fileNameE = fileNameE;
  clone.directoryE = directoryE;
  clone.depthE = depthE;
  // Another thread may be loading meanwhile, so this takes what is there at the moment and loads
  // nothing itself.
  const ebs_Object* const loaded =
      __atomic_load_n(&ptrE.objectPtr, __ATOMIC_ACQUIRE);
  if (loaded != nullptr) clone.ptrE = loaded->clone();
  return clone;
}

esm_OutStream& ebs_ObjectFRef::write(esm_OutStream& outA) const {
  const ebs_String fileName = frPtr.fileName();
  const bool hasFile = fileName.length() > 0;
  if (outA.isText()) {
    outA << staticClassId().name << " to ";
    if (frPtr.isEmpty()) return outA << "NULL ";
  } else {
    outA << staticClassId() << !frPtr.isEmpty();
    if (frPtr.isEmpty()) return outA;
    outA << hasFile;
  }
  // object() loads nothing here: a pointer that is not empty and has no file name has its object.
  return hasFile ? outA << fileName : object()->write(outA);
}

esm_InStream& ebs_ObjectFRef::read(esm_InStream& inA) {
  ebs_ObjectFRPtr read;
  if (inA.isText() && inA.lookAhead("\"")) {
    readFileName(inA, read);
    frPtr = read;
    return inA;
  }
  ebs_ClassId classId;
  classId.peek(inA);
  if (classId.number == 0) {
    throw ert_Error(
        "ebs_ObjectFRef& ebs_ObjectFRef::read( esm_InStream& inA ): unknown "
        "file format\n...reading:\n%s",
        inA.peekSymbol(kMaxQuotedLength, "\r\n").c_str());
  }
  if (classId.number == staticClassId().number) {
    // The header was only peeked at, so it must be taken out before the content. load() would not
    // do for this class, since it reads such a reference through this very method.
    classId.read(inA);
    readContent(inA, read);
  } else if (classId.number == ebs_ObjectRef::staticClassId().number) {
    ebs_ObjectRef ref;
    inA >> ref;
    read.setObject(ref.ptr);
  } else {
    read.load(inA);
  }
  frPtr = read;
  return inA;
}

esm_InStream& ebs_readDataOrFile(esm_InStream& inA, ebs_ObjectFRPtr& frPtrA) {
  bool hasData;
  if (inA.isText()) {
    // With neither word in front it is data, as false || !false is true. "file =" gives false ||
    // !true, and the rest of the line is the name.
    hasData = inA.accept("data:") || !inA.accept("file =");
    inA.skipSpaces();
  } else {
    inA >> hasData;
  }
  if (hasData) {
    frPtrA.load(inA);
  } else {
    ebs_String name;
    name.readLine(inA);
    frPtrA.setFile(name, nullptr);
  }
  return inA;
}

FACE_NAMESPACE_END
