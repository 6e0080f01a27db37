#ifndef KORVANE_COMPILER_REPRESENTATION_PROGRAM_PASS_H_
#define KORVANE_COMPILER_REPRESENTATION_PROGRAM_PASS_H_

#include "korvane/compiler/representation/program.h"

namespace korvane {

// What pipelines need of the compiler above them.
enum class ProgramPass {
  kPreprocess,      // Declares the buffers that the code uses.
  kResolveSymbols,  // Puts constants in the place of symbols.
};

// The compiler registers its passes when the library is loaded.
void RegisterProgramPass(ProgramPass pass, void (*run)(Program*));

// Does nothing where there is no compiler.
void RunProgramPass(ProgramPass pass, Program* program);

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_PROGRAM_PASS_H_
