#ifndef KORVANE_COMPILER_DRIVER_PIPELINE_DUMPS_H_
#define KORVANE_COMPILER_DRIVER_PIPELINE_DUMPS_H_

#include <string>
#include <string_view>

#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/translation/util/translator_options.h"

// Files about a pipeline, for developers. They go to the folder that the
// options name; without one, there are none. Files that cannot be written are
// left out. The suffix says how far the compilation has come.
namespace korvane::translation {

// All programs, such as "camera.final.pisa".
void DumpPipeline(const Pipeline& pipeline, const TranslatorOptions& options,
                  std::string_view suffix);
// As their author wrote them: "camera.init.visa", and the same as
// "camera.init".
void DumpInitialPipeline(const Pipeline& pipeline,
                         const TranslatorOptions& options);

// The same for programs made of words, with the values of symbols in place of
// their names, as far as these are known.
void DumpLoweredPipeline(const Pipeline& pipeline,
                         const TranslatorOptions& options,
                         std::string_view suffix);

// Pictures for Graphviz.
void DumpPipelineGraphs(const Pipeline& pipeline,
                        const TranslatorOptions& options);

// Of the whole pipeline, or of a stage's program.
void DumpOptions(const std::string& name, const TranslatorOptions& options);

// The pipeline's name, or "pipeline".
std::string GetDumpName(const Pipeline& pipeline);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_DRIVER_PIPELINE_DUMPS_H_
