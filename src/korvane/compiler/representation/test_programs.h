#ifndef KORVANE_COMPILER_REPRESENTATION_TEST_PROGRAMS_H_
#define KORVANE_COMPILER_REPRESENTATION_TEST_PROGRAMS_H_

#include <memory>
#include <string>

#include "korvane/compiler/representation/program.h"

// Programs that tests read, print, run and rewrite.
namespace korvane {

// A virtual program with this code, which may declare something first. Its
// instructions are numbered and know their blocks.
std::unique_ptr<Program> ReadCode(const std::string& code);

// Numbers the instructions of a program that was just read, and tells them
// their blocks.
void MarkBlocks(Program* program);

// What a program says behind its header, without the size ".b16". A pass is
// tested by the code before and after it.
std::string CodeOf(const Program& program);

// Adds the numbers below 4 in a loop.
extern const char kSumProgram[];

// Words of several instructions, pairs, and a jump over one of them.
extern const char kJumpProgram[];

// Declares at least one of everything.
extern const char kDeclarationsProgram[];

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_TEST_PROGRAMS_H_
