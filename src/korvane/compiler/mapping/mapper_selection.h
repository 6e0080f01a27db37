#ifndef KORVANE_COMPILER_MAPPING_MAPPER_SELECTION_H_
#define KORVANE_COMPILER_MAPPING_MAPPER_SELECTION_H_

#include <memory>

#include "korvane/compiler/mapping/ipu_target.h"
#include "korvane/compiler/mapping/pipeline_mapper.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/translation/util/translator_options.h"

namespace korvane::mapping {

// The mapper that suits the pipeline and the options. One that was mapped by
// hand stays as it is.
std::unique_ptr<PipelineMapper> CreatePipelineMapper(
    Pipeline* pipeline, IpuTarget* target,
    const translation::TranslatorOptions& options);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_MAPPER_SELECTION_H_
