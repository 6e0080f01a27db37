#ifndef KORVANE_APPS_HALIDE_GRAPH_MESSAGES_H_
#define KORVANE_APPS_HALIDE_GRAPH_MESSAGES_H_

#include <cstdint>

#include "korvane/apps/halide/graph_catalog.h"
#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"

namespace korvane::halide {

// A graph as it is stored for one kind of image processor. Each program has a
// stencil processor of its own, which it names like this:
//
//   //<HostKernel> laplace 0:0:0 1:0:0 -> 2:0
//
// Constants lie at the beginning of the processor's scalar memory, in their
// order.
pipeline_ir::PipelineIr MakePipelineIr(const Graph& graph, int32_t device_hash);

}  // namespace korvane::halide

#endif  // KORVANE_APPS_HALIDE_GRAPH_MESSAGES_H_
