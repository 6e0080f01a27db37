/*
 * Adds copies of compute stages to a pipeline and wires them up. Transform copies the stages
 * first, then the buffers they write, then the inputs that are left, and connects the copies last.
 * Each step relies on the maps filled before it: outputs need to know which readers are copied,
 * and inputs which buffers have copies already. A buffer without an entry is shared by all copies.
 */
#include "korvane/compiler/mapping/stage_cloner.h"

#include <algorithm>
#include <utility>

#include "base/check.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"
#include "util/task/status_builder.h"

namespace korvane::mapping {
namespace {

util::Status Refuse(const PipelineBuffer& buffer, const char* reason) {
  return util::MakeInvalidArgumentStatus()
         << "Stages can't be copied: " << buffer.program_buffer_name() << " "
         << reason;
}

}  // namespace

PipelineStageCloner::PipelineStageCloner(int32_t num_copies,
                                         std::vector<PipelineStage*> stages,
                                         bool clone_dma_inputs,
                                         Pipeline* pipeline)
    : num_copies_(num_copies),
      stages_(std::move(stages)),
      clone_dma_inputs_(clone_dma_inputs),
      pipeline_(*pipeline) {}

util::Status PipelineStageCloner::Transform() {
  CloneStages();
  // An error from here on leaves the copied stages in the pipeline.
  for (const PipelineStage* stage : stages_) {
    RETURN_IF_ERROR(CloneOutputs(*stage));
  }
  for (const PipelineStage* stage : stages_) {
    RETURN_IF_ERROR(CloneInputs(*stage));
  }
  for (int32_t copy = 0; copy < num_copies_; ++copy) {
    for (const PipelineStage* stage : stages_) {
      PipelineStage* const clone = stage_copies_.at(stage)[copy];
      for (PipelineBuffer* input : stage->input_buffers()) {
        // A shared buffer just gains another reader here. Transfers are not handled in this loop,
        // as they were connected when the buffers were copied.
        CopyOf(input, copy)->ConnectReader(clone);
      }
      for (PipelineBuffer* output : stage->output_buffers()) {
        CopyOf(output, copy)->ConnectWriter(clone);
      }
    }
  }
  return pipeline_.ComputeTopologicalOrder();
}

void PipelineStageCloner::CloneStages() {
  // Walks the cloner's own list, as that of the pipeline grows with each copy. Copies are numbered
  // from 1 but stored from index 0.
  for (PipelineStage* stage : stages_) {
    for (int32_t copy = 1; copy <= num_copies_; ++copy) {
      stage_copies_[stage].push_back(pipeline_.CloneComputeStage(stage, copy));
    }
  }
}

// Those for other copied stages, and those that leave the pipeline.
util::Status PipelineStageCloner::CloneOutputs(const PipelineStage& stage) {
  for (PipelineBuffer* output : stage.output_buffers()) {
    PipelineStage* transfer = nullptr;
    bool is_read_inside = false;
    for (PipelineStage* reader : output->readers()) {
      is_read_inside = is_read_inside || IsCloned(reader);
      if (!reader->IsDmaStage()) continue;
      if (transfer != nullptr) return Refuse(*output, "has two transfers");
      transfer = reader;
    }
    if (!is_read_inside) {
      // Data other than images that no copied stage reads stays shared.
      if (!output->IsImage()) continue;
      // Sums that other copied stages read don't get here and are copied like other buffers.
      if (output->kind() == PipelineBuffer::ACCUMULATOR) {
        return Refuse(*output, "adds up what all of them write");
      }
    }
    for (PipelineBuffer* copy : CloneBuffer(output)) {
      // The one transfer reads the copies as well, and so collects what each of them holds.
      if (transfer != nullptr) copy->ConnectReader(transfer);
    }
  }
  return util::OkStatus();
}

util::Status PipelineStageCloner::CloneInputs(const PipelineStage& stage) {
  for (PipelineBuffer* input : stage.input_buffers()) {
    // An image that two of the stages read comes by twice, and CloneBuffer would add its copies
    // again.
    if (!input->IsImage() || buffer_copies_.count(input) > 0) continue;
    if (input->kind() == PipelineBuffer::ACCUMULATOR) {
      return Refuse(*input, "adds up what all of them write");
    }
    if (!clone_dma_inputs_ || RepeatsWholeImage(*input)) continue;
    PipelineStage* const transfer = input->GetUniqueWriter();
    // What no copied stage writes has to come from a transfer, for nothing else could fill the
    // copies.
    CHECK(transfer->IsDmaStage())
        << "SplitInputBuffers should only occur for DMA Inputs. " << *input;
    for (PipelineBuffer* copy : CloneBuffer(input)) {
      copy->ConnectWriter(transfer);
    }
  }
  return util::OkStatus();
}

// Appends, so it is meant to be called once for each buffer. The reference holds while others are
// added, because a std::map does not move its elements.
const std::vector<PipelineBuffer*>& PipelineStageCloner::CloneBuffer(
    PipelineBuffer* buffer) {
  std::vector<PipelineBuffer*>& copies = buffer_copies_[buffer];
  for (int32_t copy = 0; copy < num_copies_; ++copy) {
    copies.push_back(pipeline_.CloneBuffer(buffer));
  }
  return copies;
}

PipelineBuffer* PipelineStageCloner::CopyOf(PipelineBuffer* buffer,
                                            int32_t copy) const {
  const auto found = buffer_copies_.find(buffer);
  return found == buffer_copies_.end() ? buffer : found->second[copy];
}

}  // namespace korvane::mapping
