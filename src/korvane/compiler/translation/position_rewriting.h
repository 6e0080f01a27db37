#ifndef KORVANE_COMPILER_TRANSLATION_POSITION_REWRITING_H_
#define KORVANE_COMPILER_TRANSLATION_POSITION_REWRITING_H_

#include <cstdint>
#include <string_view>

#include "absl/functional/function_ref.h"
#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/operand.h"
#include "korvane/compiler/representation/program.h"

namespace korvane::translation {

// Lets a program compute with other positions than those of the processor and
// its lanes. The function is asked once for each position that the program
// reads; what it computes must stand before the instruction `place`, which
// comes before all readers. Where inputs and outputs access their buffers stays
// as it is.
void RewritePositions(
    Program* program, const Instruction* place,
    absl::FunctionRef<Operand*(Operand* position, int32_t axis)> rewrite);

// An integer property of the program, such as how many threads share a pixel; 1
// without one. Must be positive.
int32_t GetRateProperty(const Program& program, std::string_view name);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_POSITION_REWRITING_H_
