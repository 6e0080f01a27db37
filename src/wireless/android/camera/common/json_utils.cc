/*
 * Parses JSON text into objects and moves single members from JsonCpp values into C++ fields.
 * Reading goes through the Convert overloads, which test a value before asking JsonCpp for it and
 * write the result once the whole conversion has worked. Comparing reads the member into a
 * temporary on the same path, then hands it to the Same overloads, which log the first difference
 * and stop.
 */
#include "wireless/android/camera/common/json_utils.h"

#include <json/reader.h>

#include <cmath>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <memory>
#include <utility>
#include <vector>

namespace wireless_android_camera {
namespace common {
namespace {

// JsonCpp throws on what isConvertibleTo() denies.
bool Convert(const Json::Value& value, int32_t* result) {
  if (!value.isConvertibleTo(Json::intValue)) return false;
  *result = value.asInt();
  return true;
}

bool Convert(const Json::Value& value, bool* result) {
  if (!value.isConvertibleTo(Json::booleanValue)) return false;
  *result = value.asBool();
  return true;
}

bool Convert(const Json::Value& value, float* result) {
  if (!value.isConvertibleTo(Json::realValue)) return false;
  const double number = value.asDouble();
  // A number such as 1e300 is a valid double and gets this far, but casting it to a float that
  // cannot hold it would be undefined.
  if (std::abs(number) > std::numeric_limits<float>::max()) return false;
  *result = static_cast<float>(number);
  return true;
}

template <typename T>
bool Convert(const Json::Value& value, std::vector<T>* result) {
  if (!value.isArray()) return false;
  // Filled on the side: [1, "2"] fails at its second entry, and the caller's vector must not be
  // left half written.
  std::vector<T> converted(value.size());
  for (Json::ArrayIndex i = 0; i < value.size(); ++i) {
    if (!Convert(value[i], &converted[i])) return false;
  }
  *result = std::move(converted);
  return true;
}

template <typename T>
bool Same(const std::string& name, const T& found, const T& expected) {
  if (found == expected) return true;
  LOG(ERROR) << name << ": " << found << " does not match " << expected;
  return false;
}

template <typename T>
bool Same(const std::string& name, const std::vector<T>& found,
          const std::vector<T>& expected) {
  if (found.size() != expected.size()) {
    LOG(ERROR) << "Vectors for " << name << " are of different sizes.";
    return false;
  }
  for (size_t i = 0; i < found.size(); ++i) {
    const std::string entry = name + "[" + std::to_string(i) + "]";
    if (!Same(entry, found[i], expected[i])) return false;
  }
  return true;
}

}  // namespace

Json::Value ParseJsonObject(const std::string& text, std::string* error) {
  const std::unique_ptr<Json::CharReader> reader(
      Json::CharReaderBuilder().newCharReader());
  Json::Value value;
  try {
    // The default reader takes any value at the top level, so "[1]" parses and only isObject()
    // turns it away.
    if (reader->parse(text.data(), text.data() + text.size(), &value, error) &&
        value.isObject()) {
      return value;
    }
  } catch (const Json::Exception& exception) {  // Too deeply nested.
    if (error != nullptr) *error = exception.what();
  }
  return {};
}

template <typename T>
bool ReadJsonMember(const Json::Value& object, const std::string& key,
                    T* field) {
  // The type comes first because JsonCpp's isMember() throws on an array or a number.
  return object.isObject() && object.isMember(key) &&
         Convert(object[key], field);
}

template <typename T>
bool LoadOrCompareJsonMember(const Json::Value& object, bool load,
                             const std::string& key, T* field) {
  if (load) return ReadJsonMember(object, key, field);
  const std::string name = "[" + key + "]";
  T found;
  // The member is converted before it is compared, so 2.9 matches an int32_t field that holds 2.
  if (!ReadJsonMember(object, key, &found)) {
    LOG(ERROR) << "Cannot load " << name << " to compare";
    return false;
  }
  return Same(name, found, *field);
}

#define INSTANTIATE(T)                                                      \
  template bool ReadJsonMember(const Json::Value&, const std::string&, T*); \
  template bool LoadOrCompareJsonMember(const Json::Value&, bool,           \
                                        const std::string&, T*);
// A further field type needs a Convert overload and a line here, or its callers do not link.
INSTANTIATE(int32_t)
INSTANTIATE(float)
INSTANTIATE(bool)
INSTANTIATE(std::vector<int32_t>)
INSTANTIATE(std::vector<float>)
#undef INSTANTIATE

}  // namespace common
}  // namespace wireless_android_camera
