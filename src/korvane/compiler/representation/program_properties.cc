#include "korvane/compiler/representation/program_properties.h"

#include <utility>

#include "absl/strings/str_join.h"
#include "absl/strings/str_replace.h"
#include "base/check.h"
#include "base/text_stream.h"

namespace korvane {

bool ProgramProperties::HasIntegerProperty(std::string_view name) const {
  return integers_.find(name) != integers_.end();
}

int32_t ProgramProperties::GetIntegerProperty(std::string_view name) const {
  CHECK(HasIntegerProperty(name)) << name;
  return integers_.find(name)->second;
}

void ProgramProperties::SetIntegerProperty(std::string_view name,
                                           int32_t value) {
  integers_.insert_or_assign(std::string(name), value);
}

void ProgramProperties::RemoveIntegerProperty(std::string_view name) {
  const auto found = integers_.find(name);
  if (found != integers_.end()) integers_.erase(found);
}

bool ProgramProperties::HasStringProperty(std::string_view name) const {
  return strings_.find(name) != strings_.end();
}

const std::vector<std::string>& ProgramProperties::GetStringProperty(
    std::string_view name) const {
  CHECK(HasStringProperty(name)) << name;
  return strings_.find(name)->second;
}

void ProgramProperties::SetStringProperty(std::string_view name,
                                          std::vector<std::string> values) {
  strings_.insert_or_assign(std::string(name), std::move(values));
}

void ProgramProperties::Merge(const ProgramProperties& other) {
  for (const auto& [name, value] : other.integers_) {
    integers_.emplace(name, value);
    CHECK(GetIntegerProperty(name) == other.GetIntegerProperty(name)) << name;
  }
  for (const auto& [name, values] : other.strings_) {
    std::vector<std::string>& mine = strings_[name];
    mine.insert(mine.end(), values.begin(), values.end());
  }
}

std::string ProgramProperties::ToString() const {
  base::TextStream text;
  for (const auto& [name, value] : integers_) {
    text << ".property " << name << "=" << value << "\n";
  }
  for (const auto& [name, values] : strings_) {
    const auto escape = [](std::string* out, const std::string& value) {
      out->append(absl::StrReplaceAll(value, {{"\"", "\\\""}}));
    };
    text << ".property " << name << "=\""
         << absl::StrJoin(values, "\",\"", escape) << "\"\n";
  }
  return text.str();
}

}  // namespace korvane
