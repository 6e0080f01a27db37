#ifndef KORVANE_COMPILER_TRANSLATION_KERNEL_EPILOGUE_H_
#define KORVANE_COMPILER_TRANSLATION_KERNEL_EPILOGUE_H_

#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "korvane/interfaces/hardware/ipu_description.h"

// The last touches to a program of instruction words.
namespace korvane::translation {

// Lets a program begin again at its end, or just terminate if it is not for a
// processor.
void AppendKernelEpilogue(
    Program* program,
    const common::hardware::StencilProcessorDescription& processor,
    const TranslatorOptions& options);

// Puts real instructions in the place of those that only told the scheduler to
// use the scalar unit.
void LowerScalarPseudoOps(Program* program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_KERNEL_EPILOGUE_H_
