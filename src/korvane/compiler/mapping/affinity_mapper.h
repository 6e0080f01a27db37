#ifndef KORVANE_COMPILER_MAPPING_AFFINITY_MAPPER_H_
#define KORVANE_COMPILER_MAPPING_AFFINITY_MAPPER_H_

#include <cstddef>
#include <cstdint>
#include <list>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "korvane/compiler/mapping/pipeline_mapper.h"
#include "korvane/compiler/mapping/stage_placement_search.h"
#include "util/task/statusor.h"

namespace korvane::mapping {

// Puts stages that exchange much near each other, and those that exchange much
// with memory near the DMA unit. For the best such placements it then looks for
// pools, until everything fits and the transfers cannot block each other.
//
// Programs may choose their processor by the option "force_stp_mapping".
class AffinityPipelineMapper final : public PipelineMapper {
 public:
  using PipelineMapper::PipelineMapper;
  util::Status Map() override;

 private:
  struct PoolChoice {
    StorageNode* node;
    int64_t cost;
  };

  util::Status FindForcedNodes();
  void MapForcedStages();
  // Those that still need a processor, the most important first. Fails if there
  // are more than processors.
  util::StatusOr<std::vector<PipelineStage*>> FindTargetStages() const;
  // The nearest to the DMA unit first.
  std::vector<ComputeNode*> SortComputeNodes() const;
  // By their costs.
  std::multimap<int64_t, StagePlacementSearch::Placement> SearchPlacements(
      const std::vector<PipelineStage*>& stages,
      const std::vector<ComputeNode*>& nodes) const;

  bool MapAllBuffers();
  bool MapBuffersFrom(size_t index);
  std::list<PoolChoice> FindPools(const PipelineBuffer& buffer) const;
  void ReportFailure() const;
  std::string ExplainFailure() const;
  int64_t PoolSizeInBytes() const;

  // Where programs choose to run.
  std::vector<std::pair<PipelineStage*, ComputeNode*>> forced_nodes_;
  std::vector<PipelineBuffer*> buffers_;
  int32_t num_failures_ = 0;  // Of one placement's buffers.
  bool is_deadlock_possible_ = false;
};

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_AFFINITY_MAPPER_H_
