/*
 * Looks up, cuts, prints and compares the regions of stages and buffers. The lookups and
 * comparisons for stages and for buffers share helpers that work on one map from id to region.
 * SplitRangeEvenly is plain arithmetic on one range and treats bad arguments as a caller's
 * mistake, which aborts, whereas a missing region is reported as a status.
 */
#include "korvane/compiler/pipeline_ir/pipeline_shape_util.h"

#include <algorithm>

#include "base/check.h"
#include "base/text_stream.h"
#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/pipeline_ir/pipeline_ir_util.h"
#include "util/task/status_builder.h"

namespace pipeline_ir {
namespace {

using ImageShapes = google::protobuf::Map<int32_t, ImageShape>;

// The result points into the map, so it is valid only while the map lives and the entry stays in
// place. A region with more dimensions than asked for is accepted.
util::StatusOr<const ImageShape*> GetShape(const ImageShapes& shapes,
                                           int32_t id, int dimensions,
                                           const char* kind) {
  const ImageShape* const shape = FindOrNull(shapes, id);
  if (shape == nullptr || shape->dimension_size() < dimensions) {
    return util::MakeInvalidArgumentStatus()
           << "No region for " << kind << " " << id;
  }
  return shape;
}

bool ImageShapesEqual(const ImageShape& a, const ImageShape& b) {
  // This form of std::equal takes both ends of both lists, so a region with fewer dimensions is
  // unequal instead of being read past its end.
  return std::equal(a.dimension().begin(), a.dimension().end(),
                    b.dimension().begin(), b.dimension().end(),
                    [](const Range& a, const Range& b) {
                      return a.start() == b.start() && a.end() == b.end();
                    });
}

bool AllImageShapesEqual(const ImageShapes& a, const ImageShapes& b) {
  // Needed because the loop looks up the ids of one map only. Ids are unique within a map, so with
  // equal sizes an id that is extra in b means that one of a is missing there.
  if (a.size() != b.size()) return false;
  return std::all_of(a.begin(), a.end(), [&b](const auto& entry) {
    const auto other = b.find(entry.first);
    return other != b.end() && ImageShapesEqual(entry.second, other->second);
  });
}

}  // namespace

util::StatusOr<const ImageShape*> GetStageShape(const PipelineShape& shape,
                                                int32_t stage_id,
                                                int dimensions) {
  return GetShape(shape.stage_shapes(), stage_id, dimensions, "stage");
}

util::StatusOr<const ImageShape*> GetBufferShape(const PipelineShape& shape,
                                                 int32_t buffer_id,
                                                 int dimensions) {
  return GetShape(shape.buffer_shapes(), buffer_id, dimensions, "buffer");
}

std::vector<base::Range> SplitRangeEvenly(const base::Range& range,
                                          int32_t num_splits,
                                          int32_t split_alignment) {
  VLOG(2) << "Split range evenly: " << range << ", num_splits " << num_splits
          << ", alignment " << split_alignment;
  CHECK_GE(num_splits, 1);
  CHECK_EQ(range.start % split_alignment, 0) << "in " << range;
  // Rounding the step up keeps the cuts on multiples of the alignment: 100 columns in 3 pieces
  // give 34, which becomes 40 for an alignment of 8.
  const int64_t step = base::RoundUpToCongruent(
      base::CeilOfRatio(range.GetLength(), num_splits), split_alignment, 0);
  // A range shorter than a block has its start as the last block: 16:19 with an alignment of 16
  // would otherwise give 4. The sum is done in 64 bits, as the end may lie near the limits of
  // int32_t.
  const int64_t last_block =
      std::max<int64_t>(range.start, int64_t{range.end} - split_alignment + 1);
  std::vector<base::Range> pieces(num_splits);
  int64_t next = range.start;
  for (base::Range& piece : pieces) {
    // Cutting 0:47 into 4 pieces with a step of 16 brings next to 0, 16, 32 and 48; the last is
    // pulled back to 32. The piece's end is clipped to the range, so no piece is empty.
    const int64_t start = std::min(last_block, next);
    piece.start = static_cast<int32_t>(start);
    piece.end =
        static_cast<int32_t>(std::min<int64_t>(range.end, start + step - 1));
    next += step;
  }
  VLOG(2) << "  split ranges:" << RangesToString(pieces);
  return pieces;
}

std::string RangesToString(const std::vector<base::Range>& ranges) {
  base::TextStream text;
  // The blank goes before each range, so the text can follow a label directly.
  for (const base::Range& range : ranges) text << " " << range;
  return text.str();
}

bool PipelineShapesEqual(const PipelineShape& a, const PipelineShape& b) {
  return AllImageShapesEqual(a.stage_shapes(), b.stage_shapes()) &&
         AllImageShapesEqual(a.buffer_shapes(), b.buffer_shapes());
}

}  // namespace pipeline_ir
