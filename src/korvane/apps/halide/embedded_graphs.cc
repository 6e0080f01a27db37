#include "korvane/apps/halide/embedded_graphs.h"

#include <cstddef>

#include "korvane/host_sw/api/imx.h"

namespace korvane::halide {
namespace {

const bool are_registered = [] {
  for (const EmbeddedGraph& graph : kEmbeddedGraphs) {
    RegisterEmbeddedPrecompiledGraph(graph.ir.data,
                                     static_cast<size_t>(graph.ir.size));
  }
  return true;
}();

}  // namespace

std::vector<ipu_runtime::PipelineIr> FindEmbeddedGraphs(
    const std::string& name) {
  std::vector<ipu_runtime::PipelineIr> found;
  for (const EmbeddedGraph& graph : kEmbeddedGraphs) {
    if (graph.name == name) found.push_back(graph.ir);
  }
  return found;
}

}  // namespace korvane::halide
