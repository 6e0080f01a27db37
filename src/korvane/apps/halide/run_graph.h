#ifndef KORVANE_APPS_HALIDE_RUN_GRAPH_H_
#define KORVANE_APPS_HALIDE_RUN_GRAPH_H_

#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "korvane/apps/halide/expected_pixels.h"
#include "korvane/apps/halide/graph_catalog.h"
#include "korvane/compiler/hardware_setup/known_ipus.h"

namespace korvane::halide {

using Pictures = std::map<std::string, Picture>;

// Compiles a graph's stage programs and runs them on a simulated image
// processor. Fills the outputs among the images; the others are what goes in,
// and how large images between programs are. Tells the test of failures.
void RunGraph(
    const Graph& graph, Chip chip, Pictures* pictures,
    const std::vector<std::pair<const char*, int16_t>>& constants = {});

}  // namespace korvane::halide

#endif  // KORVANE_APPS_HALIDE_RUN_GRAPH_H_
