#ifndef KORVANE_COMPILER_REPRESENTATION_TEST_PROGRAMS_H_
#define KORVANE_COMPILER_REPRESENTATION_TEST_PROGRAMS_H_

// Programs that tests read, print, run and rewrite.
namespace korvane {

// Adds the numbers below 4 in a loop.
extern const char kSumProgram[];

// Words of several instructions, pairs, and a jump over one of them.
extern const char kJumpProgram[];

// Declares at least one of everything.
extern const char kDeclarationsProgram[];

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_TEST_PROGRAMS_H_
