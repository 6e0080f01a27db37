#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_DEBUG_PROPERTIES_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_DEBUG_PROPERTIES_H_

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <string_view>
#include <vector>

#include "wireless/android/camera/common/android_types_utility.h"

namespace wireless_android_camera {
namespace quillrun {

// The settings of a node that the host passes on from the phone's developers.
// Each is named once, with the field that keeps it:
//
//   const DebugProperties properties_ = {
//       {"persist.camera.eis.debug", &debug_},
//       {"persist.camera.eis.vcmdelay", &lens_delay_}};
//
// The field has the type that the host must send: unlike other properties,
// these are never converted.
class DebugProperties {
 public:
  class Property {
   public:
    template <typename T>
    Property(std::string_view name, T* field)
        : name_(name),
          field_(field),
          type_code_(common::TypeCodeOf<T>()),
          size_(sizeof(T)) {
      static_assert(common::TypeCodeOf<T>() != common::kReferenceCode);
    }

   private:
    friend class DebugProperties;

    std::string_view name_;
    void* field_;
    int32_t type_code_;
    size_t size_;
  };

  DebugProperties(std::initializer_list<Property> properties)
      : properties_(properties) {}

  bool Has(std::string_view name) const { return Find(name) != nullptr; }

  // False, with a warning in the log, unless `data` is one value of the
  // property's type.
  bool Set(std::string_view name, int32_t type_code, uint32_t count,
           const void* data) const;
  bool Get(std::string_view name, int32_t type_code, uint32_t count,
           void* data) const;

 private:
  const Property* Find(std::string_view name) const;
  const Property* FindForExchange(std::string_view name, int32_t type_code,
                                  uint32_t count) const;

  const std::vector<Property> properties_;
};

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_LIB_QUILLNODE_DEBUG_PROPERTIES_H_
