#include "wireless/android/camera/lib_face/module_collector.h"

#include "base/check.h"

namespace wireless_android_camera {
namespace lib_face {

bool ModuleCollector::Add(const std::string& name, const void* data,
                          size_t size) {
  return modules_.insert({name, {data, size}}).second;
}

bool ModuleCollector::Get(const std::string& name, const void** data_ptr,
                          size_t* size) const {
  CHECK(data_ptr != nullptr);
  const auto module = modules_.find(name);
  if (module == modules_.end()) return false;
  *data_ptr = module->second.data;
  *size = module->second.size;
  return true;
}

}  // namespace lib_face
}  // namespace wireless_android_camera
