#ifndef KORVANE_COMPILER_PIPELINE_IR_PIPELINE_RESHAPE_INFO_UTIL_H_
#define KORVANE_COMPILER_PIPELINE_IR_PIPELINE_RESHAPE_INFO_UTIL_H_

#include <cstdint>

#include "korvane/compiler/pipeline_ir/proto/pipeline_reshape_info.pb.h"

// Questions to a stored pipeline's graph of nodes.
namespace pipeline_ir {

bool HasStage(int32_t stage_id, const PipelineReshapeInfo& info);

// The alignment of the stage's first node, which holds for all of them.
const NodeAlignment& GetStagePostAlignment(int32_t stage_id,
                                           const PipelineReshapeInfo& info);

// The first edge from a buffer to a stage that reads it, or from a stage to a
// buffer that it writes; null if there is none.
const PipelineReshapeInfo::DataEdge* FindInputEdge(
    int32_t buffer_id, int32_t stage_id, const PipelineReshapeInfo& info);
const PipelineReshapeInfo::DataEdge* FindOutputEdge(
    int32_t buffer_id, int32_t stage_id, const PipelineReshapeInfo& info);

// How the coordinates of both ends relate. The edge must be there.
const StreamingCoordinateTransformParameters& GetInputEdgeCoordinateParameters(
    int32_t buffer_id, int32_t stage_id, const PipelineReshapeInfo& info);
const StreamingCoordinateTransformParameters& GetOutputEdgeCoordinateParameters(
    int32_t buffer_id, int32_t stage_id, const PipelineReshapeInfo& info);

}  // namespace pipeline_ir

#endif  // KORVANE_COMPILER_PIPELINE_IR_PIPELINE_RESHAPE_INFO_UTIL_H_
