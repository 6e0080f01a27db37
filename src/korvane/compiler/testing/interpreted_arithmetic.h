#ifndef KORVANE_COMPILER_TESTING_INTERPRETED_ARITHMETIC_H_
#define KORVANE_COMPILER_TESTING_INTERPRETED_ARITHMETIC_H_

#include <cstdint>
#include <optional>
#include <vector>

#include "korvane/compiler/representation/instruction.h"

// What single instructions compute, for the interpreter of pipelines. It shares
// nothing with the compiler's own arithmetic, so that each can find the
// other's faults.
namespace korvane {

// The result before it is cut off, or nothing if there is none. Inputs are as
// the registers hold them: floats always with 32 bits.
std::optional<int64_t> InterpretArithmetic(const Instruction& instruction,
                                           const std::vector<int64_t>& inputs);

// The carry or overflow of such a result, where an instruction also writes
// that.
bool InterpretFlag(const Instruction& instruction, int64_t result);

}  // namespace korvane

#endif  // KORVANE_COMPILER_TESTING_INTERPRETED_ARITHMETIC_H_
