#ifndef KORVANE_COMPILER_EXECUTION_CONTROL_FLOW_H_
#define KORVANE_COMPILER_EXECUTION_CONTROL_FLOW_H_

#include "korvane/compiler/execution/execution.h"

// Instructions that decide what runs next. For blocks, see block_util.h.
namespace korvane {

void ExecuteBranch(const Execution& execution);
void ExecuteBlockStart(const Execution& execution);
void ExecuteBlockEnd(const Execution& execution);
void ExecuteLoop(const Execution& execution);
void ExecuteEndloop(const Execution& execution);
void ExecuteIf(const Execution& execution);
void ExecuteEndif(const Execution& execution);

// Wait until an interlock opens. Behind it, stall has pairs of inputs and
// outputs: what has been transferred by then.
void ExecuteStall(const Execution& execution);
// Whether it would wait.
bool IsStallBusy(const Instruction& instruction, Processor* processor);

void ExecuteInterrupt(const Execution& execution);
void ExecuteAssert(const Execution& execution);

}  // namespace korvane

#endif  // KORVANE_COMPILER_EXECUTION_CONTROL_FLOW_H_
