#ifndef KORVANE_COMPILER_ANALYSIS_RESOURCE_ANALYSIS_H_
#define KORVANE_COMPILER_ANALYSIS_RESOURCE_ANALYSIS_H_

#include <vector>

#include "korvane/compiler/analysis/resource_report.h"
#include "korvane/compiler/representation/program.h"

namespace korvane::translation {

struct ProgramResources {
  // The program's name, its cycles in loops, and how much memory its code and
  // its buffers need.
  PropertyList properties;
  // Each word with how often it runs. The words belong to the program.
  std::vector<ListingEntry> profile;
};

// What a program of instruction words costs. Loops run as often as the bounds
// of their counters say. What surrounds them counts nothing, nor does a loop
// without bounds that lies in no other.
ProgramResources AnalyzeResources(const Program& program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_ANALYSIS_RESOURCE_ANALYSIS_H_
