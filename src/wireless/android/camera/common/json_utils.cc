#include "wireless/android/camera/common/json_utils.h"

#include <json/reader.h>

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <memory>
#include <utility>
#include <vector>

#include "absl/strings/ascii.h"
#include "absl/strings/match.h"
#include "absl/strings/numbers.h"
#include "absl/strings/string_view.h"
#include "absl/strings/strip.h"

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
  if (std::abs(number) > std::numeric_limits<float>::max()) return false;
  *result = static_cast<float>(number);
  return true;
}

template <typename T>
bool Convert(const Json::Value& value, std::vector<T>* result) {
  if (!value.isArray()) return false;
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

// JsonCpp expects fractions as the host's language writes them, perhaps with a
// comma. So it only gets to see whole numbers, each as long as that in the
// text, and the fractions are read here.

std::string WithoutFractions(std::string json) {
  bool in_number = false;
  for (size_t i = 0; i < json.size(); ++i) {
    char& c = json[i];
    if (c == '"') {
      while (++i < json.size() && json[i] != '"') i += json[i] == '\\';
    } else if (json.compare(i, 2, "//") == 0) {
      i = std::min(json.find_first_of("\r\n", i), json.size());
    } else if (json.compare(i, 2, "/*") == 0) {
      i = std::min(json.find("*/", i + 2), json.size()) + 1;
    } else if (in_number && absl::StrContains(".eE+-", c)) {
      c = '0';
    } else {
      in_number = absl::ascii_isdigit(c) || c == '-';
    }
  }
  return json;
}

bool ReadFractions(absl::string_view json, Json::Value* value) {
  if (value->isArray() || value->isObject()) {
    return std::all_of(
        value->begin(), value->end(),
        [json](Json::Value& member) { return ReadFractions(json, &member); });
  }
  const absl::string_view text =
      json.substr(value->getOffsetStart(),
                  value->getOffsetLimit() - value->getOffsetStart());
  if (!value->isNumeric() || text.find_first_of(".eE+-", 1) == text.npos) {
    return true;
  }
  double number;
  if (!absl::SimpleAtod(text, &number)) return false;
  *value = number;
  return true;
}

}  // namespace

Json::Value ParseJsonObject(const std::string& text, std::string* error) {
  const absl::string_view json = absl::StripPrefix(text, "\xEF\xBB\xBF");
  const std::string whole = WithoutFractions(std::string(json));
  const std::unique_ptr<Json::CharReader> reader(
      Json::CharReaderBuilder().newCharReader());
  Json::Value value;
  try {
    if (reader->parse(whole.data(), whole.data() + whole.size(), &value,
                      error) &&
        value.isObject()) {
      if (ReadFractions(json, &value)) return value;
      if (error != nullptr) *error = "There is a number that cannot be read.";
    }
  } catch (const Json::Exception& exception) {  // Too deeply nested.
    if (error != nullptr) *error = exception.what();
  }
  return {};
}

template <typename T>
bool ReadJsonMember(const Json::Value& object, const std::string& key,
                    T* field) {
  return object.isObject() && object.isMember(key) &&
         Convert(object[key], field);
}

template <typename T>
bool LoadOrCompareJsonMember(const Json::Value& object, bool load,
                             const std::string& key, T* field) {
  if (load) return ReadJsonMember(object, key, field);
  const std::string name = "[" + key + "]";
  T found;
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
INSTANTIATE(int32_t)
INSTANTIATE(float)
INSTANTIATE(bool)
INSTANTIATE(std::vector<int32_t>)
INSTANTIATE(std::vector<float>)
#undef INSTANTIATE

}  // namespace common
}  // namespace wireless_android_camera
