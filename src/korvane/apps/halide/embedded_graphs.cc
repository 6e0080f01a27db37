/*
 * Registers the tables of all kinds with the host API during static initialization and finds
 * graphs by name afterwards. Both entry points share one list of replacements, which is empty
 * until it is set. A lookup that matches there ignores the tables.
 */
#include "korvane/apps/halide/embedded_graphs.h"

#include <cstddef>
#include <utility>

#include "korvane/host_sw/api/imx.h"

namespace korvane::halide {
namespace {

std::vector<EmbeddedGraph>& GetReplacements() {
  // Never freed, so it can still be used while other static objects are being destroyed.
  static auto& replacements = *new std::vector<EmbeddedGraph>;
  return replacements;
}

void Register(const EmbeddedGraph& graph) {
  RegisterEmbeddedPrecompiledGraph(graph.ir.data,
                                   static_cast<size_t>(graph.ir.size));
}

const bool are_registered = [] {
  for (int i = 0; i < kNumEmbeddedGraphs; ++i) {
    for (const EmbeddedGraph* graphs : kEmbeddedGraphs) Register(graphs[i]);
  }
  return true;
}();

}  // namespace

std::vector<ipu_runtime::PipelineIr> FindEmbeddedGraphs(
    const std::string& name) {
  std::vector<ipu_runtime::PipelineIr> found;
  for (const EmbeddedGraph& graph : GetReplacements()) {
    if (graph.name == name) found.push_back(graph.ir);
  }
  // A name without a replacement still gets its built-in graphs.
  if (!found.empty()) return found;
  for (const EmbeddedGraph* graphs : kEmbeddedGraphs) {
    for (int i = 0; i < kNumEmbeddedGraphs; ++i) {
      if (graphs[i].name == name) found.push_back(graphs[i].ir);
    }
  }
  return found;
}

void ReplaceEmbeddedGraphs(std::vector<EmbeddedGraph> graphs) {
  // The host API takes the last one of a name.
  for (const EmbeddedGraph& graph : graphs) Register(graph);
  GetReplacements() = std::move(graphs);
}

}  // namespace korvane::halide
