#ifndef KORVANE_HOST_SW_API_STATIC_GRAPH_H_
#define KORVANE_HOST_SW_API_STATIC_GRAPH_H_

#include <cstddef>

#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"
#include "korvane/host_sw/api/compiled_graph.h"
#include "korvane/host_sw/api/imx.h"
#include "korvane/host_sw/api/imx_graph.h"

namespace imx_internal {

// Failures are logged.

// Only whether it is one. What it says is examined when it is installed.
ImxError ParsePipeline(const void* data, size_t size,
                       pipeline_ir::PipelineIr* pipeline);

// Installs a pipeline in a graph that has none yet: its programs, which must be
// machine words, its data, and stripes for the size that it was compiled for.
ImxError InstallPipeline(pipeline_ir::PipelineIr pipeline, ImxDevice* device,
                         ImxCompiledGraph* graph);

// Lends the graph to a caller with these images.
ImxError BindNodes(const NamedNodes& nodes, ImxDevice* device,
                   ImxCompiledGraph* graph);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_STATIC_GRAPH_H_
