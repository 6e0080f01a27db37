// Compares the low-light node, the stabiliser and the face library with what
// FFmpeg and OpenCV offer, on the same images with the same number of threads.
// tools/compare runs it.

#include <cstdio>
#include <string>

#include "wireless/android/camera/quillrun/compare/denoisers.h"
#include "wireless/android/camera/quillrun/compare/faces.h"
#include "wireless/android/camera/quillrun/compare/stabilizers.h"

int main(int argc, char** argv) {
  using namespace wireless_android_camera::quillrun;
  if (argc < 3) {
    std::fprintf(stderr,
                 "usage: quillrun_compare OPENCV_EXAMPLES OPENCV_MODELS "
                 "[faces]\n");
    return 1;
  }
  const std::string examples = argv[1], models = argv[2];
  if (argc == 3) {
    CompareDenoisers(examples + "/vtest.avi");
    std::printf("\n");
    CompareStabilizers();
    std::printf("\n");
  }
  CompareFaces(examples + "/messi5.jpg", models);
}
