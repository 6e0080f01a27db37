/*
 * Cuts connections between stages and buffers that the programs don't use, and removes nodes that
 * are left without a purpose. PrunePipeline goes through the images first, which can leave stages
 * without readers, and then calls RemoveIdleStages, which follows such chains backwards.
 * DisconnectDroppedInputs looks at the inputs of a single stage. Lists of nodes are copied before
 * loops that change them.
 */
#include "korvane/compiler/mapping/pipeline_pruner.h"

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "base/vlog.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"

namespace korvane::mapping {
namespace {

// Needs an image that has one writer. Transfers keep their connections, since only programs can be
// asked what they touch.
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

// A stage that alone reads its own output works for nobody else, so it is idle. So is one without
// outputs.
bool IsIdle(const PipelineStage* stage) {
  return std::all_of(
      stage->output_buffers().begin(), stage->output_buffers().end(),
      [stage](const PipelineBuffer* output) {
        return output->readers().empty() ||
               (output->HasUniqueReader() && output->HasReader(stage));
      });
}

// If it is one that was to be loaded before the pipeline runs.
void RemoveLoadedTable(PipelineBuffer* buffer, Pipeline* pipeline) {
  if (!buffer->HasDmaWriter()) return;
  PipelineStage* const transfer = buffer->GetUniqueWriter();
  if (transfer->dma_operation()->buffer.has_value()) return;
  buffer->DisconnectWriter(transfer);
  pipeline->RemoveNode(buffer);
  pipeline->RemoveNode(transfer);
}

void RemoveStage(PipelineStage* stage, Pipeline* pipeline) {
  VLOG(2) << "  Removing idle stage: " << stage->name();
  // The pipeline knows programs, but its user owns them.
  const std::unique_ptr<Program> program(stage->program());
  const std::vector<PipelineBuffer*> inputs = stage->input_buffers();
  // Inputs come first, so that a buffer which the stage both reads and writes has lost its reader
  // before it is removed below. Images from other stages stay, and their writers may be the next
  // idle ones.
  for (PipelineBuffer* input : inputs) {
    input->DisconnectReader(stage);
    if (input->readers().empty()) RemoveLoadedTable(input, pipeline);
  }
  const std::vector<PipelineBuffer*> outputs = stage->output_buffers();
  for (PipelineBuffer* output : outputs) {
    output->DisconnectWriter(stage);
    pipeline->RemoveNode(output);
  }
  pipeline->RemoveNode(stage);
}

}  // namespace

void PrunePipeline(Pipeline* pipeline) {
  VLOG(2) << "Prune Pipeline";
  const std::vector<PipelineBuffer*> buffers = pipeline->buffers();
  for (PipelineBuffer* buffer : buffers) {
    if (!buffer->IsImage()) continue;
    PruneConnections(buffer);
    // An image with a writer or a reader left stays.
    if (!buffer->writers().empty() || !buffer->readers().empty()) continue;
    VLOG(2) << "  Removing buffer node: " << buffer->name();
    pipeline->RemoveNode(buffer);
  }
  RemoveIdleStages(pipeline);
}

void RemoveIdleStages(Pipeline* pipeline) {
  for (;;) {
    const std::vector<PipelineStage*>& stages = pipeline->compute_stages();
    // The search starts again after each removal, since the list has changed and writers of the
    // inputs may have become idle. If b alone reads the image of a, and nobody reads that of b,
    // then b goes first and a next.
    const auto idle = std::find_if(stages.begin(), stages.end(), IsIdle);
    if (idle == stages.end()) return;
    RemoveStage(*idle, pipeline);
  }
}

void DisconnectDroppedInputs(PipelineStage* stage, Pipeline* pipeline) {
  const std::vector<PipelineBuffer*> inputs = stage->input_buffers();
  for (PipelineBuffer* input : inputs) {
    const std::string& name = input->program_buffer_name();
    // What a stage hands to itself outside of images stays connected, even if its program doesn't
    // read it.
    if (input->HasWriter(stage) && !input->IsImage()) continue;
    if (stage->program()->ReadsBuffer(name)) continue;
    input->DisconnectReader(stage);
    // The name belongs to the buffer, so it has to be used before RemoveLoadedTable can remove
    // that.
    stage->buffer_dependencies().RemoveInput(name);
    if (input->readers().empty()) RemoveLoadedTable(input, pipeline);
  }
}

}  // namespace korvane::mapping
