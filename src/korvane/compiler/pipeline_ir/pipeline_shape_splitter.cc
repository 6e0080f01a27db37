/*
 * Fits a compiled pipeline to a target image by computing one set of regions for each stripe of
 * columns. Rows are worked out once, from the seed stages' rows in the target shape, and laid over
 * a copy of the base shape. The seeds' columns are then checked, widened to whole blocks, counted
 * against the base widths and cut. One calculator serves both passes, rows first and then the
 * columns stripe by stripe. Missing, empty or too wide seed images come back as an error status.
 */
#include "korvane/compiler/pipeline_ir/pipeline_shape_splitter.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <map>

#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/base/range.h"
#include "korvane/compiler/pipeline_ir/pipeline_ir_util.h"
#include "korvane/compiler/pipeline_ir/pipeline_shape_calculator.h"
#include "korvane/compiler/pipeline_ir/pipeline_shape_util.h"
#include "korvane/compiler/pipeline_ir/stream_operators.h"
#include "util/task/status_builder.h"

namespace pipeline_ir {
namespace {

// Copies the seeds' ranges in one dimension out of the protobuf shape. Both ends are inclusive:
// 0:0 is one column, while 0:-1 is empty and gives an error. Later steps can thus count on a
// length of at least 1.
util::StatusOr<SeedRanges> FindSeedRanges(
    const PipelineReshapeInfo& reshape_info, const PipelineShape& shape,
    ImageDimension dimension) {
  VLOG(2) << "Find seed range: dimension " << dimension << ", shape " << shape;
  SeedRanges ranges;
  for (const auto& seed : reshape_info.seed_stage()) {
    const ImageShape* const image =
        FindOrNull(shape.stage_shapes(), seed.stage_id());
    if (image == nullptr || image->dimension_size() <= dimension) {
      return util::MakeInvalidArgumentStatus()
             << "No image size for stage " << seed.stage_id();
    }
    const Range& range = image->dimension(dimension);
    if (range.start() > range.end()) {
      return util::MakeInvalidArgumentStatus()
             << "Empty image for stage " << seed.stage_id();
    }
    ranges[seed.stage_id()] = {range.start(), range.end()};
  }
  return ranges;
}

// Grows each seed's columns to whole blocks, as wide as its split alignment.
// Seeds of one group get the same blocks, so that they are cut alike.
util::StatusOr<SeedRanges> WidenToBlocks(
    const PipelineReshapeInfo& reshape_info, const SeedRanges& columns) {
  // Holds block numbers, not columns, since the seeds of a group may differ in alignment. The
  // initial values are reversed extremes, so the first seed replaces both.
  struct Blocks {
    int64_t first = std::numeric_limits<int64_t>::max();
    int64_t last = std::numeric_limits<int64_t>::min();
  };
  std::map<int32_t, Blocks> group_blocks;
  for (const auto& seed : reshape_info.seed_stage()) {
    const base::Range& range = columns.at(seed.stage_id());
    Blocks& blocks = group_blocks[seed.group_id()];
    // With columns 0:99 in blocks of 16 and 0:199 in blocks of 32, both seeds end in block 6.
    blocks.first = std::min(
        blocks.first, base::FloorOfRatio(range.start, seed.split_alignment()));
    blocks.last = std::max(
        blocks.last, base::FloorOfRatio(range.end, seed.split_alignment()));
  }

  SeedRanges widened;
  for (const auto& seed : reshape_info.seed_stage()) {
    const Blocks& blocks = group_blocks[seed.group_id()];
    const int64_t start = blocks.first * seed.split_alignment();
    // Block 6 ends at column 111 for an alignment of 16, and at 223 for 32. The products are 64
    // bits wide, so that the check below sees values that would not survive the casts to int32_t.
    const int64_t end = (blocks.last + 1) * seed.split_alignment() - 1;
    if (start < std::numeric_limits<int32_t>::min() ||
        end > std::numeric_limits<int32_t>::max()) {
      return util::MakeInvalidArgumentStatus()
             << "Image too wide for stage " << seed.stage_id();
    }
    widened.emplace(seed.stage_id(), base::Range{static_cast<int32_t>(start),
                                                 static_cast<int32_t>(end)});
  }
  return widened;
}

// So many that no seed stage gets more columns than it was compiled for.
int64_t CalculateNumSplits(const PipelineShape& base_shape,
                           const SeedRanges& columns) {
  // Starts at 1, so an image narrower than the base still gets a stripe. The seed that needs the
  // most decides: 112 columns over a base of 64 need 2.
  int64_t num_splits = 1;
  for (const auto& [stage_id, range] : columns) {
    const Range& base =
        FindOrDie(base_shape.stage_shapes(), stage_id).dimension(COLUMNS);
    const base::Range base_range = {base.start(), base.end()};
    num_splits =
        std::max(num_splits,
                 base::CeilOfRatio(range.GetLength(), base_range.GetLength()));
  }
  return num_splits;
}

// The columns that the seed stages cover in each stripe.
util::StatusOr<std::vector<SeedRanges>> SplitSeedRanges(
    const PipelineReshapeInfo& reshape_info, const PipelineShape& base_shape,
    const PipelineShape& target_shape) {
  ASSIGN_OR_RETURN(const SeedRanges target,
                   FindSeedRanges(reshape_info, target_shape, COLUMNS));
  ASSIGN_OR_RETURN(const SeedRanges columns,
                   WidenToBlocks(reshape_info, target));
  const int64_t num_splits = CalculateNumSplits(base_shape, columns);
  // Must come before the vector is allocated and before the count is narrowed to the int32_t that
  // SplitRangeEvenly takes.
  if (num_splits > kMaxStripes) {
    return util::MakeInvalidArgumentStatus()
           << "Image too wide: it would take " << num_splits << " stripes";
  }
  VLOG(2) << "Seed ranges:";
  std::vector<SeedRanges> stripes(num_splits);
  for (const auto& seed : reshape_info.seed_stage()) {
    // Gives exactly num_splits pieces, repeated ones included, so that every stripe gets an entry
    // for every seed.
    const std::vector<base::Range> pieces = SplitRangeEvenly(
        columns.at(seed.stage_id()), num_splits, seed.split_alignment());
    VLOG(2) << "  stage " << seed.stage_id() << ": target range "
            << target.at(seed.stage_id()) << ", splits"
            << RangesToString(pieces);
    for (size_t i = 0; i < pieces.size(); ++i) {
      stripes[i].emplace(seed.stage_id(), pieces[i]);
    }
  }
  return stripes;
}

}  // namespace

util::StatusOr<std::vector<PipelineShape>> SplitPipelineShape(
    const PipelineReshapeInfo& reshape_info, const PipelineShape& base_shape,
    const PipelineShape& target_shape) {
  VLOG(2) << "Base shape: " << base_shape;
  VLOG(2) << "Target shape: " << target_shape;
  // Without seeds the range checks below would have nothing to refuse, and the number of stripes
  // would stay 1.
  if (reshape_info.seed_stage().empty()) {
    return util::InvalidArgumentError("The pipeline has no seed stage");
  }
  PipelineShapeCalculator calculator(reshape_info, target_shape);
  ASSIGN_OR_RETURN(const SeedRanges rows,
                   FindSeedRanges(reshape_info, target_shape, ROWS));
  RETURN_IF_ERROR(calculator.Calculate(rows, ROWS));
  // Starts from the base shape, so regions that the calculator leaves alone, such as those of
  // parameters, keep their compiled extent.
  PipelineShape all_rows = base_shape;
  calculator.UpdatePipelineShape(&all_rows);

  ASSIGN_OR_RETURN(const std::vector<SeedRanges> stripes,
                   SplitSeedRanges(reshape_info, base_shape, target_shape));
  std::vector<PipelineShape> shapes;
  shapes.reserve(stripes.size());
  for (const SeedRanges& columns : stripes) {
    // The rows are already in all_rows, so a stripe needs its columns alone.
    RETURN_IF_ERROR(calculator.Calculate(columns, COLUMNS));
    calculator.UpdatePipelineShape(&shapes.emplace_back(all_rows));
    VLOG(2) << "Split shape " << shapes.size() - 1 << " : " << shapes.back();
  }
  return shapes;
}

}  // namespace pipeline_ir
