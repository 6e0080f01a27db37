#ifndef KORVANE_COMPILER_DRIVER_PIPELINE_IR_WRITER_H_
#define KORVANE_COMPILER_DRIVER_PIPELINE_IR_WRITER_H_

#include "korvane/compiler/driver/graph_compiler.h"
#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"
#include "korvane/compiler/representation/pipeline.h"

namespace korvane::translation {

// A compiled graph as a message from which hosts run it, for images of any
// size. Name and device are the caller's to add.
//
// The graph must have been compiled for stripes, without gather transfers or
// slices, and with transfers between memory and line buffers only.
pipeline_ir::PipelineIr WritePipelineIr(const CompiledGraph& graph,
                                        const Pipeline& pipeline);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_DRIVER_PIPELINE_IR_WRITER_H_
