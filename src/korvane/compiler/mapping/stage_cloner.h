#ifndef KORVANE_COMPILER_MAPPING_STAGE_CLONER_H_
#define KORVANE_COMPILER_MAPPING_STAGE_CLONER_H_

#include <cstdint>
#include <map>
#include <vector>

#include "korvane/compiler/representation/pipeline.h"
#include "util/task/status.h"

namespace korvane::mapping {

// Copies compute stages together with the buffers between them, so that each
// copy can work on its own columns of the image:
//
//   RETURN_IF_ERROR(
//       PipelineStageCloner(1, pipeline.compute_stages(), false, &pipeline)
//           .Transform());
//
// Constants are shared, and so are images that come from memory unless they are
// to be copied, too. Transfers out of the pipeline collect what all copies have
// written.
class PipelineStageCloner {
 public:
  PipelineStageCloner(int32_t num_copies, std::vector<PipelineStage*> stages,
                      bool clone_dma_inputs, Pipeline* pipeline);

  // Once. No stage may be mapped yet. An error if copies can't share what goes
  // into the stages or out of them.
  util::Status Transform();

 private:
  bool IsCloned(const PipelineStage* stage) const {
    return stage_copies_.count(stage) > 0;
  }
  void CloneStages();
  util::Status CloneOutputs(const PipelineStage& stage);
  util::Status CloneInputs(const PipelineStage& stage);
  const std::vector<PipelineBuffer*>& CloneBuffer(PipelineBuffer* buffer);
  // The buffer itself if all copies share it.
  PipelineBuffer* CopyOf(PipelineBuffer* buffer, int32_t copy) const;

  const int32_t num_copies_;
  const std::vector<PipelineStage*> stages_;
  const bool clone_dma_inputs_;
  Pipeline& pipeline_;
  std::map<const PipelineStage*, std::vector<PipelineStage*>> stage_copies_;
  std::map<const PipelineBuffer*, std::vector<PipelineBuffer*>> buffer_copies_;
};

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_STAGE_CLONER_H_
