#ifndef KORVANE_COMPILER_DRIVER_TRANSLATION_REPORTS_H_
#define KORVANE_COMPILER_DRIVER_TRANSLATION_REPORTS_H_

#include <string>

#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/util/translator_options.h"

// What the translator tells developers about the speed of a program: comments
// in its text, and files in the folder that the options name. The code stays as
// it is. Files that cannot be written are left out.
namespace korvane::translation {

// How often the program has each instruction.
void AddPerfCounts(Program* program);
// Once it consists of words: how many there are.
void AddCycleCount(Program* program);

// Notes at each stall which transfer it waits for, and where in the buffer.
void AnnotateStalls(Program* program);
// A line for each stall: the id of its word, and the note.
void WriteStallMap(const TranslatorOptions& options, const Program& program);
// The program's text with all notes.
void WriteAnnotatedPisa(const TranslatorOptions& options,
                        const Program& program);

// What the program costs, as a comment, a table and a profile.
void WriteResourceReport(const TranslatorOptions& options, Program* program);

// What a value is computed from, that many steps back: "((sx*2)+1)". With
// `resolves`, known symbols are numbers.
std::string ExpressionText(const Program& program, const Operand* operand,
                           int depth, bool resolves);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_DRIVER_TRANSLATION_REPORTS_H_
