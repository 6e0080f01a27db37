#ifndef KORVANE_COMPILER_TRANSLATION_ELEMENT_WIDTHS_H_
#define KORVANE_COMPILER_TRANSLATION_ELEMENT_WIDTHS_H_

#include <map>
#include <string>
#include <vector>

#include "korvane/compiler/representation/program.h"
#include "korvane/interfaces/software/buffer_description.h"

namespace korvane::translation {

// What the host gives or gets, by the names that programs have for it.
using HostImages = std::map<std::string, common::software::BufferDescription>;

// An element of 32 bits has the place of two with 16. Lets all who access an
// image, in whatever program, and all who access a program's own memory or
// table, agree on the widest element, or on that which the program declares;
// what they read or write keeps the bits that it had:
//
//   output.b32 __mid[x][y][1] <- t0;
//   output __mid[x][y][0] <- t1;      ->  mov t2 <- t1;
//                                         output.b32 __mid[x][y][0] <- t2;
//
// Images of the host have its elements, whatever programs ask for.
void UnifyElementWidths(const std::vector<Program*>& programs,
                        const HostImages& host_images = {});

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_ELEMENT_WIDTHS_H_
