#include "korvane/compiler/mapping/manual_mapper.h"

#include <sstream>

#include "base/check.h"
#include "base/vlog.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"

namespace korvane::mapping {

void ManualPipelineMapper::Map() {
  const util::Status status = pipeline().CheckManualMapping();
  CHECK(status.ok()) << status;
  Prepare();
  MapDmaStages();
  MapComputeStages();
  for (PipelineBuffer* buffer : pipeline().buffers()) {
    if (!buffer->RequiresLineBuffer()) continue;
    MapBufferToStorageNode(buffer, buffer->preferred_mapping().address.pool_id);
  }
  Finish();
}

void ManualPipelineMapper::MapComputeStages() {
  std::ostringstream log;
  for (PipelineStage* stage : pipeline().topological_order()) {
    if (stage->IsDmaStage()) continue;
    ComputeNode* const node = target().FindComputeNode(
        stage->program()->properties().GetIntegerProperty(kMappedStpId));
    CHECK(node != nullptr)
        << "An invalid stp id was given when manually mapping kernels. This "
           "probably means a hardware config with too few STPs is being used: "
        << *stage;
    CHECK(node->mapped_stages().empty())
        << "Multiple kernels were mapped to the same stp. " << *stage;
    MapStage(stage, node);
    log << *node << " ";
  }
  VLOG(3) << "Manual mapping: " << log.str();
}

}  // namespace korvane::mapping
