#ifndef KORVANE_COMPILER_TRANSLATION_IO_REORDERING_H_
#define KORVANE_COMPILER_TRANSLATION_IO_REORDERING_H_

#include "korvane/compiler/representation/program.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Lets processors with a single row or column of lanes read each buffer at one
// go, row by row. Where lanes form an array, sheets do that.
void ReorderIo(Program* program,
               const common::hardware::StencilProcessorDescription& processor);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_IO_REORDERING_H_
