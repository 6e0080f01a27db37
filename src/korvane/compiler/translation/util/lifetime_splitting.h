#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_LIFETIME_SPLITTING_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_LIFETIME_SPLITTING_H_

#include "korvane/compiler/representation/program.h"

namespace korvane::translation {

// Lets values keep their names where a block does not change them, and removes
// imports that nothing in the block reads:
//
//   if handle0, null, t1 <- null, p0, t0;       if handle0, null, null <- ...
//     add t5 <- t1, 1;                            add t5 <- t0, 1;
//   endif null, null, t2 <- handle0, null, t1;  endif null, null, null <- ...
//   add t6 <- t2, 1;                            add t6 <- t0, 1;
//
// Registers then are taken no longer than needed.
void SplitLifetimes(Program* program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_LIFETIME_SPLITTING_H_
