#ifndef KORVANE_APPS_HALIDE_SEARCH_PROGRAMS_H_
#define KORVANE_APPS_HALIDE_SEARCH_PROGRAMS_H_

#include <string>
#include <vector>

#include "korvane/apps/halide/graph_catalog.h"

namespace korvane::halide {

// The texts of a search graph's stage programs, in the order of graph.programs.
std::vector<std::string> MakeSearchPrograms(const Graph& graph);

}  // namespace korvane::halide

#endif  // KORVANE_APPS_HALIDE_SEARCH_PROGRAMS_H_
