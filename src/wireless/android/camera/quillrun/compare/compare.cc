// Compares the low-light node and the stabiliser with what FFmpeg and OpenCV
// offer, on the same clips with the same number of threads. tools/compare runs
// it.

#include <cstdio>

#include "wireless/android/camera/quillrun/compare/denoisers.h"
#include "wireless/android/camera/quillrun/compare/stabilizers.h"

int main() {
  using namespace wireless_android_camera::quillrun;
  CompareStabilizers();
  std::printf("\n");
  CompareDenoisers();
}
