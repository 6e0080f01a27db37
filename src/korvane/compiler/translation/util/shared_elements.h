#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_SHARED_ELEMENTS_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_SHARED_ELEMENTS_H_

#include <cstdint>

#include "korvane/compiler/representation/program.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Of the positions that share an element, the first one writes it. Lets sheets
// begin with such a position, where so many columns and rows share elements.
void AlignToSharedElements(int64_t columns, int64_t rows, Program* program);

// Lets a program go on by as many columns and rows as there are lanes if the
// steps that it asks for would cut through elements that positions share, or
// through blocks that it mirrors.
void FitStepsToSharedElements(
    const common::hardware::StencilProcessorDescription& processor,
    Program* program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_SHARED_ELEMENTS_H_
