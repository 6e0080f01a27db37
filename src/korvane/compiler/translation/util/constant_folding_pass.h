#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_CONSTANT_FOLDING_PASS_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_CONSTANT_FOLDING_PASS_H_

#include "korvane/compiler/representation/program.h"

namespace korvane::translation {

// Puts constants in the place of instructions that compute nothing else. What a
// block takes in or out under a name of its own stays, and so does, until the
// program has block gates, what another block reads.
void FoldConstants(Program* program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_CONSTANT_FOLDING_PASS_H_
