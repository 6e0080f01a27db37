#ifndef KORVANE_COMPILER_EXECUTION_DUMP_H_
#define KORVANE_COMPILER_EXECUTION_DUMP_H_

#include "korvane/compiler/execution/execution.h"

// Instructions that print registers and texts for the developer of a program.
namespace korvane {

void ExecuteDump(const Execution& execution);
// Only lanes where input 0 holds.
void ExecuteDumpc(const Execution& execution);
// Pairs of registers: the low and the high half of a number.
void ExecuteDump32(const Execution& execution);
// Pairs of registers: a number as in software_float.h.
void ExecuteDumpswfp(const Execution& execution);

}  // namespace korvane

#endif  // KORVANE_COMPILER_EXECUTION_DUMP_H_
