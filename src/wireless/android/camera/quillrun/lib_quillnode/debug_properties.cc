/*
 * Copies single values between the host's memory and the fields of a node. Set and Get share
 * FindForExchange, which looks up the name, compares type code and count, and logs a warning if
 * either does not fit. Only then are bytes moved, so a refused call changes neither side.
 */
#include "wireless/android/camera/quillrun/lib_quillnode/debug_properties.h"

#include <algorithm>
#include <cstring>

#include "base/log.h"

namespace wireless_android_camera {
namespace quillrun {

// Const because it writes through the stored pointer and leaves the list of properties as it is.
// The field must outlive this object.
bool DebugProperties::Set(std::string_view name, int32_t type_code,
                          uint32_t count, const void* data) const {
  const Property* const property = FindForExchange(name, type_code, count);
  if (property == nullptr) return false;
  // The matching type code and the count of 1 are what make size_ right for `data`, which need not
  // be aligned.
  std::memcpy(property->field_, data, property->size_);
  return true;
}

bool DebugProperties::Get(std::string_view name, int32_t type_code,
                          uint32_t count, void* data) const {
  const Property* const property = FindForExchange(name, type_code, count);
  if (property == nullptr) return false;
  std::memcpy(data, property->field_, property->size_);
  return true;
}

const DebugProperties::Property* DebugProperties::Find(
    std::string_view name) const {
  // Compares whole names, with case. If a name is listed twice, the first entry wins.
  const auto found = std::find_if(
      properties_.begin(), properties_.end(),
      [name](const Property& property) { return property.name_ == name; });
  return found == properties_.end() ? nullptr : &*found;
}

const DebugProperties::Property* DebugProperties::FindForExchange(
    std::string_view name, int32_t type_code, uint32_t count) const {
  const Property* const property = Find(name);
  if (property == nullptr) {
    LOG(WARNING) << "Node does not have property " << name;
    return nullptr;
  }
  if (property->type_code_ == type_code && count == 1) return property;
  LOG(WARNING) << "data type or data size mismatch for " << name;
  return nullptr;
}

}  // namespace quillrun
}  // namespace wireless_android_camera
