#ifndef KORVANE_COMPILER_PIPELINE_IR_PIPELINE_SHAPE_SPLITTER_H_
#define KORVANE_COMPILER_PIPELINE_IR_PIPELINE_SHAPE_SPLITTER_H_

#include <cstdint>
#include <vector>

#include "korvane/compiler/pipeline_ir/proto/pipeline_reshape_info.pb.h"
#include "korvane/compiler/pipeline_ir/proto/pipeline_shape.pb.h"
#include "util/task/statusor.h"

namespace pipeline_ir {

// Of an image. Each takes memory, and has at least four columns: no camera's
// image is that wide.
inline constexpr int64_t kMaxStripes = 8192;

// Lets a compiled pipeline process images of another size: one stripe after the
// other, from left to right. Each has all rows, and no more columns than the
// pipeline was compiled for.
//
// The reshape information and the base shape are those of a valid pipeline. The
// target shape names at least the seed stages, with the images' regions; these
// and the edges' scales may come from outside.
util::StatusOr<std::vector<PipelineShape>> SplitPipelineShape(
    const PipelineReshapeInfo& reshape_info, const PipelineShape& base_shape,
    const PipelineShape& target_shape);

}  // namespace pipeline_ir

#endif  // KORVANE_COMPILER_PIPELINE_IR_PIPELINE_SHAPE_SPLITTER_H_
