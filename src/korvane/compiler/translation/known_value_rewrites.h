#ifndef KORVANE_COMPILER_TRANSLATION_KNOWN_VALUE_REWRITES_H_
#define KORVANE_COMPILER_TRANSLATION_KNOWN_VALUE_REWRITES_H_

#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/ipu_description.h"

// What follows from the bounds and alignments of values.
namespace korvane::translation {

// Remainders that the alignment of a value tells. FoldConstants() puts numbers
// in their place.
void EliminateAlignmentChecks(Program* program);

// Moves values past a min or max that never changes them. One that tells the
// bounds of what a loop carries stays.
void RemoveRedundantClamps(Program* program);

// Lets the sheets of inputs start at places that suit line buffers. The program
// seems to use some elements more.
void AlignIoBufferStarts(
    Program* program,
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_KNOWN_VALUE_REWRITES_H_
