#ifndef KORVANE_HOST_SW_API_IMX_GRAPH_H_
#define KORVANE_HOST_SW_API_IMX_GRAPH_H_

#include <string>
#include <utility>
#include <vector>

#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"
#include "korvane/compiler/representation/owned_pipeline.h"
#include "korvane/host_sw/api/imx.h"

namespace imx_internal {

// The host's nodes with their names.
using NamedNodes = std::vector<std::pair<std::string, const ImxNode*>>;

}  // namespace imx_internal

// A pipeline between a host's images, which is compiled once. It has programs
// of machine words or, for the compiler of this library, as text.
class ImxGraph {
 public:
  // Named after the cluster, and unlike all others of the process.
  explicit ImxGraph(const char* cluster_name);

  const std::string name;
  imx_internal::NamedNodes nodes;

  // One of the two, until the graph is compiled.
  pipeline_ir::PipelineIr pipeline;
  korvane::OwnedPipeline programs;
};

#endif  // KORVANE_HOST_SW_API_IMX_GRAPH_H_
