#ifndef KORVANE_COMPILER_REPRESENTATION_ISA_PARSER_H_
#define KORVANE_COMPILER_REPRESENTATION_ISA_PARSER_H_

#include <memory>
#include <string_view>
#include <vector>

#include "korvane/compiler/representation/program.h"
#include "util/task/statusor.h"

namespace korvane {

// Reads programs as text, which Program::ToString() writes and people do:
//
//   [sum]                                // The program's name.
//   !visa                                // Or !pisa, words of instructions.
//   .set __limit=4                       // Declarations begin lines.
//   add.s t0 <- t1, __limit;
//   input t1 <- __in[x*2+1][y][0];       // Column, row and component.
//   add&shl st1, st2 <- st0, 4, st0, 3;  // A pair.
//   add.shl st3 <- st0, 4, 3;            // (st0 + 4) << 3
//
// Whatever is wrong with a text gives an error like "Line 3: syntax error",
// never less than that: texts come with stored pipelines. Threads may read side
// by side.

// Every program of the text, at least one.
util::StatusOr<std::vector<std::unique_ptr<Program>>> ParseProgramsFromString(
    std::string_view text);

// The only program of the text.
util::StatusOr<std::unique_ptr<Program>> ParseProgramFromString(
    std::string_view text);

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_ISA_PARSER_H_
