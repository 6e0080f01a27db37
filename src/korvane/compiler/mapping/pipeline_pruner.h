#ifndef KORVANE_COMPILER_MAPPING_PIPELINE_PRUNER_H_
#define KORVANE_COMPILER_MAPPING_PIPELINE_PRUNER_H_

#include "korvane/compiler/representation/pipeline.h"

namespace korvane::mapping {

// Disconnects stages from images that their programs no longer read or write,
// and removes what is then left over.
void PrunePipeline(Pipeline* pipeline);

// Removes stages whose images nobody reads, then those that only worked for
// them. What transfers bring stays: the host goes on giving it.
void RemoveIdleStages(Pipeline* pipeline);

// A program that does nothing with an image's pixels, or a table, no longer
// reads it.
void DisconnectDroppedInputs(PipelineStage* stage, Pipeline* pipeline);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_PIPELINE_PRUNER_H_
