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

// Each kind has the same graphs in the same order. write_embedded_graphs.cc
// makes them.
inline constexpr int kNumEmbeddedGraphs = 20;
extern const EmbeddedGraph kTavikGraphs[kNumEmbeddedGraphs];
extern const EmbeddedGraph kMirloxGraphs[kNumEmbeddedGraphs];
extern const EmbeddedGraph kBorvellGraphs[kNumEmbeddedGraphs];
extern const EmbeddedGraph kTravineGraphs[kNumEmbeddedGraphs];
extern const EmbeddedGraph kOstrelGraphs[kNumEmbeddedGraphs];
extern const EmbeddedGraph kFendrakeGraphs[kNumEmbeddedGraphs];
inline constexpr const EmbeddedGraph* kEmbeddedGraphs[] = {
    kTavikGraphs,   kMirloxGraphs, kBorvellGraphs,
    kTravineGraphs, kOstrelGraphs, kFendrakeGraphs};

// All kinds of one graph.
std::vector<ipu_runtime::PipelineIr> FindEmbeddedGraphs(
    const std::string& name);

// Puts others in the place of all graphs, for tests that have no time for the
// real ones. Before the first pipeline runs; their data must stay.
void ReplaceEmbeddedGraphs(std::vector<EmbeddedGraph> graphs);

}  // namespace korvane::halide

#endif  // KORVANE_APPS_HALIDE_EMBEDDED_GRAPHS_H_
