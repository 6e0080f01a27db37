#ifndef KORVANE_COMPILER_DRIVER_PROGRAM_CHECKS_H_
#define KORVANE_COMPILER_DRIVER_PROGRAM_CHECKS_H_

#include <cstdint>
#include <string>

#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/util/translator_options.h"
#include "util/task/status.h"

// What no translated program may contain. A fault of a pass ends the process,
// with the text of the first instruction that shows it.
namespace korvane::translation {

// Only some processors have all instructions, and an author may want one of
// these. Also looks into words.
util::Status CheckExtendedIsa(const Program& program,
                              const TranslatorOptions& options);

// Processors compute in whole numbers of 16 bits. An author may turn off what
// replaces others, or write what nothing replaces.
util::Status CheckEmulation(const Program& program,
                            const TranslatorOptions& options);
// They must be replaced by now.
void CheckSizeModifiers(const Program& program);

// The first one that the program uses and does not define. Empty if there is
// none.
std::string FindUndefinedSymbol(const Program& program, int32_t* line);
// Logs it.
bool CheckSymbolsDefined(const Program& program);
// For a program that is assembled: nobody orders its instructions any more.
void CheckSymbolsAndDropDependencies(Program* program);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_DRIVER_PROGRAM_CHECKS_H_
