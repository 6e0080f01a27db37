#ifndef KORVANE_COMPILER_TRANSLATION_ELEMENT_WIDTHS_H_
#define KORVANE_COMPILER_TRANSLATION_ELEMENT_WIDTHS_H_

#include <vector>

#include "korvane/compiler/representation/program.h"

namespace korvane::translation {

// An element of 32 bits has the place of two with 16. Lets all who access an
// image, in whatever program, and all who access a program's own memory or
// table, agree on the widest element, or on that which the program declares;
// what they read or write keeps the bits that it had:
//
//   output.b32 __mid[x][y][1] <- t0;
//   output __mid[x][y][0] <- t1;      ->  mov t2 <- t1;
//                                         output.b32 __mid[x][y][0] <- t2;
void UnifyElementWidths(const std::vector<Program*>& programs);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_ELEMENT_WIDTHS_H_
