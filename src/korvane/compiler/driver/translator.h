#ifndef KORVANE_COMPILER_DRIVER_TRANSLATOR_H_
#define KORVANE_COMPILER_DRIVER_TRANSLATOR_H_

#include "korvane/compiler/driver/translation_stages.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/status.h"

namespace korvane::translation {

// Makes words of instructions for a processor from the program of a stage, by
// all of GetTranslationStages(). The program must be prepared; see
// program_preparation.h. An error if the processor cannot run it, such as for
// lack of memory; with all thrift, that prints the program to standard error.
// One thread at a time: some switches are the process's.
util::Status TranslateProgram(
    Program* program,
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options, Thrift thrift = Thrift::kPredicates);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_DRIVER_TRANSLATOR_H_
