#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_LOOP_COUNTERS_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_LOOP_COUNTERS_H_

#include "korvane/compiler/representation/program.h"

namespace korvane::translation {

// Processors count loops with 16 bits. Loops that may count below 0 get their
// sign, which people leave out. Where the numbers need more bits, they are
// computed beside the counter, which then only says whether to go on:
//
//   loop.b32 st0 <- 100000, 100009, 2;
//
// Values must already cross the borders of blocks by name.
void FitLoopCounters(Program* program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_LOOP_COUNTERS_H_
