// Compares the low-light node and the stabiliser with what FFmpeg and OpenCV
// offer, on the same clips with the same number of threads. tools/compare runs
// it.

#include <cstdio>

#include "wireless/android/camera/quillrun/compare/denoisers.h"
#include "wireless/android/camera/quillrun/compare/stabilizers.h"

int main(int argc, char** argv) {
  using namespace wireless_android_camera::quillrun;
  if (argc != 2) {
    std::fprintf(stderr, "usage: quillrun_compare FILMED_CLIP\n");
    return 1;
  }
  CompareDenoisers(argv[1]);
  std::printf("\n");
  CompareStabilizers();
}
