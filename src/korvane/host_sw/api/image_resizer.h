#ifndef KORVANE_HOST_SW_API_IMAGE_RESIZER_H_
#define KORVANE_HOST_SW_API_IMAGE_RESIZER_H_

#include "korvane/compiler/mapping/compiled_application.h"
#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"
#include "korvane/host_sw/api/compiled_graph.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/status.h"
#include "util/task/statusor.h"

// Lets a graph that was compiled for images of one size run with others. Sizes
// and scales come from hosts, so they may be impossible; then the graph stays
// as it is.
namespace imx_internal {

// Cuts the images into stripes.
util::Status MakeStripes(const pipeline_ir::PipelineShape& image_shape,
                         const common::hardware::IpuDescription& ipu,
                         ImxCompiledGraph* graph);

// The regions that follow from the images of the graph's nodes.
util::StatusOr<pipeline_ir::PipelineShape> ComputeImageShape(
    const ImxCompiledGraph& graph);

// Makes new stripes if the nodes have other sizes than before, or if a job's
// parameters ask for other scales. Says whether it did.
util::StatusOr<bool> UpdateStripes(
    const korvane::mapping::CompiledApplication& job_application,
    const common::hardware::IpuDescription& ipu, ImxCompiledGraph* graph);

// Gives each node of the caller the DMA channels that move its image.
util::Status ConnectTransferNodes(ImxCompiledGraph* graph);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_IMAGE_RESIZER_H_
