#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_VISA_PREPROCESSOR_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_VISA_PREPROCESSOR_H_

#include "korvane/compiler/representation/program.h"

namespace korvane::translation {

// Makes a program that was just read or written ready for passes: its blocks
// are complete, constants are folded, values have bounds and alignments, and
// its buffers are declared. Pipelines do this with every program that declares
// none.
void PreprocessProgram(Program* program);

// --- The steps that others need, too. Doing them again changes nothing.

// Numbers the instructions, tells them their blocks, and completes blocks that
// people write; see LinkLoop() and LinkIf(). Ends the process unless each block
// ends as it has begun.
void ProcessLoops(Program* program);

// What ends the block that begins with this instruction.
Opcode EndOpcodeOf(const Instruction& start);

// Conversions between integers and floats name the width of what they read as
// their second input. Those without one get that of the value's instruction.
void AddConversionWidths(Program* program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_VISA_PREPROCESSOR_H_
