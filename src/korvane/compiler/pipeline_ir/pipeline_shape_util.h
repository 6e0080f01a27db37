#ifndef KORVANE_COMPILER_PIPELINE_IR_PIPELINE_SHAPE_UTIL_H_
#define KORVANE_COMPILER_PIPELINE_IR_PIPELINE_SHAPE_UTIL_H_

#include <cstdint>
#include <string>
#include <vector>

#include "korvane/base/range.h"
#include "korvane/compiler/pipeline_ir/proto/pipeline_shape.pb.h"
#include "util/task/statusor.h"

namespace pipeline_ir {

// The region of a stage or a buffer. An error if it has none with that many
// dimensions.
util::StatusOr<const ImageShape*> GetStageShape(const PipelineShape& shape,
                                                int32_t stage_id,
                                                int dimensions = 1);
util::StatusOr<const ImageShape*> GetBufferShape(const PipelineShape& shape,
                                                 int32_t buffer_id,
                                                 int dimensions = 1);

// Cuts a range, which begins at a multiple of the alignment, at such multiples:
//
//   SplitRangeEvenly({0, 99}, 3, 8)    // 0:39, 40:79, 80:99
//   SplitRangeEvenly({0, 47}, 4, 16)   // 0:15, 16:31, 32:47, 32:47
//
// Pieces that would begin behind the range repeat its last block.
std::vector<base::Range> SplitRangeEvenly(const base::Range& range,
                                          int32_t num_splits,
                                          int32_t split_alignment);

// " 0:39 40:79", for logs.
std::string RangesToString(const std::vector<base::Range>& ranges);

// Whether both have the same stages and buffers, each with the same region.
bool PipelineShapesEqual(const PipelineShape& a, const PipelineShape& b);

}  // namespace pipeline_ir

#endif  // KORVANE_COMPILER_PIPELINE_IR_PIPELINE_SHAPE_UTIL_H_
