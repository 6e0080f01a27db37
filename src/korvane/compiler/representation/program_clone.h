#ifndef KORVANE_COMPILER_REPRESENTATION_PROGRAM_CLONE_H_
#define KORVANE_COMPILER_REPRESENTATION_PROGRAM_CLONE_H_

#include <cstdint>
#include <memory>

#include "korvane/compiler/representation/program.h"

namespace korvane {

// A second program that does and declares the same. If it is made of
// instruction words, isa_parser.h must be able to read its text.
std::unique_ptr<Program> CopyProgram(const Program& program);

// One for another part of the image. The number, which must not be 0, tells the
// two apart.
std::unique_ptr<Program> CloneProgram(const Program& program,
                                      int32_t clone_number);

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_PROGRAM_CLONE_H_
