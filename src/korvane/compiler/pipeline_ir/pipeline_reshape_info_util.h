#ifndef KORVANE_COMPILER_PIPELINE_IR_PIPELINE_RESHAPE_INFO_UTIL_H_
#define KORVANE_COMPILER_PIPELINE_IR_PIPELINE_RESHAPE_INFO_UTIL_H_

#include <cstdint>

#include "korvane/compiler/pipeline_ir/proto/pipeline_reshape_info.pb.h"

// Questions to a stored pipeline's graph of nodes. Stages and buffers that it
// does not know, or that no edge joins, end the process; ask HasStage first
// where stages may be missing.
namespace pipeline_ir {

bool HasStage(int32_t stage_id, const PipelineReshapeInfo& info);

// The alignment of the stage's first node, which holds for all of them.
const NodeAlignment& GetStagePostAlignment(int32_t stage_id,
                                           const PipelineReshapeInfo& info);

// How a stage's coordinates relate to those of a buffer that it reads, or
// writes.
const StreamingCoordinateTransformParameters& GetInputEdgeCoordinateParameters(
    int32_t buffer_id, int32_t stage_id, const PipelineReshapeInfo& info);
const StreamingCoordinateTransformParameters& GetOutputEdgeCoordinateParameters(
    int32_t buffer_id, int32_t stage_id, const PipelineReshapeInfo& info);

}  // namespace pipeline_ir

#endif  // KORVANE_COMPILER_PIPELINE_IR_PIPELINE_RESHAPE_INFO_UTIL_H_
