#ifndef KORVANE_COMPILER_DRIVER_PIPELINE_TRANSFORMS_H_
#define KORVANE_COMPILER_DRIVER_PIPELINE_TRANSFORMS_H_

#include "korvane/compiler/mapping/ipu_target.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/status.h"

// What happens to a pipeline as a whole, before and after its programs are
// translated one by one. compile_driver.h says when.
namespace korvane::translation {

// Chooses steps, then splits and merges stages and buffers. Pipelines that were
// mapped by hand keep most of their shape, and finished programs all of theirs.
util::Status RunPipelineTransforms(const common::hardware::IpuDescription& ipu,
                                   const TranslatorOptions& options,
                                   Pipeline* pipeline);

// Spreads stages over free processors if the options ask for it.
util::Status BalanceLoad(const mapping::IpuTarget& target,
                         const TranslatorOptions& options, Pipeline* pipeline);

// Brings the parameters of each program, which it has learnt of during its
// translation, by a transfer of their own.
util::Status ConnectParameterBuffers(const TranslatorOptions& options,
                                     Pipeline* pipeline);

// Finds out which part of the image everybody covers, sizes the line buffers,
// and maps it all onto the image processor.
util::Status PostProcessAndMapPipeline(
    const common::hardware::IpuDescription& ipu,
    const TranslatorOptions& options, mapping::IpuTarget* target,
    Pipeline* pipeline);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_DRIVER_PIPELINE_TRANSFORMS_H_
