#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_ALIGNMENT_INFERENCE_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_ALIGNMENT_INFERENCE_H_

#include "korvane/compiler/representation/program.h"

// Finds out what the values of a program are multiples of. Passes read the
// answers in Program::inferred_values(). Bounds help, if there are any: they
// tell where upper bits got lost.
namespace korvane::translation {

void InferAlignments(Program* program);

// Loop counters keep what is known of them.
void RefineAlignments(Program* program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_ALIGNMENT_INFERENCE_H_
