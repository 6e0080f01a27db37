// Prints a data file of the face library as text, whatever form it has:
//
//   face_object_dump FILE

#include <cstdio>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Error.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FStream.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/StreamRef.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Library.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Library.h"

namespace {

// Every library whose objects a file may hold.
void initLibraries() {
  vfs_initLib();  // With all statistics.
  vfv_initLib();  // With all that describes faces.
  vin_initLib();  // With all that finds faces.
  vqc_initLib();  // With all packed pictures and the templates they become.
}

void dump(const char* fileNameA) {
  ebs_ObjectRef ref;
  *esm_openInStream(fileNameA, esm_IO_DETECT) >> ref;
  if (ref.object() != nullptr) {
    esm_out << *ref.object();
  } else {
    esm_out << "NULL";
  }
  esm_out.endl();
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 2) {
    std::fprintf(stderr, "Usage: %s FILE\n", argv[0]);
    return 2;
  }
  try {
    initLibraries();
    dump(argv[1]);
  } catch (const ert_Error& error) {
    std::fprintf(stderr, "%s\n", error.text());
    return 1;
  }
  return 0;
}
