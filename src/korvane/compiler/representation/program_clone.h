#ifndef KORVANE_COMPILER_REPRESENTATION_PROGRAM_CLONE_H_
#define KORVANE_COMPILER_REPRESENTATION_PROGRAM_CLONE_H_

#include <cstdint>
#include <memory>

#include "korvane/compiler/representation/program.h"

namespace korvane {

// A second program that does and declares the same, for another part of the
// image. The number, which must not be 0, tells the two apart. The program must
// be one that isa_parser.h reads back from its text.
std::unique_ptr<Program> CloneProgram(const Program& program,
                                      int32_t clone_number);

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_PROGRAM_CLONE_H_
