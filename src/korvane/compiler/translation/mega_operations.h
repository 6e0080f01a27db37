#ifndef KORVANE_COMPILER_TRANSLATION_MEGA_OPERATIONS_H_
#define KORVANE_COMPILER_TRANSLATION_MEGA_OPERATIONS_H_

#include "korvane/compiler/representation/program.h"

namespace korvane::translation {

// Programs may add, or join otherwise, any number of values at once. This does
// it step by step, as processors do, with all constants in one of the steps:
//
//   add t0 <- t1, 3, t2, 4;    →    add t3 <- t1, t2;  add t0 <- t3, 7;
void CrackMegaOps(Program* program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_MEGA_OPERATIONS_H_
