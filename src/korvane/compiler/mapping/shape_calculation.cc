/*
 * Calculates the image regions of a pipeline and then matches the boundaries of its accesses. For
 * a variant of an earlier shape, the starts of the stages are first moved back onto the grid of
 * that shape, which must be done between these two steps.
 */
#include "korvane/compiler/mapping/shape_calculation.h"

#include <cstdint>

#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/mapping/access_boundary_matcher.h"
#include "korvane/compiler/mapping/image_region_calculator.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/representation/pipeline_stage.h"

namespace korvane::mapping {
namespace {

using base::ImageRegion;
using translation::TranslatorOptions;

void MatchBoundaries(const TranslatorOptions& options, bool match_boundaries,
                     Pipeline* pipeline) {
  AccessBoundaryMatcher({match_boundaries, options.allow_shifted_dma_stages,
                         options.cover_input_regions},
                        pipeline)
      .Transform();
}

// The nearest place not behind x that is whole steps away from the origin.
int64_t StepBefore(int64_t x, int64_t origin, int32_t step) {
  // The remainder is never negative, even for an origin before 0. With origin -1 and step 16 it is
  // 15, so 20 goes back to 15, which is one step from the origin.
  return base::RoundDownToCongruent(
      x, step,
      static_cast<int32_t>(base::remainder_round_minus_inf(origin, step)));
}

}  // namespace

void CalculateShape(const TranslatorOptions& options, Pipeline* pipeline) {
  VLOG(1) << "Calcuating pipeline shape";
  ImageRegionCalculator(options, pipeline).Calculate();
  MatchBoundaries(options, options.match_boundaries, pipeline);
}

void CalculateShapeLike(const PipelineShape& original,
                        const TranslatorOptions& options, Pipeline* pipeline) {
  VLOG(1) << "Calcuating pipeline shape";
  ImageRegionCalculator(options, pipeline).Calculate();
  VLOG(2) << "Original shape: " << original;
  for (PipelineStage* stage : pipeline->stages()) {
    if (HasPaddedSelfReadOutput(*stage)) continue;
    // Looked up by id, so the original shape must contain the same stage ids as this pipeline.
    const ImageRegion& origin = original.stages().at(stage->stage_id());
    const Pixels step = DistanceOfStarts(*stage);
    ImageRegion region = stage->image_region();
    // Starts only move up or left while the ends stay, so a region can grow but never loses
    // pixels.
    region.top = StepBefore(region.top, origin.top, step.y);
    if (stage->IsComputeStage()) {
      region.left = StepBefore(region.left, origin.left, step.x);
    }
    stage->set_image_region(region);
  }
  // Boundaries are not matched here even if the options ask for it, since a start moved to suit a
  // writer could leave the grid again.
  MatchBoundaries(options, /*match_boundaries=*/false, pipeline);
}

}  // namespace korvane::mapping
