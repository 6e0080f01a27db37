#include "wireless/android/camera/lib_face/toolkit_pellux_module.h"

#include <cstdint>
#include <limits>
#include <string>

#include "albari/vision/halvek_legacy/VisualSensing/Toolkit/Module.h"

namespace wireless_android_camera {
namespace lib_face {
namespace {

class ToolkitModule : public PelluxModule {
 public:
  ToolkitModule(const void* data, size_t size) {
    pellux_face::vtk_init();
    if (size > std::numeric_limits<uint32_t>::max()) {
      throw pellux_face::vtk_Error("A module of %zu bytes is too large", size);
    }
    module_.read(data, static_cast<uint32_t>(size));
  }

  bool CanExecute(const std::string& command) const override {
    return module_.canExecute(command.c_str());
  }
  void Execute(const std::string& command, const void* argument) override {
    module_.execute(command.c_str(), argument);
  }

 private:
  pellux_face::vtk_GeneralModule module_;
};

const bool is_registered = [] {
  RegisterPelluxModuleReader(&ReadToolkitModule);
  return true;
}();

}  // namespace

std::unique_ptr<PelluxModule> ReadToolkitModule(const void* data, size_t size) {
  return std::make_unique<ToolkitModule>(data, size);
}

}  // namespace lib_face
}  // namespace wireless_android_camera
