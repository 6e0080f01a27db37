/*
 * Maps a pipeline in one pass without comparing alternatives. DMA stages are placed first, then
 * compute stages in topological order, and line buffers last, because the pool of a buffer depends
 * on its writer. The first failure is returned at once, and what was mapped until then stays
 * mapped.
 */
#include "korvane/compiler/mapping/simple_mapper.h"

#include "base/check.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "util/task/status_builder.h"

namespace korvane::mapping {

util::Status SimplePipelineMapper::Map() {
  CHECK(!pipeline().IsMapped())
      << "Mapped pipelines should go through the manual mapper";
  Prepare();
  MapDmaStages();
  RETURN_IF_ERROR(MapComputeStages());
  for (PipelineBuffer* buffer : pipeline().buffers()) {
    if (!buffer->RequiresLineBuffer()) continue;
    ASSIGN_OR_RETURN(const int32_t lbp_id, ChooseStorageNode(*buffer));
    MapBufferToStorageNode(buffer, lbp_id);
  }
  return Finish();
}

util::Status SimplePipelineMapper::MapComputeStages() {
  // Advances only for compute stages, so each gets a node of its own. Nodes that are left over
  // stay unused, but running out of them is an error.
  auto node = target().compute_nodes().begin();
  for (PipelineStage* stage : pipeline().topological_order()) {
    if (stage->IsDmaStage()) continue;
    if (node == target().compute_nodes().end()) {
      return util::InvalidArgumentError(
          "Number of pipeline compute stages is greater than the number of "
          "compute nodes in ipu_target list");
    }
    MapStage(stage, node->get());
    ++node;
  }
  return util::OkStatus();
}

util::StatusOr<int32_t> SimplePipelineMapper::ChooseStorageNode(
    const PipelineBuffer& buffer) const {
  const PipelineStage& writer = *buffer.GetUniqueWriter();
  const StorageNode* node = target().GetPairedStorageNode(writer);
  // A DMA stage without a paired storage node borrows the one beside the first compute node. For a
  // compute stage there is no such substitute, and the mapping fails.
  if (node == nullptr && writer.IsDmaStage() &&
      !target().compute_nodes().empty()) {
    node = target().GetPairedStorageNode(*target().compute_nodes().front());
  }
  if (node == nullptr) {
    return util::MakeInvalidArgumentStatus()
           << "compute_storage_node is NULL for " << writer << ", which writes "
           << buffer;
  }
  // The pool also depends on the number of slices and of storage nodes, not just on the node found
  // above.
  return target().description().noc_desc->GetBasePoolId(
      node->id(), buffer.num_slices(),
      static_cast<int32_t>(target().storage_nodes().size()));
}

}  // namespace korvane::mapping
