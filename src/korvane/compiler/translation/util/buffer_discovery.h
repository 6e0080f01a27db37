#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_BUFFER_DISCOVERY_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_BUFFER_DISCOVERY_H_

#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Declares the buffers that a program's instructions name, in the order of
// their names and in the place of all earlier declarations: what they are, and
// which elements the program uses. Then selects those to preload.
//
// Offsets must have bounds: call InferBounds() first.
void FindIoBuffers(
    Program* program,
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_BUFFER_DISCOVERY_H_
