#ifndef KORVANE_APPS_HALIDE_COMPILED_MESSAGE_H_
#define KORVANE_APPS_HALIDE_COMPILED_MESSAGE_H_

#include <cstdint>

#include "korvane/apps/halide/graph_catalog.h"
#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"
#include "korvane/compiler/representation/owned_pipeline.h"
#include "util/task/statusor.h"

namespace korvane::halide {

// A graph for one kind of image processor: the message from which hosts run it,
// and the pipeline that it describes.
struct CompiledMessage {
  pipeline_ir::PipelineIr ir;
  OwnedPipeline pipeline;
};
util::StatusOr<CompiledMessage> CompileMessage(const Graph& graph,
                                               int32_t device_hash);

}  // namespace korvane::halide

#endif  // KORVANE_APPS_HALIDE_COMPILED_MESSAGE_H_
