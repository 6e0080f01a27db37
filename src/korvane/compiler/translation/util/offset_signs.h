#ifndef KORVANE_COMPILER_TRANSLATION_UTIL_OFFSET_SIGNS_H_
#define KORVANE_COMPILER_TRANSLATION_UTIL_OFFSET_SIGNS_H_

#include "korvane/compiler/representation/program.h"

namespace korvane::translation {

// Offsets of pixels have a sign, which people leave out where they compute
// them:
//
//   add st1 <- st0, -1;              add.s st1 <- st0, -1;
//   input t0 <- __in[x+st1][y][0];   input t0 <- __in[x+st1][y][0];
//
// Without it, the sum is anything between 0 and 65535. Sums and products that
// may be below 0 get it here, if nobody can tell by the value.
//
// Values must already cross the borders of blocks by name.
void SignOffsets(Program* program);

// For errors: what gives an offset st0 its limits.
inline constexpr char kOffsetLimits[] =
    "max.s st0 <- st0, -8 and min.s st0 <- st0, 7";

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_UTIL_OFFSET_SIGNS_H_
