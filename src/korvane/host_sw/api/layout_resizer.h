#ifndef KORVANE_HOST_SW_API_LAYOUT_RESIZER_H_
#define KORVANE_HOST_SW_API_LAYOUT_RESIZER_H_

#include "korvane/compiler/mapping/compiled_application.h"
#include "korvane/host_sw/api/compiled_graph.h"
#include "util/task/status.h"

namespace imx_internal {

// Cuts the images that a compiled graph has now into stripes, by the graph's
// layout. Scales come from the job's parameters. If images or scales are
// impossible, the graph stays as it is.
//
// image_resizer.h does the same for graphs without a layout.
util::Status ResizeLayout(
    const korvane::mapping::CompiledApplication& job_application,
    ImxCompiledGraph* graph);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_LAYOUT_RESIZER_H_
