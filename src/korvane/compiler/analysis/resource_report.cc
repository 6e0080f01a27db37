#include "korvane/compiler/analysis/resource_report.h"

#include <iomanip>

#include "absl/strings/str_join.h"
#include "base/text_stream.h"

namespace korvane::translation {

void AddProperty(PropertyList* list, const std::string& name, int64_t value) {
  list->emplace_back(name, std::to_string(value));
}

std::string PropertiesToCsv(const PropertyList& list) {
  const auto line = [&list](std::string PropertyList::value_type::*column) {
    return absl::StrJoin(list, ",",
                         [column](std::string* out, const auto& property) {
                           *out += property.*column;
                         }) +
           "\n";
  };
  return line(&PropertyList::value_type::first) +
         line(&PropertyList::value_type::second);
}

std::string PropertiesToString(const PropertyList& list) {
  return absl::StrJoin(list, ", ", absl::PairFormatter(":"));
}

std::string ProfileListingToString(const std::vector<ListingEntry>& entries) {
  base::TextStream text;
  for (const ListingEntry& entry : entries) {
    text << std::setw(4) << entry.number << std::string(2 * entry.level, ' ')
         << entry.instruction->ToString() << '\n';
  }
  return text.str();
}

}  // namespace korvane::translation
