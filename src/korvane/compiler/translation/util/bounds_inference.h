#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_BOUNDS_INFERENCE_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_BOUNDS_INFERENCE_H_

#include "korvane/compiler/representation/bounds.h"
#include "korvane/compiler/representation/operand.h"
#include "korvane/compiler/representation/program.h"

// Finds out between which ends the values of a program lie. Passes read the
// answers in Program::inferred_values().
//
// Predicates count as 0 and 1.
namespace korvane::translation {

// For every value anew, also of those that loops carry. To the other functions,
// these can be anything.
void InferBounds(Program* program);

// Only for values that have no bounds yet, such as those of new instructions.
void RefineBounds(Program* program);

// Of one value and, where needed, of those that it is computed from. Its
// instructions need not be linked yet.
Bounds InferBoundsOf(Program* program, const Operand* value);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_BOUNDS_INFERENCE_H_
