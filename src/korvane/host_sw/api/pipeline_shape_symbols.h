#ifndef KORVANE_HOST_SW_API_PIPELINE_SHAPE_SYMBOLS_H_
#define KORVANE_HOST_SW_API_PIPELINE_SHAPE_SYMBOLS_H_

#include <cstdint>
#include <map>
#include <string>
#include <unordered_map>

#include "korvane/compiler/pipeline_ir/proto/pipeline_ir.pb.h"
#include "util/task/statusor.h"

namespace korvane {

// By the names that programs know them by.
using ShapeSymbols = std::map<std::string, int64_t>;

// What the program of a stage asks about its part of an image: where its loops
// begin and end, and where the images that it reads do. End symbols name the
// place behind the end.
//
// The pipeline must be valid, and the stage have a program. Line buffers that
// slide need their offsets. Later stripes leave out what they share with the
// first.
util::StatusOr<ShapeSymbols> PipelineShapeSymbols(
    int32_t stage_id, const pipeline_ir::PipelineIr& ir,
    const pipeline_ir::PipelineShape& shape,
    const std::unordered_map<int32_t, int32_t>& fb_offsets,
    bool is_later_stripe);

}  // namespace korvane

#endif  // KORVANE_HOST_SW_API_PIPELINE_SHAPE_SYMBOLS_H_
