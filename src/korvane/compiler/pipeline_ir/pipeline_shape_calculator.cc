/*
 * Carries ranges of one dimension backwards through a graph of nodes and keeps them in
 * node_ranges_, where a range can only grow during a run. Calculate starts from the seeds, walks
 * the edges from destination to source, then widens buffers, stages and repeated images in further
 * passes. Each change goes through UpdateNodeRange, which refuses inverted or far too large ranges
 * before they are narrowed to 32 bits. One run covers one dimension and discards the ranges of the
 * run before, so UpdatePipelineShape has to be called after each Calculate and before the next.
 */
#include "korvane/compiler/pipeline_ir/pipeline_shape_calculator.h"

#include <algorithm>
#include <iomanip>
#include <iterator>
#include <vector>

#include "base/check.h"
#include "base/text_stream.h"
#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/pipeline_ir/pipeline_ir_util.h"
#include "korvane/compiler/pipeline_ir/pipeline_shape_util.h"
#include "korvane/compiler/pipeline_ir/stream_operators.h"
#include "util/task/status_builder.h"

namespace pipeline_ir {
namespace {

// The image processor moves blocks of 4 x 4 pixels.
constexpr int32_t kBlockSize = 4;

// Far outside of every image, and small enough to add to.
constexpr int64_t kMaxCoordinate = int64_t{1} << 30;

// A range on its way to a node. Products of coordinates need more bits.
struct WideRange {
  int64_t start;
  int64_t end;
};

using DimensionParameters =
    StreamingCoordinateTransformParameters::DimensionParameters;

// What a stage reads of its buffer.
WideRange ReadRange(const base::Range& stage, const DimensionParameters& edge) {
  // Both ends round down, also below zero: scale 1 and divisor 2 take {-9, 20} to {-5, 10}. The
  // 64-bit scale makes the products 64 bits wide.
  const int64_t scale = edge.scale();
  return {base::FloorOfRatio(stage.start * scale + edge.offset().start(),
                             edge.divisor()),
          base::FloorOfRatio(stage.end * scale + edge.offset().end(),
                             edge.divisor())};
}

// What a stage must compute to fill its buffer.
WideRange WriterRange(const base::Range& buffer,
                      const DimensionParameters& edge) {
  // The start rounds down and the end up, so that the buffer is filled. All values up to end *
  // divisor + divisor - 1 divide to the same last coordinate, so the stage must reach that far.
  // With scale 2, divisor 1 and offsets {0, 1}, {8, 23} needs {4, 11}.
  const int64_t divisor = edge.divisor();
  return {base::FloorOfRatio(buffer.start * divisor - edge.offset().start(),
                             edge.scale()),
          base::CeilOfRatio(
              buffer.end * divisor + divisor - 1 - edge.offset().end(),
              edge.scale())};
}

// Fractional resampling reads whole blocks, and one more for the fraction.
bool IsFractional(const DimensionParameters& edge) {
  return edge.scale() != 1 && edge.divisor() != 1;
}

// The start moves down to a block boundary, and the end moves by the same amount plus 20, so the
// width grows by exactly 20: {5, 40} becomes {4, 59}.
void AllowForFraction(WideRange* range) {
  const int64_t moved =
      base::remainder_round_minus_inf(range->start, kBlockSize);
  range->start -= moved;
  range->end += 5 * kBlockSize - moved;
}

// Begins at an aligned coordinate, and ends just before another.
void Align(const Alignment& alignment, WideRange* range) {
  // With stride 4 and offset 2, {4, 11} starts at 2; the 10 coordinates from there round up to 12,
  // so it ends at 13.
  range->start = base::RoundDownToCongruent(range->start, alignment.stride(),
                                            alignment.offset());
  range->end = range->start +
               base::RoundUpToCongruent(range->end + 1 - range->start,
                                        alignment.stride(), 0) -
               1;
}

// The part within the limits. A range that lies outside becomes the nearest
// block inside: every node processes something.
void Clip(const base::Range& limits, WideRange* range) {
  // With limits {0, 99}, {198, 221} becomes {96, 99} and {-42, -19} becomes {0, 3}. Limits
  // narrower than a block cut that block short.
  const int64_t first = limits.start;
  const int64_t last = limits.end;
  if (range->end < first) {
    *range = {first, std::min(first + kBlockSize - 1, last)};
  } else if (range->start > last) {
    *range = {std::max(first, last - kBlockSize + 1), last};
  } else {
    *range = {std::max(first, range->start), std::min(last, range->end)};
  }
}

base::Range Intersect(const base::Range& a, const base::Range& b) {
  return {std::max(a.start, b.start), std::min(a.end, b.end)};
}

template <typename Map>
base::Range FindOrEmpty(const Map& ranges, int32_t node) {
  const auto found = ranges.find(node);
  return found == ranges.end() ? base::Range() : found->second;
}

}  // namespace

PipelineShapeCalculator::PipelineShapeCalculator(
    const PipelineReshapeInfo& reshape_info, const PipelineShape& max_shape)
    : reshape_info_(reshape_info) {
  // Both loops fill one map, because stages and buffers share the node ids. Each copy of a stage
  // gets the limits of the whole stage. Only pointers into max_shape are kept.
  for (const auto& [stage_id, shape] : max_shape.stage_shapes()) {
    const IntegerList* const nodes =
        FindOrNull(reshape_info.stage_node_map(), stage_id);
    if (nodes == nullptr) continue;
    for (const int32_t node : nodes->entry()) {
      max_shapes_.emplace(node, &shape);
    }
  }
  for (const auto& [buffer_id, shape] : max_shape.buffer_shapes()) {
    const int32_t* const node =
        FindOrNull(reshape_info.buffer_node_map(), buffer_id);
    if (node != nullptr) max_shapes_.emplace(*node, &shape);
  }
}

util::Status PipelineShapeCalculator::Calculate(const SeedRanges& seed_ranges,
                                                ImageDimension dimension) {
  dimension_ = dimension;
  node_ranges_.clear();
  // Every seed stage needs a range here; ranges for other stages are ignored.
  for (const SeedStage& seed : reshape_info_.seed_stage()) {
    const auto range = seed_ranges.find(seed.stage_id());
    CHECK(range != seed_ranges.end()) << "for stage " << seed.stage_id();
    RETURN_IF_ERROR(ApplySeed(seed, range->second));
  }
  VLOG(2) << "Calculating pipeline shape: dimension " << dimension
          << "\n  Initial state: " << DebugString();
  // An edge reads the range of its destination, so the list must have the edges out of a node
  // before those into it. Otherwise GetNodeRange dies, or later growth does not reach the sources.
  for (const DataEdge& edge : reshape_info_.edge()) {
    RETURN_IF_ERROR(ProcessEdge(edge));
  }
  for (const DataEdge& edge : reshape_info_.edge()) {
    if (edge.kind() != DataEdge::OUTPUT_EDGE) continue;
    RETURN_IF_ERROR(AlignOutputEdge(edge));
  }
  for (const auto& [stage_id, nodes] : reshape_info_.stage_node_map()) {
    for (const int32_t node : nodes.entry()) {
      RETURN_IF_ERROR(ApplyPostAlignment(node));
    }
  }
  for (const int32_t buffer_id : reshape_info_.repeat_image_buffer_id()) {
    RETURN_IF_ERROR(ApplyRepeatImage(buffer_id));
  }
  VLOG(2) << "  Result: " << DebugString();
  return util::OkStatus();
}

util::Status PipelineShapeCalculator::ApplySeed(const SeedStage& seed,
                                                const base::Range& range) {
  const auto& nodes =
      FindOrDie(reshape_info_.stage_node_map(), seed.stage_id()).entry();
  if (nodes.empty()) return util::OkStatus();

  VLOG(2) << "Split seed range: stage id " << seed.stage_id() << ", range "
          << range;
  // Copies of a stage share its columns and each do all rows.
  std::vector<base::Range> pieces(nodes.size(), range);
  if (dimension_ == COLUMNS) {
    pieces = SplitRangeEvenly(range, nodes.size(), seed.split_alignment());
  }
  // Split {0, 47} three ways by 16 and limit it to {0, 19}: the pieces become {0, 15}, {16, 19}
  // and {32, 19}, the last of them invalid. A copy without limits keeps its piece.
  for (int i = 0; i < nodes.size(); ++i) {
    const base::Range limits = GetMaxRange(nodes[i]);
    if (!limits.IsValid()) continue;
    VLOG(2) << "Applying max range " << limits << " to seed range "
            << pieces[i];
    pieces[i] = Intersect(pieces[i], limits);
  }

  // A copy for which nothing is left repeats a block of the nearest one before
  // it, or else after it.
  auto neighbour =
      std::find_if(pieces.begin(), pieces.end(),
                   [](const base::Range& piece) { return piece.IsValid(); });
  if (neighbour == pieces.end()) {
    return util::MakeInvalidArgumentStatus()
           << "Seed stage " << seed.stage_id() << " lies outside of its image";
  }
  const int64_t alignment = seed.split_alignment();
  // neighbour starts at the first valid piece and then follows the loop, so it lies ahead of
  // invalid pieces at the front and behind all later ones. An invalid piece takes at most one
  // split alignment of it: by 16, the end of {0, 31} is {16, 31} and its beginning {0, 15}.
  for (auto piece = pieces.begin(); piece != pieces.end(); ++piece) {
    WideRange seeded = {neighbour->start, neighbour->end};
    if (piece->IsValid()) {
      neighbour = piece;
      seeded = {piece->start, piece->end};
    } else if (neighbour < piece) {
      seeded.start = std::max(seeded.start, seeded.end - alignment + 1);
    } else {
      seeded.end = std::min(seeded.end, seeded.start + alignment - 1);
    }
    RETURN_IF_ERROR(UpdateNodeRange(nodes[std::distance(pieces.begin(), piece)],
                                    seeded.start, seeded.end));
  }
  return util::OkStatus();
}

util::Status PipelineShapeCalculator::ProcessEdge(const DataEdge& edge) {
  VLOG(2) << "  Processing edge: " << edge;
  // Stays valid while UpdateNodeRange inserts the source, since std::map does not move its
  // elements.
  const base::Range& destination = GetNodeRange(edge.dest_id());
  const DimensionParameters& parameters =
      edge.coordinate_parameters().dimension(dimension_);
  // Scales may have changed since the graph was valid, and WriterRange divides by them, so zero
  // and negative ones end here as an error.
  if (parameters.scale() < 1) {
    return util::MakeInvalidArgumentStatus()
           << "Cannot scale by " << parameters.scale() << ": " << edge;
  }

  WideRange source;
  if (edge.kind() == DataEdge::INPUT_EDGE) {
    source = ReadRange(destination, parameters);
    if (dimension_ == COLUMNS && IsFractional(parameters)) {
      AllowForFraction(&source);
    }
  } else {
    source = WriterRange(destination, parameters);
    const NodeAlignment* const alignment =
        FindOrNull(reshape_info_.stage_pre_alignments(), edge.source_id());
    if (alignment != nullptr) {
      Align(alignment->dimension(dimension_), &source);
    }
  }
  // Clipping comes after alignment, so the limits win: under {0, 99}, {90, 121} becomes {90, 99},
  // which is no longer a multiple of stride 4 wide.
  const base::Range limits = GetMaxRange(edge.source_id());
  if (limits.IsValid()) Clip(limits, &source);
  return UpdateNodeRange(edge.source_id(), source.start, source.end);
}

util::Status PipelineShapeCalculator::AlignOutputEdge(const DataEdge& edge) {
  VLOG(2) << "  align output edge: " << edge;
  const base::Range& buffer = GetNodeRange(edge.dest_id());
  RETURN_IF_ERROR(UpdateNodeRange(
      edge.dest_id(), base::RoundDownToCongruent(buffer.start, kBlockSize, 0),
      buffer.end));
  // Derives the writer again from the wider buffer. When buffer {90, 120} has moved its start to
  // 88, a writer with scale 1, stride 4, offset 2 and limits {0, 99} grows from {90, 99} to {86,
  // 99}.
  return ProcessEdge(edge);
}

util::Status PipelineShapeCalculator::ApplyPostAlignment(int32_t node) {
  const NodeAlignment* const node_alignment =
      FindOrNull(reshape_info_.stage_post_alignments(), node);
  if (node_alignment == nullptr) return util::OkStatus();
  const Alignment& alignment = node_alignment->dimension(dimension_);
  const base::Range& range = GetNodeRange(node);
  // Only the start moves: with stride 4 and offset 2, 5 becomes 2. Both ends are passed by value,
  // so widening the range they came from does not disturb the call.
  return UpdateNodeRange(
      node,
      base::RoundDownToCongruent(range.start, alignment.stride(),
                                 alignment.offset()),
      range.end);
}

util::Status PipelineShapeCalculator::ApplyRepeatImage(int32_t buffer_id) {
  const int32_t node = FindOrDie(reshape_info_.buffer_node_map(), buffer_id);
  const base::Range image = GetMaxRange(node);
  if (!image.IsValid()) {
    return util::MakeInvalidArgumentStatus()
           << "Buffer " << buffer_id << " repeats an image of unknown size";
  }
  return UpdateNodeRange(node, image.start, image.end);
}

base::Range PipelineShapeCalculator::GetMaxRange(int32_t node) const {
  const auto shape = max_shapes_.find(node);
  if (shape == max_shapes_.end() ||
      shape->second->dimension_size() <= dimension_) {
    return base::Range();
  }
  const Range& range = shape->second->dimension(dimension_);
  return {range.start(), range.end()};
}

const base::Range& PipelineShapeCalculator::GetNodeRange(int32_t node) const {
  const auto range = node_ranges_.find(node);
  CHECK(range != node_ranges_.end()) << "No valid range: node " << node;
  return range->second;
}

util::Status PipelineShapeCalculator::UpdateNodeRange(int32_t node,
                                                      int64_t start,
                                                      int64_t end) {
  // With start <= end, these two bounds hold for both ends, so the casts below cannot overflow. A
  // refused range leaves no entry behind.
  if (start > end || start < -kMaxCoordinate || end > kMaxCoordinate) {
    return util::MakeInvalidArgumentStatus()
           << "Image of unsuitable size: node " << node << " would cover ("
           << start << ":" << end << ") in dimension " << dimension_;
  }
  const base::Range added = {static_cast<int32_t>(start),
                             static_cast<int32_t>(end)};
  // A node seen for the first time gets an empty range, which Union turns into the added one.
  // Later calls yield a range that holds both, along with any gap between them.
  base::Range& range = node_ranges_[node];
  range.Union(added);
  VLOG(2) << "    updating node " << node << " with " << added << ", new range "
          << range;
  return util::OkStatus();
}

base::Range PipelineShapeCalculator::GetStageRange(int32_t stage_id) const {
  // Copies with (0:15), (16:31) and (32:47) add up to {0, 47}. Copies without a range add nothing.
  base::Range range;
  for (const int32_t node :
       FindOrDie(reshape_info_.stage_node_map(), stage_id).entry()) {
    range.Union(FindOrEmpty(node_ranges_, node));
  }
  return range;
}

base::Range PipelineShapeCalculator::GetBufferRange(int32_t buffer_id) const {
  return FindOrEmpty(node_ranges_,
                     FindOrDie(reshape_info_.buffer_node_map(), buffer_id));
}

void PipelineShapeCalculator::UpdatePipelineShape(PipelineShape* shape) const {
  const auto update = [this](const base::Range& range, ImageShape* image) {
    // Dimensions are overwritten, not added, so the shape must already have this one.
    CHECK_GT(image->dimension_size(), dimension_);
    image->mutable_dimension(dimension_)->set_start(range.start);
    image->mutable_dimension(dimension_)->set_end(range.end);
  };
  for (auto& [stage_id, image] : *shape->mutable_stage_shapes()) {
    // GetStageRange dies for a stage without nodes, so such stages are skipped first.
    if (reshape_info_.stage_node_map().contains(stage_id)) {
      update(GetStageRange(stage_id), &image);
    }
  }
  for (auto& [buffer_id, image] : *shape->mutable_buffer_shapes()) {
    if (reshape_info_.buffer_node_map().contains(buffer_id)) {
      update(GetBufferRange(buffer_id), &image);
    }
  }
}

std::string PipelineShapeCalculator::DebugString() const {
  base::TextStream text;
  text << "### Pipeline Shape Calculator ###\n";
  // std::map goes by ascending node, so equal ranges give equal text.
  for (const auto& [node, range] : node_ranges_) {
    text << "node " << std::setw(2) << node << " : " << range << "\n";
  }
  return text.str();
}

}  // namespace pipeline_ir
