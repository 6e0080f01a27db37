#ifndef KORVANE_COMPILER_EXECUTION_IO_TRANSFER_H_
#define KORVANE_COMPILER_EXECUTION_IO_TRANSFER_H_

#include "korvane/compiler/execution/execution.h"

namespace korvane {

// ldvec, stvec, ldsheet, stsheet, consume and commit: ask the processor's I/O
// model.
void ExecuteTransfer(const Execution& execution);

// Start a transfer on one of the processor's channels.
void ExecuteStartio(const Execution& execution);
void ExecuteStartioi(const Execution& execution);

}  // namespace korvane

#endif  // KORVANE_COMPILER_EXECUTION_IO_TRANSFER_H_
