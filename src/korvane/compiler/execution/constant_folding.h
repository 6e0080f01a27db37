#ifndef KORVANE_COMPILER_EXECUTION_CONSTANT_FOLDING_H_
#define KORVANE_COMPILER_EXECUTION_CONSTANT_FOLDING_H_

#include <cstdint>
#include <optional>

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/operand.h"
#include "korvane/compiler/representation/program.h"

namespace korvane {

// The result of an instruction whose inputs are constants of the program.
// Nothing if it has no single result, does more than compute it, or if the
// result depends on the lane or the processor. Also where the processor would
// refuse, as in a division by 0: such an instruction stays for who runs it.
std::optional<int64_t> EvaluateConstant(const Program& program,
                                        const Instruction& instruction);

// A constant that can stand for an instruction's output: for a predicate, a
// predicate of the same kind.
Operand* CreateConstantFor(const Operand& output, int64_t value);

// Computes what new instructions, which are not linked yet, say about a value.
// Returns what to use in its place: a constant, or the value itself if it is
// not known. Deletes the instructions that are no longer needed.
Operand* FoldConstant(Program* program, Operand* value);

}  // namespace korvane

#endif  // KORVANE_COMPILER_EXECUTION_CONSTANT_FOLDING_H_
