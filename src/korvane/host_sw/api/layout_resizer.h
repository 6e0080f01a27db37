#ifndef KORVANE_HOST_SW_API_LAYOUT_RESIZER_H_
#define KORVANE_HOST_SW_API_LAYOUT_RESIZER_H_

#include "korvane/compiler/mapping/compiled_application.h"
#include "korvane/host_sw/api/compiled_graph.h"
#include "korvane/host_sw/api/pipeline_layout.h"
#include "util/task/status.h"
#include "util/task/statusor.h"

namespace imx_internal {

using LateScales = ImxCompiledGraph::LateScales;

// Those that a layout asks for, from the job's parameters.
util::StatusOr<LateScales> ReadLateScales(
    const korvane::mapping::CompiledApplication& job_application,
    const PipelineLayout& layout);

// Cuts the images that a compiled graph has now into stripes, by the graph's
// layout. If images or scales are impossible, the graph stays as it is.
//
// image_resizer.h does the same for graphs without a layout.
util::Status ResizeLayout(const LateScales& scales, ImxCompiledGraph* graph);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_LAYOUT_RESIZER_H_
