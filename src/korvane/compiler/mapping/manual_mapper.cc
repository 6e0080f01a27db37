/*
 * Maps a pipeline just as its author laid it down, without any search. The choices are checked
 * first, then transfers, programs and buffers are placed in turn, and the first error ends the
 * mapping before Finish.
 */
#include "korvane/compiler/mapping/manual_mapper.h"

#include "base/text_stream.h"
#include "base/vlog.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "util/task/status_builder.h"

namespace korvane::mapping {

util::Status ManualPipelineMapper::Map() {
  RETURN_IF_ERROR(pipeline().CheckManualMapping());
  Prepare();
  MapDmaStages();
  RETURN_IF_ERROR(MapComputeStages());
  for (PipelineBuffer* buffer : pipeline().buffers()) {
    if (!buffer->RequiresLineBuffer()) continue;
    // The pool comes from the address that the author gave the buffer.
    MapBufferToStorageNode(buffer, buffer->preferred_mapping().address.pool_id);
  }
  return Finish();
}

util::Status ManualPipelineMapper::MapComputeStages() {
  base::TextStream log;
  for (PipelineStage* stage : pipeline().topological_order()) {
    if (stage->IsDmaStage()) continue;
    // The processor is a property of the program, and the target may lack it.
    ComputeNode* const node = target().FindComputeNode(
        stage->program()->properties().GetIntegerProperty(kMappedStpId));
    if (node == nullptr) {
      return util::MakeInvalidArgumentStatus()
             << "An invalid stp id was given when manually mapping kernels. "
                "This probably means a hardware config with too few STPs is "
                "being used: "
             << *stage;
    }
    // A processor takes one stage. An earlier stage of this loop may already be there.
    if (!node->mapped_stages().empty()) {
      return util::MakeInvalidArgumentStatus()
             << "Multiple kernels were mapped to the same stp. " << *stage;
    }
    MapStage(stage, node);
    log << *node << " ";
  }
  VLOG(3) << "Manual mapping: " << log.str();
  return util::OkStatus();
}

}  // namespace korvane::mapping
