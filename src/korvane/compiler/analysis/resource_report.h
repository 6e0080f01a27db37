#ifndef KORVANE_COMPILER_ANALYSIS_RESOURCE_REPORT_H_
#define KORVANE_COMPILER_ANALYSIS_RESOURCE_REPORT_H_

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "korvane/compiler/representation/instruction.h"

// What people read about the costs of a program.
namespace korvane::translation {

// Names and values in the order in which they were added. Names may repeat.
using PropertyList = std::vector<std::pair<std::string, std::string>>;

void AddProperty(PropertyList* list, const std::string& name, int64_t value);
// A line of names and a line of values.
std::string PropertiesToCsv(const PropertyList& list);
// "cycles:120, words:36"
std::string PropertiesToString(const PropertyList& list);

struct ListingEntry {
  int32_t level;   // How many blocks are around the instruction.
  int64_t number;  // Stands in front of it.
  const Instruction* instruction;
};
std::string ProfileListingToString(const std::vector<ListingEntry>& entries);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_ANALYSIS_RESOURCE_REPORT_H_
