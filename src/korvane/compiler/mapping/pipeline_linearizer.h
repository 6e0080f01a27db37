#ifndef KORVANE_COMPILER_MAPPING_PIPELINE_LINEARIZER_H_
#define KORVANE_COMPILER_MAPPING_PIPELINE_LINEARIZER_H_

#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::mapping {

// A buffer that a stage far down the pipeline reads has to hold many rows. Lets
// the stages on the way copy the image instead, so that all buffers lie between
// neighbours. Images that stages read by computed positions or in mirrored
// blocks stay as they are, and so do those of which the first stage on the way
// only needs a part.
void LinearizePipeline(
    const common::hardware::StencilProcessorDescription& processor,
    const translation::TranslatorOptions& options, Pipeline* pipeline);

}  // namespace korvane::mapping

#endif  // KORVANE_COMPILER_MAPPING_PIPELINE_LINEARIZER_H_
