#ifndef KORVANE_COMPILER_TRANSLATION_OUTPUT_JOINING_H_
#define KORVANE_COMPILER_TRANSLATION_OUTPUT_JOINING_H_

#include "korvane/compiler/representation/program.h"

namespace korvane::translation {

// Sheets are stored with all elements that a position has, and nothing orders
// the stores of different blocks. Where several blocks write one component of
// an image, or the program chooses the element, these elements wait in local
// memory until the program's end:
//
//   output __out[x*2][y][0] <- t0;       store __out.elements, 0 <- t0;
//   loop st0 <- 0, 4, 1;                 loop st0 <- 0, 4, 1;
//     ...                                  ...
//     output __out[x*2+1][y][0] <- t1;     store __out.elements, 1 <- t1;
//   endloop;                             endloop;
//                                        load t2 <- __out.elements, 0;
//                                        output __out[x*2][y][0] <- t2;
//                                        ...
//
// The same goes where a register says which component gets one of several
// elements, as its others may come at another time. Where whole components may
// be the same, a barrier lets the last one win.
// Images that the program also reads get no memory. The new memory has yet to
// be declared.
void JoinOutputs(Program* program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_OUTPUT_JOINING_H_
