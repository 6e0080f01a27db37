#ifndef KORVANE_COMPILER_MAPPING_PIPELINE_PRUNER_H_
#define KORVANE_COMPILER_MAPPING_PIPELINE_PRUNER_H_

#include "korvane/compiler/representation/pipeline.h"

namespace korvane::mapping {

// Disconnects stages from images that their programs no longer read or write,
// and removes what is then left over.
void PrunePipeline(Pipeline* pipeline);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_PIPELINE_PRUNER_H_
