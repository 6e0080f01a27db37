// Prints a data file of the face library as text, whatever form it has:
//
//   face_object_dump FILE

#include <cstdio>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/StreamRef.h"
#include "albari/vision/halvek_legacy/VisualSensing/Libraries.h"

namespace {

// The stream finds out the form of the file, and the object read writes itself to esm_out.
void dump(const char* fileNameA) {
  ebs_ObjectRef ref;
  *esm_openInStream(fileNameA, esm_IO_DETECT) >> ref;
  // A reference that is still null after reading has no object to print.
  if (ref.ptr) {
    esm_out << *ref.object();
  } else {
    esm_out << "NULL";
  }
  esm_out.endl();
}

}  // namespace

// Exits with 0 after a dump, 1 after an ert_Error and 2 for a wrong number of arguments.
int main(int argc, char** argv) {
  if (argc != 2) {
    std::fprintf(stderr, "Usage: %s FILE\n", argv[0]);
    return 2;
  }
  try {
    // Within the try block, so that an ert_Error raised here is printed, too.
    vbs_initAllLibs();
    dump(argv[1]);
  } catch (const ert_Error& error) {
    std::fprintf(stderr, "%s\n", error.text());
    return 1;
  }
  return 0;
}
