#ifndef KORVANE_COMPILER_MAPPING_COMMUNICATION_OPTIMIZER_H_
#define KORVANE_COMPILER_MAPPING_COMMUNICATION_OPTIMIZER_H_

#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::mapping {

// Removes images that nobody reads, together with the code and the stages that
// only make them. An image with several pixels for each position gets one pixel
// instead, which has them all as its components, if all stages can do with
// that.
void OptimizeCommunication(
    const common::hardware::StencilProcessorDescription& processor,
    const translation::TranslatorOptions& options, Pipeline* pipeline);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_COMMUNICATION_OPTIMIZER_H_
