#ifndef WIRELESS_ANDROID_CAMERA_LIB_FACE_MODULE_COLLECTOR_H_
#define WIRELESS_ANDROID_CAMERA_LIB_FACE_MODULE_COLLECTOR_H_

#include <cstddef>
#include <map>
#include <string>

namespace wireless_android_camera {
namespace lib_face {

// Names for the face library's modules in memory. Whoever adds one keeps its
// bytes for as long as the collector is asked.
class ModuleCollector {
 public:
  // False, keeping the first, if the name is taken.
  bool Add(const std::string& name, const void* data, size_t size);

  // False, changing nothing, if there is no such module.
  bool Get(const std::string& name, const void** data_ptr, size_t* size) const;

 private:
  struct Module {
    const void* data;
    size_t size;
  };
  std::map<std::string, Module> modules_;
};

}  // namespace lib_face
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_LIB_FACE_MODULE_COLLECTOR_H_
