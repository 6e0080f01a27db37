#ifndef KORVANE_HOST_SW_API_BUFFER_PADDINGS_H_
#define KORVANE_HOST_SW_API_BUFFER_PADDINGS_H_

#include "korvane/compiler/representation/pipeline.h"
#include "korvane/host_sw/api/imx_graph.h"
#include "util/task/status.h"

namespace imx_internal {

// Tells the images of a pipeline what lies around them, as the host's nodes
// say. Those that come from the host need a node; others are not padded without
// one.
util::Status SetBufferPaddings(const NamedNodes& nodes,
                               korvane::Pipeline* pipeline);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_BUFFER_PADDINGS_H_
