#ifndef KORVANE_COMPILER_TRANSLATION_PROGRAM_PREPARATION_H_
#define KORVANE_COMPILER_TRANSLATION_PROGRAM_PREPARATION_H_

#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/ipu_description.h"

// What happens to a stage's program as soon as it was read, before its pipeline
// is transformed.
namespace korvane::translation {

// Completes blocks and gives them gates, folds constants, and declares the
// buffers.
void PrepareVisaProgram(
    Program* program,
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options);

// After a transformation of the pipeline has changed the program: finds its
// values' bounds and its buffers anew.
void ReanalyzeProgram(
    Program* program,
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options);

// Words of instructions stay as they are. Only buffers to preload are chosen.
void PreparePisaProgram(Program* program, const TranslatorOptions& options);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_PROGRAM_PREPARATION_H_
