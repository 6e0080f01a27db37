#ifndef KORVANE_COMPILER_TRANSLATION_ATOMIC_TRANSLATION_H_
#define KORVANE_COMPILER_TRANSLATION_ATOMIC_TRANSLATION_H_

#include "korvane/compiler/representation/program.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Adds to the memories of lanes by loads and stores: at once where all lanes
// add to the same element, else one lane of a group after the other. Buffers
// must have their addresses.
void TranslateAtomics(
    Program* program,
    const common::hardware::StencilProcessorDescription& processor);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_ATOMIC_TRANSLATION_H_
