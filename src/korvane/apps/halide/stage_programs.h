#ifndef KORVANE_APPS_HALIDE_STAGE_PROGRAMS_H_
#define KORVANE_APPS_HALIDE_STAGE_PROGRAMS_H_

#include <string>
#include <vector>

#include "korvane/apps/halide/graph_catalog.h"

namespace korvane::halide {

// The texts of a graph's stage programs, in the order of graph.programs, for
// the image processor's compiler.
std::vector<std::string> MakeStagePrograms(const Graph& graph);

}  // namespace korvane::halide

#endif  // KORVANE_APPS_HALIDE_STAGE_PROGRAMS_H_
