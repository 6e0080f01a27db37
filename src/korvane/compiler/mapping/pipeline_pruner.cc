#include "korvane/compiler/mapping/pipeline_pruner.h"

#include <string>
#include <vector>

#include "base/vlog.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"

namespace korvane::mapping {
namespace {

void PruneConnections(PipelineBuffer* buffer) {
  const std::string& name = buffer->program_buffer_name();
  PipelineStage* const writer = buffer->GetUniqueWriter();
  if (writer->IsComputeStage() && !writer->program()->WritesBuffer(name)) {
    VLOG(2) << "  Disconnect writer: " << writer->name() << " from "
            << buffer->name();
    buffer->DisconnectWriter(writer);
    writer->buffer_dependencies().BypassBuffer(name);
  }
  const std::vector<PipelineStage*> readers = buffer->readers();
  for (PipelineStage* reader : readers) {
    if (reader->IsDmaStage() || reader->program()->ReadsBuffer(name)) continue;
    VLOG(2) << "  Disconnect reader: " << reader->name() << " from "
            << buffer->name();
    buffer->DisconnectReader(reader);
    reader->buffer_dependencies().RemoveInput(name);
  }
}

}  // namespace

void PrunePipeline(Pipeline* pipeline) {
  VLOG(2) << "Prune Pipeline";
  const std::vector<PipelineBuffer*> buffers = pipeline->buffers();
  for (PipelineBuffer* buffer : buffers) {
    if (!buffer->IsImage()) continue;
    PruneConnections(buffer);
    if (!buffer->writers().empty() || !buffer->readers().empty()) continue;
    VLOG(2) << "  Removing buffer node: " << buffer->name();
    pipeline->RemoveNode(buffer);
  }
}

}  // namespace korvane::mapping
