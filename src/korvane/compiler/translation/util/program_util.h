#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_PROGRAM_UTIL_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_PROGRAM_UTIL_H_

#include <cstdint>
#include <set>
#include <string_view>

#include "korvane/compiler/representation/pipeline_stage.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "util/task/status.h"

// What passes do with whole programs and stages.
namespace korvane::translation {

// Sets the options that the program's properties name, such as
// "__translator_option_unroll_loops". Refuses unknown options, and values that
// the compiler has no use for.
util::Status ApplyOptionProperties(const Program& program,
                                   TranslatorOptions* options);

// Whether a buffer's image repeats itself, so that programs may ask for all of
// it from everywhere.
bool RepeatsWholeImage(const Program& program, const ProgramBuffer& buffer);

// Adds the local copies that Program::FindShiftedBuffer() finds.
void AddShiftedBlockConstantBuffers(Program* program);

// Puts constants in the place of all symbols, for a program made of instruction
// words. Every symbol must have a value. Words still count as its readers.
void ResolveSymbols(Program* program);

// The constant input 9 of all instructions that load from a buffer, or store to
// it.
enum class AccessKind { kLoad, kStore };
std::set<int64_t> CollectAccessIndices(const Program& program,
                                       std::string_view buffer_name,
                                       AccessKind kind);

// Whether the consumer gets the producer's results only directly, not also by
// way of other stages.
bool IsSoleConnection(const PipelineStage& producer,
                      const PipelineStage& consumer);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_PROGRAM_UTIL_H_
