#ifndef IPU_RUNTIME_DYNAMIC_GRAPH_H_
#define IPU_RUNTIME_DYNAMIC_GRAPH_H_

#include <string>

#include "ipu_runtime/pipeline_graph.h"
#include "korvane/host_sw/api/imx.h"

namespace ipu_runtime {

// Compiles a pipeline on the device. Developers can have the result stored, or
// take it from there; see precompiled_graph_path.h. Null after a failure.
ImxCompiledGraph* CreateDynamicGraph(void* user_context, const PipelineIr& ir,
                                     const ImxCompileGraphInfo& info,
                                     PipelineGraph* graph);

// Names the folder of a stored graph after all that it was compiled for:
// "vhash_blur_cluster0_cid_0_ebp_7_dma_1120_dev_ff". How much of that counts is
// up to HL_IPU_VERIFY_PRECOMPILED_GRAPH.
std::string GetUniqueGraphId(const PipelineRun& run, ImxDevice* device);

}  // namespace ipu_runtime

#endif  // IPU_RUNTIME_DYNAMIC_GRAPH_H_
