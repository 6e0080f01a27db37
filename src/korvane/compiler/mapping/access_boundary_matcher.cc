/*
 * Adjusts the edges of stages' image regions in up to three passes: consumers grow to the top left
 * until their steps end with their producers', stages are then cut or extended to what their
 * outputs need, and on request they grow until they read whole inputs. The passes share the
 * regions stored in the pipeline, so later ones build on earlier ones. Fitting has to precede
 * covering, because it resets the left, top and right edges from the outputs and would undo the
 * extension. Start alignments are collected at construction and checked before and after the
 * passes.
 */
#include "korvane/compiler/mapping/access_boundary_matcher.h"

#include <algorithm>
#include <cstdint>
#include <vector>

#include "base/check.h"
#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/pipeline_text.h"
#include "korvane/interfaces/hardware/noc_description.h"

namespace korvane::mapping {
namespace {

using analysis::Dimension;
using base::ImageRegion;
using common::hardware::kNocDataBlockWidth;

int32_t RoundUp(int64_t x, int32_t modulo) {
  return static_cast<int32_t>(base::RoundUpToCongruent(x, modulo, 0));
}

int32_t RoundUpToBlock(int64_t x) { return RoundUp(x, kNocDataBlockWidth); }

// The region may begin only where left and top leave the required remainders. Rounding to minus
// infinity keeps this right for negative edges: with a modulus of 4, a left of -2 has remainder 2,
// just as a left of 2 does.
bool IsAligned(const StartAddressAlignment& alignment,
               const ImageRegion& region) {
  return base::remainder_round_minus_inf(region.left, alignment.x) ==
             alignment.x_offset &&
         base::remainder_round_minus_inf(region.top, alignment.y) ==
             alignment.y_offset;
}

// How far the reader's step that ends with the writer's, or just behind, ends
// beyond it.
int32_t StepsApart(Dimension dimension, const PipelineBuffer& buffer,
                   const PipelineStage& consumer, int32_t writer_step) {
  // Both cursors are built from the current image regions, so the result holds only until one of
  // the two stages is moved.
  const StageCursor writer =
      MakeWriteCursor(dimension, *buffer.GetUniqueWriter(), buffer);
  StageCursor reader = MakeReadCursor(dimension, consumer, buffer);
  reader.AdvanceTo(writer);
  const int32_t end = writer.buffer_range().end;
  // If the reader's step does not end exactly with the writer's, the next one is measured instead.
  if (reader.buffer_range().end != end) reader.Advance();
  // Whole writer steps are dropped, since shifting by them would not change how the ends line up.
  // With blocks of 4 and a writer step of 16, an end 1 beyond gives 4, and an end 16 beyond gives
  // 0.
  return static_cast<int32_t>(base::remainder_round_minus_inf(
      RoundUpToBlock(reader.buffer_range().end - end), writer_step));
}

// The part of the stage's image that it must cover for its outputs.
ImageRegion WriteBox(const PipelineStage& stage) {
  // An output transfer has no output buffer to ask, so its box comes from the operation: left and
  // top are rounded down to whole blocks, right is inclusive, and bottom is the stage's own.
  // Without an image the box is invalid, and FitToOutputs leaves the stage alone.
  if (stage.IsOutputDmaStage()) {
    const DmaOperation& operation = *stage.dma_operation();
    if (!operation.buffer.has_value()) return {};
    return {
        base::RoundDownToCongruent(operation.origin.x, kNocDataBlockWidth, 0),
        operation.buffer->width + operation.origin.x - 1,
        base::RoundDownToCongruent(operation.origin.y, kNocDataBlockWidth, 0),
        stage.image_region().bottom};
  }
  ImageRegion box;
  // The box is the union over all outputs with a valid region. A transfer covers the output's
  // region itself, while a program's written region is first translated into the iterations that
  // write it. If no output counts, the box stays invalid.
  for (const PipelineBuffer* output : stage.output_buffers()) {
    if (!output->image_region().IsValid()) continue;
    const ImageRegion region =
        stage.IsDmaStage()
            ? output->image_region()
            : output->GetWriterProgramBuffer(&stage)
                  .IterationRangeForWrittenRegion(output->image_region());
    box = box.IsValid() ? box.Union(region) : region;
  }
  return box;
}

// The images that the stage reads and does not write itself.
std::vector<const PipelineBuffer*> ForeignInputs(const PipelineStage& stage) {
  std::vector<const PipelineBuffer*> inputs;
  for (const PipelineBuffer* input : stage.input_buffers()) {
    if (input->IsImage() && !stage.HasOutputBuffer(input)) {
      inputs.push_back(input);
    }
  }
  return inputs;
}

// Tells whether the first step reaches the start of the image in one dimension. An input transfer
// is compared with its operation's origin, other stages with each foreign input. A stage without
// foreign inputs covers them trivially, which ends the loops in CoverInputs at once.
bool CoversStart(Dimension dimension, const PipelineStage& stage) {
  if (stage.IsInputDmaStage()) {
    const Pixels& origin = stage.dma_operation()->origin;
    return LinesOf(stage.image_region(), dimension).start <=
           (dimension == Dimension::kColumns ? origin.x : origin.y);
  }
  const auto inputs = ForeignInputs(stage);
  return std::all_of(
      inputs.begin(), inputs.end(), [&](const PipelineBuffer* input) {
        return MakeReadCursor(dimension, stage, *input).buffer_range().start <=
               LinesOf(input->image_region(), dimension).start;
      });
}

// Walks a cursor to the last iteration and compares its end with the input's. The iteration count
// depends on the image region, so the count and the cursors are made anew on each call, after each
// extension.
bool CoversEnd(Dimension dimension, const PipelineStage& stage) {
  const Pixels count = stage.IterationCount();
  const int32_t num_iterations =
      dimension == Dimension::kColumns ? count.x : count.y;
  const auto inputs = ForeignInputs(stage);
  return std::all_of(
      inputs.begin(), inputs.end(), [&](const PipelineBuffer* input) {
        StageCursor reader = MakeReadCursor(dimension, stage, *input);
        // A stage without iterations has no last step to look at.
        CHECK_LT(reader.iteration(), num_iterations) << stage;
        while (reader.iteration() < num_iterations - 1) reader.Advance();
        return reader.buffer_range().end >=
               LinesOf(input->image_region(), dimension).end;
      });
}

}  // namespace

AccessBoundaryMatcher::AccessBoundaryMatcher(const BoundaryOptions& options,
                                             Pipeline* pipeline)
    : options_(options),
      pipeline_(*pipeline),
      alignments_(CollectStageAlignments(*pipeline)) {}

// FitToOutputs and CoverInputs move edges without consulting alignments_, so the second check
// catches a start that they moved off its alignment.
void AccessBoundaryMatcher::Transform() {
  CheckAlignments();
  if (options_.match_boundaries) MatchBoundaries();
  for (PipelineStage* stage : pipeline_.stages()) FitToOutputs(stage);
  if (options_.cover_input_regions) {
    for (PipelineStage* stage : pipeline_.stages()) {
      // Transfers of parameters have no image.
      if (stage->image_region().IsValid()) CoverInputs(stage);
    }
  }
  CheckAlignments();
  VLOG(2) << "After access boundary matcher: " << PipelineToString(pipeline_);
}

void AccessBoundaryMatcher::CheckAlignments() const {
  for (const auto& [stage, alignment] : alignments_) {
    CHECK(IsAligned(alignment, stage->image_region()))
        << "Kernel " << stage->program()->name()
        << " start address not aligned:  alu_region " << stage->image_region()
        << ", alignment " << AlignmentToString(alignment);
  }
}

void AccessBoundaryMatcher::MatchBoundaries() {
  base::Graph<PipelineStage*> graph = pipeline_.BuildStageGraph();
  graph.ComputeDistances();
  const std::vector<PipelineStage*>& order = pipeline_.topological_order();
  const auto place = [&order](const PipelineStage* stage) {
    return std::find(order.begin(), order.end(), stage);
  };
  // Topological order means that producers have their final shift before their consumers are
  // measured against them.
  for (PipelineStage* consumer : order) {
    // A stage moves for its latest producer only.
    std::vector<PipelineStage*> producers = consumer->ProducerStages();
    // The latest producer comes first. Once it has led to a shift, CanAlign refuses the others; if
    // no shift was needed, the next producer is tried.
    std::stable_sort(producers.begin(), producers.end(),
                     [&](const PipelineStage* a, const PipelineStage* b) {
                       return place(a) > place(b);
                     });
    for (const PipelineStage* producer : producers) {
      if (CanAlign(*producer, *consumer)) {
        AlignConsumer(graph, *producer, consumer);
      }
    }
  }
}

// The first reason that applies is logged and stops the alignment. A consumer is moved at most
// once, because a second shift would break the match that the first one made.
bool AccessBoundaryMatcher::CanAlign(const PipelineStage& producer,
                                     const PipelineStage& consumer) const {
  if (consumer.IsDmaStage() && !options_.allow_shifted_dma_stages) return false;
  const char* reason = nullptr;
  const std::vector<PipelineBuffer*> between =
      producer.OutputBuffersReadBy(&consumer);
  if (std::none_of(between.begin(), between.end(),
                   [](const PipelineBuffer* buffer) {
                     return buffer->RequiresLineBuffer();
                   })) {
    reason = "SKipping since buffers in-between don't require mapping";
  } else if (shifted_.count(&consumer) > 0) {
    reason = "Skipping since consumer was already shifted";
  } else if (producer.GetTraversalMethod().type !=
             consumer.GetTraversalMethod().type) {
    reason = "Skipping since traversal doesn't match";
  } else if (HasPaddedSelfReadOutput(consumer)) {
    reason = "Skipping since consumer has padded accumulator buffer";
  }
  if (reason == nullptr) return true;
  VLOG(1) << reason << ":  producer " << producer << ", consumer " << consumer;
  return false;
}

void AccessBoundaryMatcher::AlignConsumer(
    const base::Graph<PipelineStage*>& graph, const PipelineStage& producer,
    PipelineStage* consumer) {
  Pixels shift;
  // The largest shift over all eligible inputs is taken, not just over those from the given
  // producer. Images that the consumer writes itself are left out, as their writer would move
  // along with it.
  for (const PipelineBuffer* input : consumer->input_buffers()) {
    if (!input->IsImage() || input->GetUniqueWriter() == consumer ||
        graph.Distance(input->GetUniqueWriter(), consumer) > 1) {
      continue;
    }
    const Pixels needed = FindShift(*input, *consumer);
    shift.x = std::max(shift.x, needed.x);
    shift.y = std::max(shift.y, needed.y);
  }
  // Columns stay in place if either side is a transfer; only rows can then be matched.
  if (producer.IsDmaStage() || consumer->IsDmaStage()) shift.x = 0;
  // Returning here leaves the consumer out of shifted_, so it can still be aligned with another
  // producer.
  if (shift.x == 0 && shift.y == 0) return;

  shift = {RoundUpToBlock(shift.x), RoundUpToBlock(shift.y)};
  const auto alignment = alignments_.find(consumer);
  if (alignment != alignments_.end()) {
    // A shift by a multiple of the alignment leaves the remainders of left and top unchanged, so a
    // region that passed CheckAlignments still passes. With an alignment of 8, a shift of 4
    // becomes 8.
    shift = {RoundUp(shift.x, alignment->second.x),
             RoundUp(shift.y, alignment->second.y)};
  }
  VLOG(1) << "Aligning " << producer.program_or_operation_name() << " & "
          << consumer->program_or_operation_name() << ": "
          << producer.image_region() << " " << consumer->image_region()
          << ", shift by (" << shift.x << "x" << shift.y << ")";
  // Only left and top move. Right and bottom stay, so the region grows and still reaches the ends
  // of its outputs.
  ImageRegion region = consumer->image_region();
  region.left -= shift.x;
  region.top -= shift.y;
  consumer->set_image_region(region);
  VLOG(1) << "Shifting stage to top-left: "
          << consumer->program_or_operation_name() << " by (" << shift.x << "x"
          << shift.y << ")";
  shifted_.insert(consumer);
}

Pixels AccessBoundaryMatcher::FindShift(const PipelineBuffer& buffer,
                                        const PipelineStage& consumer) const {
  const BufferSize step =
      buffer.GetUniqueWriter()->IterationSizeInBuffer(buffer);
  const int32_t x =
      StepsApart(Dimension::kColumns, buffer, consumer, step.width);
  const int32_t y = StepsApart(Dimension::kRows, buffer, consumer, step.height);
  // Programs may need coarser blocks than transfers, so their shift is rounded by the program's
  // own buffer as well.
  if (consumer.IsDmaStage()) return {x, y};
  const BufferSize shift =
      buffer.GetProgramBuffer(&consumer).RoundSizeToBlocks({x, y});
  return {shift.width, shift.height};
}

void AccessBoundaryMatcher::FitToOutputs(PipelineStage* stage) const {
  ImageRegion region = stage->image_region();
  if (!region.IsValid() || HasReducingAccumulatorOutput(*stage)) return;
  const ImageRegion box = WriteBox(*stage);
  if (!box.IsValid()) return;
  const Pixels step = DistanceOfStarts(*stage);
  // Finds the last position at or before the box's edge that is a whole number of steps from the
  // old edge. With a step of 16 and a box edge of 0, an edge of -4 stays, 5 becomes -11 and -40
  // becomes -8. The shift from MatchBoundaries thus survives, apart from whole steps that the
  // outputs do not need.
  const auto move_down = [](int64_t to, int64_t from, int32_t step) {
    return base::RoundDownToCongruent(
        to, step,
        static_cast<int32_t>(base::remainder_round_minus_inf(from, step)));
  };
  region.left = move_down(box.left, region.left, step.x);
  region.top = move_down(box.top, region.top, step.y);
  // Right is taken over exactly, even if that shrinks the region. Bottom is not changed.
  region.right = box.right;
  stage->set_image_region(region);
}

void AccessBoundaryMatcher::CoverInputs(PipelineStage* stage) const {
  const ImageRegion original = stage->image_region();
  const Pixels step = stage->Stride();
  // Writes the region back to the stage at once, since the loop conditions read it from there.
  const auto extend = [stage](int64_t ImageRegion::*side, int32_t distance) {
    ImageRegion region = stage->image_region();
    region.*side += distance;
    stage->set_image_region(region);
  };
  // Each side moves by whole strides, so steps keep their places relative to each other. With a
  // stride of 16, a left of 0 becomes -16 for an input that begins at -4.
  while (!CoversStart(Dimension::kColumns, *stage)) {
    extend(&ImageRegion::left, -step.x);
  }
  while (!CoversEnd(Dimension::kColumns, *stage)) {
    extend(&ImageRegion::right, step.x);
  }
  while (!CoversStart(Dimension::kRows, *stage)) {
    extend(&ImageRegion::top, -step.y);
  }
  while (!CoversEnd(Dimension::kRows, *stage)) {
    extend(&ImageRegion::bottom, step.y);
  }
  if (stage->image_region() == original) return;
  CHECK(stage->image_region().IsValid()) << *stage;
  VLOG(1) << "Cover input region: extend " << stage->name() << " " << original
          << " to " << stage->image_region();
}

}  // namespace korvane::mapping
