#ifndef WIRELESS_ANDROID_CAMERA_COMMON_JSON_UTILS_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_JSON_UTILS_H_

#include <json/value.h>

#include <string>

#include "base/log.h"

namespace wireless_android_camera {
namespace common {

// Null unless the text is a JSON object. `error`, if given, then says what is
// wrong with the syntax.
Json::Value ParseJsonObject(const std::string& text,
                            std::string* error = nullptr);

// Reads one member of `object` into `field`, which is an int32_t, a float, a
// bool or a std::vector of the first two. As in JsonCpp, null counts as 0, a
// bool as 0 or 1, and integers lose their fraction. False, and `field` stays as
// it was, if there is no such member or it cannot be converted.
template <typename T>
[[nodiscard]] bool ReadJsonMember(const Json::Value& object,
                                  const std::string& key, T* field);

// Does the same if `load` is set. Otherwise it leaves `field` alone and tells
// whether the member says the same; the log names the difference.
template <typename T>
[[nodiscard]] bool LoadOrCompareJsonMember(const Json::Value& object, bool load,
                                           const std::string& key, T* field);

// Loads, or compares, the members of a tuning section one by one. Each that
// fails is logged and costs only its own value:
//
//   JsonSection section(tuning["denoise"], /*load=*/true);
//   section.Member("noise_var", &noise_var);
//   return section.complete();
class JsonSection {
 public:
  // Refers to `object`.
  JsonSection(const Json::Value& object, bool load)
      : object_(object), load_(load) {}

  template <typename T>
  bool Member(const std::string& key, T* field) {
    if (LoadOrCompareJsonMember(object_, load_, key, field)) return true;
    LOG(ERROR) << "Cannot parse " << key << ", using default value.";
    complete_ = false;
    return false;
  }

  // Whether no member failed.
  bool complete() const { return complete_; }

 private:
  const Json::Value& object_;
  const bool load_;
  bool complete_ = true;
};

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_JSON_UTILS_H_
