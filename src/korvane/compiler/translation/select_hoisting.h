#ifndef KORVANE_COMPILER_TRANSLATION_SELECT_HOISTING_H_
#define KORVANE_COMPILER_TRANSLATION_SELECT_HOISTING_H_

#include "korvane/compiler/representation/program.h"

namespace korvane::translation {

// Chooses what an operation works on in place of its results, where a program
// does the same either way:
//
//   add t0 <- x, 1;                   sel t3 <- p0, x, y;
//   add t1 <- y, 1;              →    add t2 <- t3, 1;
//   sel t2 <- p0, t0, t1;
void HoistSelects(Program* program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_SELECT_HOISTING_H_
