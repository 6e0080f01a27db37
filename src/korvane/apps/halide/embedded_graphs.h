#ifndef KORVANE_APPS_HALIDE_EMBEDDED_GRAPHS_H_
#define KORVANE_APPS_HALIDE_EMBEDDED_GRAPHS_H_

#include <string>
#include <vector>

#include "ipu_runtime/pipeline_run.h"

namespace korvane::halide {

// The library carries its pipelines compiled for each kind of image processor.
// When it is loaded, the host API learns of all of them.
struct EmbeddedGraph {
  const char* name;  // "ipu_PyramidLaplaceLayer_cluster0"
  ipu_runtime::PipelineIr ir;
};

// 20 graphs for 6 kinds each. write_embedded_graphs.cc makes them.
inline constexpr int kNumEmbeddedGraphs = 120;
extern const EmbeddedGraph kEmbeddedGraphs[kNumEmbeddedGraphs];

// All kinds of one graph.
std::vector<ipu_runtime::PipelineIr> FindEmbeddedGraphs(
    const std::string& name);

}  // namespace korvane::halide

#endif  // KORVANE_APPS_HALIDE_EMBEDDED_GRAPHS_H_
