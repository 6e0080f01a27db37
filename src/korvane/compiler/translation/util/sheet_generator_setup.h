#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_SHEET_GENERATOR_SETUP_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_SHEET_GENERATOR_SETUP_H_

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/sheet_generator_registers.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// What a processor's sheet generator must be told for a transfer: ldvec, stvec,
// ldsheet, stsheet, consume or commit. The transfer must fit into the lane
// array.
SheetGeneratorRegisters GetSheetGeneratorRegisters(
    const common::hardware::StencilProcessorDescription& processor,
    const Instruction& transfer);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_SHEET_GENERATOR_SETUP_H_
