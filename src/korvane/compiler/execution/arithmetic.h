#ifndef KORVANE_COMPILER_EXECUTION_ARITHMETIC_H_
#define KORVANE_COMPILER_EXECUTION_ARITHMETIC_H_

#include "korvane/compiler/execution/execution.h"

// Instructions that compute outputs from inputs, one function for each of their
// base classes. Results are those of the hardware, bit for bit.
namespace korvane {

void ExecuteArithmeticInstruction(const Execution& execution);
void ExecuteVectorArithmeticInstruction(const Execution& execution);
void ExecuteWideArithmeticInstruction(const Execution& execution);
void ExecuteWideVectorArithmeticInstruction(const Execution& execution);

// Chooses each half of its result by a predicate of its own.
void ExecuteDsel(const Execution& execution);
// Two halves to one register and back.
void ExecutePack(const Execution& execution);
void ExecuteUnpack(const Execution& execution);

}  // namespace korvane

#endif  // KORVANE_COMPILER_EXECUTION_ARITHMETIC_H_
