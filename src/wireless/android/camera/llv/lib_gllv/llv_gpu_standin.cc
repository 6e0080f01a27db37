#include "wireless/android/camera/llv/lib_gllv/llv_gpu_standin.h"

#include <dlfcn.h>

#include <utility>

#include "base/check.h"

namespace wireless_android_camera {
namespace llv {
namespace {

constexpr const char* kLibraries[] = {LLV_GPU_STANDIN_LIBRARIES};

}  // namespace

// The loader takes an open library for the one it is asked for if the names
// inside both agree, wherever the file lies.
LlvGpuStandin::LlvGpuStandin(Kind kind, LlvGpuDevice device)
    : library_(dlopen(kLibraries[kind], RTLD_NOW)) {
  CHECK(library_ != nullptr) << dlerror();
  calls_ = static_cast<std::vector<std::string>*>(
      dlsym(library_, "llv_gpu_standin_calls"));
  device_ =
      static_cast<LlvGpuDevice*>(dlsym(library_, "llv_gpu_standin_device"));
  CHECK(calls_ != nullptr && device_ != nullptr) << dlerror();
  *device_ = std::move(device);
}

LlvGpuStandin::~LlvGpuStandin() {
  *device_ = nullptr;  // Its code is not the library's.
  dlclose(library_);
}

std::vector<std::string> LlvGpuStandin::TakeCalls() {
  return std::exchange(*calls_, {});
}

}  // namespace llv
}  // namespace wireless_android_camera
