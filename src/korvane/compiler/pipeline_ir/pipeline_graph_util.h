#ifndef KORVANE_COMPILER_PIPELINE_IR_PIPELINE_GRAPH_UTIL_H_
#define KORVANE_COMPILER_PIPELINE_IR_PIPELINE_GRAPH_UTIL_H_

#include <cstdint>
#include <string_view>
#include <utility>
#include <vector>

#include "korvane/compiler/pipeline_ir/proto/pipeline_graph.pb.h"

// Questions to a stored pipeline's stages and buffers.
namespace pipeline_ir {

// The transfer of this name and its id; null if there is none. Programs have
// names of their own.
std::pair<int32_t, const Stage*> FindTransferStageByName(
    std::string_view name, const PipelineGraph& graph);

// How many readers of the buffer have a smaller id than this one, which must
// read it. The buffer's line buffer tells readers apart by that number.
int32_t GetReaderIndex(int32_t buffer_id, int32_t stage_id,
                       const PipelineGraph& graph);

// The ids of all buffers whose names begin so, ascending.
std::vector<int32_t> FindBuffersWithNamePrefix(std::string_view prefix,
                                               const PipelineGraph& graph);

// Whether the buffer holds pixels, not parameters.
bool IsImageBuffer(const Buffer& buffer);

}  // namespace pipeline_ir

#endif  // KORVANE_COMPILER_PIPELINE_IR_PIPELINE_GRAPH_UTIL_H_
