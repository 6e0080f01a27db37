#ifndef KORVANE_COMPILER_DRIVER_COMPILE_DRIVER_H_
#define KORVANE_COMPILER_DRIVER_COMPILE_DRIVER_H_

#include "korvane/compiler/mapping/ipu_target.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/status.h"

// Compiles the pipeline of a graph for an image processor, in these steps:
//
//   RETURN_IF_ERROR(ApplyTranslatorOptions(pipeline, &options));
//   RETURN_IF_ERROR(PreparePipeline(ipu, options, true, &pipeline));
//   RETURN_IF_ERROR(TransformPipeline(ipu, options, &pipeline));
//   RETURN_IF_ERROR(TranslatePipeline(ipu, options, true, &pipeline));
//   RETURN_IF_ERROR(PostProcessPipeline(ipu, options, target, &pipeline));
//
// A pipeline that gets its image regions late does without the last step:
// BalanceAndPrunePipeline() and MapPipeline() do what is left of it.
//
// One pipeline at a time. What an author or a caller can get wrong gives an
// error; such a pipeline is of no use.
namespace korvane::translation {

// Adds what the programs say about their options.
util::Status ApplyTranslatorOptions(const Pipeline& pipeline,
                                    TranslatorOptions* options);

// Makes programs ready for everything that follows. Without `compiles`, they
// are only to run in the simulator.
util::Status PreparePipeline(const common::hardware::IpuDescription& ipu,
                             const TranslatorOptions& options, bool compiles,
                             Pipeline* pipeline);

util::Status TransformPipeline(const common::hardware::IpuDescription& ipu,
                               const TranslatorOptions& options,
                               Pipeline* pipeline);

// Makes words of instructions from all programs. With `sets_pipeline`, these
// ask the pipeline about their buffers. A program that has no room for its
// values is tried again with less of what makes it fast.
util::Status TranslatePipeline(const common::hardware::IpuDescription& ipu,
                               const TranslatorOptions& options,
                               bool sets_pipeline, Pipeline* pipeline);

// Also maps it.
util::Status PostProcessPipeline(const common::hardware::IpuDescription& ipu,
                                 const TranslatorOptions& options,
                                 mapping::IpuTarget* target,
                                 Pipeline* pipeline);

util::Status BalanceAndPrunePipeline(const TranslatorOptions& options,
                                     const mapping::IpuTarget& target,
                                     Pipeline* pipeline);
util::Status MapPipeline(const TranslatorOptions& options,
                         mapping::IpuTarget* target, Pipeline* pipeline);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_DRIVER_COMPILE_DRIVER_H_
