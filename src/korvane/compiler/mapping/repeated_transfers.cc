/*
 * Gives each stage that has to wait for sums its own copy of an image from memory, if another
 * reader of that image leads to those sums. Sums, buffers and the stage graph are gathered before
 * anything changes, so the copies made on the way are neither visited nor part of the decisions.
 */
#include "korvane/compiler/mapping/repeated_transfers.h"

#include <algorithm>
#include <iterator>
#include <vector>

#include "korvane/base/graph.h"
#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/compiler/representation/pipeline_buffer.h"
#include "korvane/compiler/representation/pipeline_stage.h"

namespace korvane::mapping {
namespace {

using Buffers = std::vector<PipelineBuffer*>;
using Stages = std::vector<PipelineStage*>;

// Cameras send it once.
bool IsImageFromMemory(const PipelineBuffer& buffer) {
  // The writer is only looked at once it is known to be a DMA stage.
  return buffer.IsImage() && buffer.HasDmaWriter() &&
         !buffer.GetUniqueWriter()->IsMipiDmaStage() &&
         !IsGatherStage(*buffer.GetUniqueWriter());
}

}  // namespace

void RepeatTransfersAfterSums(Pipeline* pipeline) {
  const Buffers buffers = pipeline->buffers();
  Buffers all_sums;
  std::copy_if(buffers.begin(), buffers.end(), std::back_inserter(all_sums),
               [](const PipelineBuffer* buffer) {
                 return IsReducingAccumulator(*buffer);
               });
  if (all_sums.empty() || pipeline->IsMapped()) return;
  base::Graph<PipelineStage*> graph = pipeline->BuildStageGraph();
  graph.ComputeDistances();
  // Whether the stage can only begin when the other one has seen its page.
  const auto waits_for = [&](PipelineStage* stage, PipelineStage* other) {
    // True if the other stage is or leads to the writer of some sums, and a reader of them is or
    // leads to this stage. The writer does not count as a reader, or else it would wait for
    // itself.
    return std::any_of(
        all_sums.begin(), all_sums.end(), [&](const PipelineBuffer* sums) {
          PipelineStage* const writer = sums->GetUniqueWriter();
          return graph.Distance(other, writer) >= 0 &&
                 std::any_of(sums->readers().begin(), sums->readers().end(),
                             [&](PipelineStage* user) {
                               return user != writer &&
                                      graph.Distance(user, stage) >= 0;
                             });
        });
  };

  for (PipelineBuffer* image : buffers) {
    if (!IsImageFromMemory(*image)) continue;
    // A copy, because disconnecting a reader below changes the image's own list during the loop.
    const Stages readers = image->readers();
    for (PipelineStage* stage : readers) {
      if (std::none_of(
              readers.begin(), readers.end(),
              [&](PipelineStage* other) { return waits_for(stage, other); })) {
        continue;
      }
      PipelineBuffer* const copy = pipeline->CloneBuffer(image);
      // Both buffers hang on the same DMA stage, which thereby sends the image once for each.
      copy->ConnectWriter(image->GetUniqueWriter());
      image->DisconnectReader(stage);
      copy->ConnectReader(stage);
    }
  }
}

}  // namespace korvane::mapping
