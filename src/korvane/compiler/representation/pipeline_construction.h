#ifndef KORVANE_COMPILER_REPRESENTATION_PIPELINE_CONSTRUCTION_H_
#define KORVANE_COMPILER_REPRESENTATION_PIPELINE_CONSTRUCTION_H_

#include <vector>

#include "korvane/compiler/representation/pipeline.h"
#include "util/task/status.h"

namespace korvane {

// Adds a transfer for every table and constant that the programs need and no
// other transfer brings. All stages with programs must be there, and no buffer.
void AddDmaStagesForPrograms(Pipeline* pipeline);

// Tells each program which of its buffers are loaded before it runs.
void SetPreloadBufferLists(Pipeline* pipeline);

// Connects the stages by the buffers that their programs and transfers name,
// and puts them in order. Once, when all are there. An error says what doesn't
// fit together; such a pipeline is of no use.
util::Status FinalizePipeline(Pipeline* pipeline);

// Does the same for new stages of a finished pipeline, and again for those
// whose programs use other buffers now.
util::Status ReconnectStages(const std::vector<PipelineStage*>& stages,
                             Pipeline* pipeline);

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_PIPELINE_CONSTRUCTION_H_
