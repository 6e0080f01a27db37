#ifndef KORVANE_COMPILER_PIPELINE_IR_STREAM_OPERATORS_H_
#define KORVANE_COMPILER_PIPELINE_IR_STREAM_OPERATORS_H_

#include <ostream>

#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"

// Prints stored pipelines for people: compact, in the same order every time,
// and in logs too.
//
//   VLOG(2) << "Populating graph with " << ir;
//
// What a listing needs must be there, and known by name: ValidatePipelineIr
// says whether that is so.
namespace pipeline_ir {

// Single values, within a line.
std::ostream& operator<<(std::ostream& stream, NumericType type);
std::ostream& operator<<(std::ostream& stream, const ArrayLayout& layout);
std::ostream& operator<<(std::ostream& stream, const Range& range);
std::ostream& operator<<(std::ostream& stream, const CoordinatePair& pair);
std::ostream& operator<<(std::ostream& stream, const Rectangle& rectangle);
std::ostream& operator<<(
    std::ostream& stream,
    const StreamingCoordinateTransformParameters& coordinate);
std::ostream& operator<<(std::ostream& stream, const Alignment& alignment);
std::ostream& operator<<(std::ostream& stream, const NodeAlignment& alignment);
std::ostream& operator<<(std::ostream& stream, Buffer::Kind kind);
std::ostream& operator<<(std::ostream& stream, const PaddingParameter& padding);
std::ostream& operator<<(std::ostream& stream,
                         const IpuNodeIdentifier& ipu_node);
std::ostream& operator<<(std::ostream& stream,
                         const LineBufferLocation& location);
std::ostream& operator<<(std::ostream& stream,
                         const ProcessorMemoryLocation& location);
std::ostream& operator<<(std::ostream& stream,
                         const IpuMemoryLocation& location);
std::ostream& operator<<(std::ostream& stream,
                         const StageMapping& stage_mapping);
std::ostream& operator<<(std::ostream& stream, const BufferLocation& location);
std::ostream& operator<<(std::ostream& stream,
                         const LineBufferSizeParameter& size_parameter);
std::ostream& operator<<(std::ostream& stream,
                         const PipelineReshapeInfo::DataEdge& edge);
std::ostream& operator<<(
    std::ostream& stream,
    const PipelineReshapeInfo::ParameterPatchInfo& patch_info);
std::ostream& operator<<(std::ostream& stream, const Stage& stage);
std::ostream& operator<<(std::ostream& stream, const Buffer& buffer);

// Listings of several lines, with an empty one at the end.
std::ostream& operator<<(std::ostream& stream, const PipelineGraph& graph);
std::ostream& operator<<(std::ostream& stream, const PipelineShape& shape);
std::ostream& operator<<(std::ostream& stream, const PipelineReshapeInfo& info);
std::ostream& operator<<(std::ostream& stream,
                         const PipelineConfigurations& configurations);
std::ostream& operator<<(std::ostream& stream, const PipelineMapping& mapping);
std::ostream& operator<<(std::ostream& stream,
                         const PipelineSymbolTables& symbol_tables);
std::ostream& operator<<(std::ostream& stream, const PipelineIr& ir);

}  // namespace pipeline_ir

#endif  // KORVANE_COMPILER_PIPELINE_IR_STREAM_OPERATORS_H_
