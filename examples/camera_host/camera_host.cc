// A camera host in its smallest form: it loads the library at run time and
// prints which of the eleven functions it found.
//
//   camera_host path/to/libzenv_quillrun.so

#include <dlfcn.h>

#include <cstdio>

namespace {

constexpr const char* kFunctions[] = {
    "QuillNodeInitStatic",
    "QuillNodeCreate",
    "QuillNodeDestroy",
    "QuillNodeHALSetupFrameDimension",
    "QuillNodeHALCallProcessFrame",
    "SendDataToQuillNode",
    "ReceiveDataFromQuillNode",
    "QuillNodeSetProperty",
    "QuillNodeGetProperty",
    "QuillNodeBindFrame",
    "QuillNodeGetFrame",
};

}  // namespace

int main(int argc, char** argv) {
  if (argc != 2) {
    std::fprintf(stderr, "usage: %s path/to/libzenv_quillrun.so\n", argv[0]);
    return 2;
  }
  void* const library = dlopen(argv[1], RTLD_NOW | RTLD_LOCAL);
  if (library == nullptr) {
    std::fprintf(stderr, "%s\n", dlerror());
    return 1;
  }
  std::printf("%s is loaded. It exports:\n", argv[1]);
  for (const char* name : kFunctions) {
    const bool found = dlvsym(library, name, "VERS_1.0") != nullptr;
    std::printf("  %-32s %s\n", name, found ? "yes" : "not yet");
  }
  return 0;
}
