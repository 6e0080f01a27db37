#ifndef KORVANE_COMPILER_MAPPING_ACCESS_BOUNDARY_MATCHER_H_
#define KORVANE_COMPILER_MAPPING_ACCESS_BOUNDARY_MATCHER_H_

#include <map>
#include <set>

#include "korvane/base/graph.h"
#include "korvane/compiler/analysis/buffer_access_list.h"
#include "korvane/compiler/mapping/stage_cursor.h"
#include "korvane/compiler/representation/pipeline.h"

namespace korvane::mapping {

struct BoundaryOptions {
  // Let readers begin so far to the top left that their steps end where the
  // writers' do. Line buffers then need fewer rows.
  bool match_boundaries = true;
  // Also transfers, but only upwards.
  bool allow_shifted_dma_stages = true;
  // Let every stage go over all of its inputs.
  bool cover_input_regions = false;
};

// Moves the edges of stages' image regions after these are known, and fits them
// to what the stages write. Programs stay as they are.
class AccessBoundaryMatcher {
 public:
  AccessBoundaryMatcher(const BoundaryOptions& options, Pipeline* pipeline);

  // Once.
  void Transform();

 private:
  void CheckAlignments() const;
  void MatchBoundaries();
  bool CanAlign(const PipelineStage& producer,
                const PipelineStage& consumer) const;
  void AlignConsumer(const base::Graph<PipelineStage*>& graph,
                     const PipelineStage& producer, PipelineStage* consumer);
  // How far the consumer's steps in the buffer lie beyond the writer's.
  Pixels FindShift(const PipelineBuffer& buffer,
                   const PipelineStage& consumer) const;
  void FitToOutputs(PipelineStage* stage) const;
  void CoverInputs(PipelineStage* stage) const;

  const BoundaryOptions options_;
  Pipeline& pipeline_;
  const std::map<const PipelineStage*, StartAddressAlignment> alignments_;
  std::set<const PipelineStage*> shifted_;
};

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_ACCESS_BOUNDARY_MATCHER_H_
