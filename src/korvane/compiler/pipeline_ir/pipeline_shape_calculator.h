#ifndef KORVANE_COMPILER_PIPELINE_IR_PIPELINE_SHAPE_CALCULATOR_H_
#define KORVANE_COMPILER_PIPELINE_IR_PIPELINE_SHAPE_CALCULATOR_H_

#include <cstdint>
#include <map>
#include <string>

#include "korvane/base/range.h"
#include "korvane/compiler/pipeline_ir/proto/pipeline_reshape_info.pb.h"
#include "korvane/compiler/pipeline_ir/proto/pipeline_shape.pb.h"
#include "util/task/status.h"

namespace pipeline_ir {

// The order of an ImageShape's dimensions.
enum ImageDimension : int32_t { COLUMNS = 0, ROWS = 1 };

using SeedRanges = std::map<int32_t, base::Range>;  // By stage.

// Finds which columns or rows every stage and buffer of a pipeline must cover,
// so that its seed stages, usually those that write the results, cover given
// ones:
//
//   PipelineShapeCalculator calculator(ir.reshape_info(), max_shape);
//   RETURN_IF_ERROR(calculator.Calculate({{out_stage, {0, 511}}}, COLUMNS));
//   calculator.UpdatePipelineShape(&shape);
//
// Ranges go against the data, from each reader to what it reads and on to its
// writer. On the way they grow to the alignments and end where the largest
// shape does, if that names the stage or buffer.
//
// The reshape information must be that of a valid pipeline; only its scales may
// have changed. It and the largest shape must outlive the calculator.
class PipelineShapeCalculator {
 public:
  PipelineShapeCalculator(const PipelineReshapeInfo& reshape_info,
                          const PipelineShape& max_shape);

  // Columns of seeds begin at multiples of their split alignment. After an
  // error the ranges mean nothing.
  util::Status Calculate(const SeedRanges& seed_ranges,
                         ImageDimension dimension);

  // The results for stages and buffers that have nodes; empty where no seed
  // needs them.
  base::Range GetStageRange(int32_t stage_id) const;
  base::Range GetBufferRange(int32_t buffer_id) const;

  // Writes the results into a shape, which keeps its other dimension, and all
  // of what has no nodes.
  void UpdatePipelineShape(PipelineShape* shape) const;

  std::string DebugString() const;

 private:
  using SeedStage = PipelineReshapeInfo::SeedStage;
  using DataEdge = PipelineReshapeInfo::DataEdge;

  util::Status ApplySeed(const SeedStage& seed, const base::Range& range);
  // Derives the range of an edge's source from that of its destination.
  util::Status ProcessEdge(const DataEdge& edge);
  util::Status AlignOutputEdge(const DataEdge& edge);
  util::Status ApplyPostAlignment(int32_t node);
  util::Status ApplyRepeatImage(int32_t buffer_id);

  // Where the node's largest shape ends; empty if it has none.
  base::Range GetMaxRange(int32_t node) const;
  const base::Range& GetNodeRange(int32_t node) const;
  // Widens the node's range to hold this one.
  util::Status UpdateNodeRange(int32_t node, int64_t start, int64_t end);

  const PipelineReshapeInfo& reshape_info_;
  ImageDimension dimension_ = COLUMNS;
  std::map<int32_t, const ImageShape*> max_shapes_;  // By node.
  std::map<int32_t, base::Range> node_ranges_;       // None is empty.
};

}  // namespace pipeline_ir

#endif  // KORVANE_COMPILER_PIPELINE_IR_PIPELINE_SHAPE_CALCULATOR_H_
